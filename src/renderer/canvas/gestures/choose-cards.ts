/*
 * Selects the cards that a dragged rectangle meets, working the selection out anew on each move. A
 * flag shared by the move and end handlers tells a drag from a still click.
 */
import { toWorld } from '../../geometry/camera.ts';
import { intersects } from '../../geometry/rects.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';
import { dragRect } from './card-tools.ts';
import { hideMarquee, paintMarquee } from './marquee.ts';
import { DRAG_THRESHOLD, followPointer, pointOf, travelled } from './pointer.ts';

/** The selection rectangle. With Shift it adds to what was selected; made smaller, it lets cards go again. */
export function chooseCards(canvas: Canvas, board: Board, event: PointerEvent): void {
  const press = pointOf(event);
  const start = toWorld(board.cam, press.x, press.y);
  // Copied at the press, because select changes the live selection during the drag and each move
  // must start from the same base.
  const base = event.shiftKey ? [...board.chosen.selection] : [];
  const primary = event.shiftKey ? board.chosen.primary : null;
  let moved = false;
  followPointer(event, {
    move: (now) => {
      // Once the threshold is passed, coming back close to the press still counts as dragging.
      if (!moved && travelled(press, now) < DRAG_THRESHOLD) return;
      moved = true;
      const end = toWorld(board.cam, now.clientX, now.clientY);
      const rect = dragRect(start, end);
      const inside = [...board.cards.values()].filter(
        (card) => !board.away.isAway(card.id) && intersects(card.frame, rect),
      );
      paintMarquee(canvas.marquee, board.cam, start, end);
      canvas.select([...base, ...inside.map((card) => card.id)], primary);
    },
    end: () => {
      hideMarquee(canvas.marquee);
      // A still click clears the selection; with Shift it is kept.
      if (!moved && !event.shiftKey) canvas.select([]);
    },
  });
}
