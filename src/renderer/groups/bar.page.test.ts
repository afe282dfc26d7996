/*
 * Checks that a press on a group's button outlives an update of the bar: new data arrives between
 * pointerdown and click, and the host must still be told.
 */
import { expect, test, vi } from 'vitest';
import { GroupBar } from './bar.ts';

const space = { width: 1200, left: 0, leftCorner: 0, right: 0 };
const box = { x: 0, y: 0, w: 100, h: 100 };
const quiet = () => ({ asking: 0, done: 0, working: false, pinnedTitle: null });

test('a group that is drawn anew while its button is pressed still hears of the click', async () => {
  const click = vi.fn();
  const bar = new GroupBar(document.body, { click, doubleClick: vi.fn() });
  const show = (name: string) => bar.update([{ id: 'g', name, members: ['a'], box }], quiet, null, space);
  const button = () => bar.el.querySelector<HTMLElement>('[data-group=g]')!;
  show('Loja');
  const pressed = button();
  pressed.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  show('Padaria');
  // The name has changed, yet the old button must stay in the document until it is released.
  expect(pressed.isConnected).toBe(true);
  pressed.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  pressed.click();
  expect(click).toHaveBeenCalledWith('g');
  // The held-back drawing may come after the click, hence the wait.
  await vi.waitFor(() => expect(button().textContent).toContain('Padaria'));
});
