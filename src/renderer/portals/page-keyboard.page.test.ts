/*
 * Checks which kind of input `PageKeyboard` sends for a keydown, and for text that arrives without
 * a usable key.
 */
import { expect, test } from 'vitest';
import type { PortalInput } from '../../shared/portal-bridge.ts';
import { PageKeyboard } from './page-keyboard.ts';

test.each([
  ['a letter of the keyboard goes to the page as its key', 'a', ['keyDown']],
  ['a letter that no key has, which another program types, goes as text', '\0', ['text']],
])('%s', (_name, key, sent) => {
  const inputs: PortalInput[] = [];
  const { el } = new PageKeyboard(
    (input) => inputs.push(input),
    () => {},
  );
  // False when a listener prevented the default. Otherwise the test does the browser's part: it
  // fills the field and fires `input`.
  const isLeftToField = el.dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true }));
  if (isLeftToField) {
    el.value = 'ç';
    el.dispatchEvent(new InputEvent('input', { data: 'ç' }));
  }
  expect(inputs.map(({ kind }) => kind)).toEqual(sent);
});
