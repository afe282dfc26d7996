import { arrowsFollowing } from '../../shared/arrows.ts';
import { has } from '../base/features.ts';
import type { DrawingCard } from '../board-items/drawing-card.ts';
import type { Board } from './board.ts';

/** Arrows bound to cards under the hand go with them on screen; the engine stores them when the gesture has ended. */
export function followArrows(board: Board): void {
  const { cards, gesture, store } = board;
  if (gesture.size === 0 || !has('board')) return;
  const frames = new Map([...gesture].flatMap((id) => [[id, cards.get(id)!.frame] as const]));
  for (const { id, frame, points } of arrowsFollowing(store.view, frames)) {
    const card = cards.get(id);
    if (card && board.kindOf(card) === 'drawing') (card as DrawingCard).showLive(frame, points);
  }
}
