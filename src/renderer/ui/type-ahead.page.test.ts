/*
 * Drives the unseen field with real keys, and checks the text it hands over and where the keyboard
 * goes after it.
 */
import { userEvent } from '@vitest/browser/context';
import { expect, test, vi } from 'vitest';
import { setKeyboardHome } from './keyboard.ts';
import { typeAhead } from './type-ahead.ts';

test.each([
  ['ls{Enter}', 'ls\n'],
  ['cd sr{Tab}x{Backspace}', 'cd sr\t'],
  ['{ArrowDown}{Enter}ls', 'ls'], // the second choice of a menu: Enter alone would take the first
])('of %s waits what means the same later', async (keys, text) => {
  const typed = typeAhead(document.body);
  await userEvent.keyboard(keys);
  expect(typed()).toBe(text);
});

test('when nobody takes the keyboard in the end, it goes home', async () => {
  const home = vi.fn();
  setKeyboardHome(home);
  typeAhead(document.body)();
  await vi.waitFor(() => expect(home).toHaveBeenCalledOnce());

  // The new field takes the focus right after the answer, so home keeps its one call from above.
  const field = document.body.appendChild(document.createElement('input'));
  typeAhead(document.body)();
  field.focus();
  await Promise.resolve();
  expect(home).toHaveBeenCalledOnce();
});
