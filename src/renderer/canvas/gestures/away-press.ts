import type { CardView } from '../../cards/card.ts';
import type { Direction } from '../../geometry/resize.ts';
import { claim } from '../../ui/element.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';

/**
 * A press on a lifted or docked card. Its tab and its edges move the panel. All else is its content's, whichever card was in
 * use before: nothing covers it, so that it also takes the wheel, and a selection begins with the first press.
 */
export function awayPress(canvas: Canvas, board: Board, card: CardView, event: PointerEvent): void {
  const target = event.target as Element;
  const edge = target.closest<HTMLElement>('.rz')?.dataset.dir as Direction | undefined;
  if (edge) {
    claim(event);
    canvas.focus.resizePanel(card, edge, event);
    return;
  }
  if (card.tab.contains(target) && !target.closest('input, button')) {
    claim(event);
    canvas.focus.dragPanel(card, event);
    return;
  }
  if (target.closest('.shield')) {
    canvas.use(board, card.id);
    claim(event); // a whiteboard draws from the second press on
    card.focusContent();
    return;
  }
  pressContent(canvas, board, card);
}

/** The press is the content's own. Parts that take no keyboard leave it to the canvas, whose keys would choose tools. */
export function pressContent(canvas: Canvas, board: Board, card: CardView): void {
  canvas.use(board, card.id);
  const later = setTimeout(() => {
    if (document.activeElement === canvas.viewport) card.focusContent();
  });
  addEventListener('pointerdown', () => clearTimeout(later), { capture: true, once: true }); // already elsewhere
}
