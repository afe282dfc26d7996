/*
 * Drives a `Segmented` group between two plain buttons with real key presses, to check that
 * `installFocusKeys` makes the group a single stop and that arrows move and choose in it.
 */
import { userEvent } from '@vitest/browser/context';
import { expect, test, vi } from 'vitest';
import { h } from './element.ts';
import { Segmented } from './forms.ts';
import { installFocusKeys } from './tab-stops.ts';

test('a group of which one is chosen is one stop of the Tab key, and its arrows choose', async () => {
  installFocusKeys(window);
  const group = new Segmented(
    ['a', 'b', 'c'].map((value) => ({ value, label: value })),
    'b',
  );
  group.onChange = vi.fn();
  const [before, after] = [h('button', '', 'antes'), h('button', '', 'depois')];
  document.body.replaceChildren(before, group.el, after);
  before.focus();
  // Tab lands on the chosen `b`. Right gives `c`, right again wraps to `a`, and left from index 0
  // gives `at(-1)`, which is `c`.
  await userEvent.keyboard('{Tab}{ArrowRight}{ArrowRight}{ArrowLeft}');
  expect(vi.mocked(group.onChange).mock.calls).toEqual([['c'], ['a'], ['c']]);
  expect(document.activeElement).toBe(group.buttons.get('c'));
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(after);
  await userEvent.keyboard('{Shift>}{Tab}{Tab}{/Shift}');
  expect(document.activeElement).toBe(before);
});
