/*
 * Drags a window by a strip with made-up pointer events and reads from the last message where it
 * was put.
 */
import { expect, test, vi } from 'vitest';
import { SAY } from '../shared/page-link.ts';

test('a window ends where it is let go, also when the last move counted from where it was before', async () => {
  const say = vi.fn<(text: string) => void>();
  Object.assign(globalThis, { [SAY]: say });
  // Wider than the window, so `fillsScreen` is false and the drag places it directly.
  Object.defineProperty(screen, 'availWidth', { value: 2 * outerWidth + 1 });
  const { moveByStrips } = await import('./window-frame.ts');
  moveByStrips();
  document.body.style.setProperty('app-region', 'drag');
  const pointer = (type: string, screenX: number, buttons: number) =>
    document.body.dispatchEvent(new PointerEvent(type, { bubbles: true, screenX, buttons }));
  const left = () => JSON.parse(say.mock.lastCall?.[0] ?? '[]')[1]?.left;
  pointer('pointerdown', 100, 1);
  pointer('pointermove', 199, 1);
  await expect.poll(left).toBe(screenX + 99);
  pointer('pointerup', 190, 0);
  // 190 - 100 = 90: the release overrides the 99 of the move.
  await expect.poll(left).toBe(screenX + 90);
});
