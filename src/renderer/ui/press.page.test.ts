/*
 * Checks what happens when a list or a button is drawn anew between press and release. The pointer
 * events are made by script, so no browser click follows them, and a click that is counted must
 * come from `press.ts`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { h } from './element.ts';
import './press.ts';
import { replaceRows } from './row-keys.ts';

// The browser would send a real press's click only where the pressed element is still there.

const clicked = vi.fn();
let list: HTMLElement;
let row: HTMLButtonElement;

beforeEach(() => {
  clicked.mockReset();
  list = document.body.appendChild(h('div'));
  row = list.appendChild(h('button'));
  row.append(h('span', '', 'Loja'));
  row.onclick = clicked;
});
afterEach(() => document.body.replaceChildren());

/**
 * Looks up the row's child at each call, so after a redraw the release lands on the new one.
 */
const pointer = (type: string, clientX = 0) =>
  row.firstElementChild!.dispatchEvent(new PointerEvent(type, { bubbles: true, composed: true, clientX }));

test('a list that changes while a row of it is pressed is drawn anew after the release', async () => {
  const [first, last] = [h('div', '', 'first'), h('div', '', 'last')];
  pointer('pointerdown');
  replaceRows(list, [first]);
  replaceRows(list, [last]);
  // Both drawings wait, so the pressed row is still in the page.
  expect(row.isConnected).toBe(true);
  pointer('pointerup');
  // The waiting drawing runs in a timeout after the release, and only the last one appears.
  await vi.waitFor(() => expect(list.textContent).toBe('last'));
  replaceRows(list, [first]);
  expect(list.textContent).toBe('first');
});

test('a button whose content changes under the pointer gets its click, unless it was a drag', async () => {
  // At 0 px the release is a click; 20 px is past the limit of 5 and makes a drag, so one click
  // comes in all.
  for (const way of [0, 20]) {
    pointer('pointerdown');
    row.replaceChildren(h('span', '', 'Loja 2'));
    pointer('pointerup', way);
    // Lets the release's timeout run before the next round.
    await new Promise((done) => setTimeout(done));
  }
  expect(clicked).toHaveBeenCalledTimes(1);
});
