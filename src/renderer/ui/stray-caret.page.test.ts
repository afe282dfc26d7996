/*
 * Runs `dropStrayCarets` in a real page and counts the selection ranges left after a text field
 * goes or loses the focus. A table covers the ways a field can go, and a last test covers what
 * must survive: a moved focus, marked text and the remembered caret.
 */
import { afterEach, beforeAll, expect, test } from 'vitest';
import { dropStrayCarets } from './stray-caret.ts';

// The listener sits on `document`, so one call serves every test, and emptying the body leaves it
// in place.
beforeAll(dropStrayCarets);
afterEach(() => document.body.replaceChildren());

function field(type = 'text'): HTMLInputElement {
  const el = document.body.appendChild(document.createElement('input'));
  Object.assign(el, { type, value: '12345' });
  el.focus();
  return el;
}

/**
 * The handler decides in a microtask queued at `focusout`. Awaiting a resolved promise lets that
 * one run before the ranges are counted.
 */
const carets = async (): Promise<number> => {
  await Promise.resolve();
  return getSelection()!.rangeCount;
};

const gone: [what: string, type: string, leave: (el: HTMLInputElement) => void][] = [
  ['that is taken away', 'text', (el) => el.remove()],
  ['that is taken away with its text marked', 'text', (el) => (el.select(), el.remove())],
  ['of numbers that is taken away', 'number', (el) => el.remove()],
  ['that loses the focus before it goes', 'text', (el) => (el.blur(), setTimeout(() => el.remove()))],
];

for (const [what, type, leave] of gone) {
  test(`no caret stays behind of a field ${what}`, async () => {
    const el = field(type);
    expect(await carets()).toBe(1);
    leave(el);
    expect(await carets()).toBe(0);
  });
}

test('a field keeps its caret and its marked text, and the next one gets the keyboard', async () => {
  const first = field();
  first.setSelectionRange(2, 2);
  const second = field();
  expect(await carets()).toBe(1);
  document.execCommand('insertText', false, 'x');
  expect(second.value).toContain('x');

  // Start 1 and end 3 differ, so the blur keeps the range.
  second.setSelectionRange(1, 3);
  second.blur();
  expect(await carets()).toBe(1);
  first.focus();
  document.execCommand('insertText', false, 'x');
  expect(first.value).toBe('12x345');
});
