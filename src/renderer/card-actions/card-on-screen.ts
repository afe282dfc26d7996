import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { screenFrame } from '../geometry/camera.ts';
import { intersects } from '../geometry/rects.ts';

/** Whether the person can see the card now. */
export function isOnScreen({ area, current, tabsMode }: Canvas, board: Board, id: string): boolean {
  const card = board.cards.get(id);
  if (!card || current !== board) return false;
  if (board.liftedId === id || card.tabPane) return true;
  if (card.paneParked || tabsMode) return false;
  const { left: x, top: y, w, h } = area;
  return intersects(screenFrame(board.cam, card.frame), { x, y, w, h });
}

/** The person used a card by other ways than the canvas: it becomes the selected one. */
export function cardTouched(canvas: Canvas, board: Board, id: string): void {
  if (!board.cards.has(id) || canvas.current !== board) return;
  if (board.activeId !== id || !board.selection.has(id)) {
    canvas.select([id]);
    board.activate(id);
  }
  board.onTouch?.(id);
}
