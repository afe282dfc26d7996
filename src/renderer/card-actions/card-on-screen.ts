import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { screenFrame } from '../geometry/camera.ts';
import { intersects } from '../geometry/rects.ts';

/** Whether the person can see the card now. */
export function isOnScreen({ areas, current, tabsMode }: Canvas, board: Board, id: string): boolean {
  const card = board.cards.get(id);
  if (!card || current !== board) return false;
  if (board.away.isAway(id) || card.tabPane) return true;
  if (card.paneParked || tabsMode) return false;
  const { left: x, top: y, w, h } = areas.area;
  return intersects(screenFrame(board.cam, card.frame), { x, y, w, h });
}
