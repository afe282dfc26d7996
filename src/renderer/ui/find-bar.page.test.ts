/*
 * Drives one search strip with real keys and clicks, and compares the searches it asks of its
 * owner.
 */
import { userEvent } from '@vitest/browser/context';
import { expect, test, vi } from 'vitest';
import { FindBar } from './find-bar.ts';

test('a search starts afresh with each letter, steps by keys and buttons, and Escape stays inside', async () => {
  const find = vi.fn();
  const closed = vi.fn();
  const heard = vi.fn();
  document.body.onkeydown = heard;
  const bar = new FindBar({ find, closed }, 'Buscar na nota', 'note');
  document.body.append(bar.el);
  bar.show();
  await userEvent.keyboard('{Enter}ab{Enter}{Shift>}{Enter}{/Shift}');
  // The first Enter asks for nothing, as the field is still empty. Each letter is a fresh search;
  // Enter then steps forward and Shift+Enter back, both with `fresh` false.
  expect(find.mock.calls).toEqual([
    ['a', true, true],
    ['ab', true, true],
    ['ab', true, false],
    ['ab', false, false],
  ]);
  bar.say({ index: 2, count: 3 });
  expect(bar.count.textContent).toBe('2 de 3');
  await userEvent.click(bar.previous);
  expect(find).toHaveBeenLastCalledWith('ab', false, false);
  expect(document.activeElement).toBe(bar.field);
  bar.say({ index: 0, count: 0 });
  expect([bar.count.textContent, bar.el.classList.contains('missing'), bar.next.disabled]).toEqual([
    'Nada encontrado',
    true,
    true,
  ]);
  await userEvent.keyboard('{Escape}');
  // Escape has hidden the bar already, so this second call must not tell `closed` again.
  bar.hide();
  expect([bar.shown, closed.mock.calls.length]).toEqual([false, 1]);
  expect(heard.mock.calls.filter(([event]) => event.key === 'Escape')).toEqual([]);
  document.body.onkeydown = null;
  bar.el.remove();
});
