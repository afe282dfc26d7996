import type { CardView } from '../../cards/card.ts';
import { HEADER } from '../../cards/card-face.ts';
import { toWorld } from '../../geometry/camera.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';
import { followPointer, pointOf, travelled } from './pointer.ts';

const TAB_DRAG_PX = 4;
/** A tab dropped this near to its card stays in the folder. */
const STAY_PX = 16;

/** Shows the card of a closed folder tab, and selects it. In a panel or a column the person goes on in it. */
export function openTab(canvas: Canvas, board: Board, id: string): CardView | null {
  canvas.hooks.intent(board, { kind: 'openTab', node: id });
  const card = board.cards.get(id) ?? null;
  if (card && board.away.isAway(id)) canvas.focusCard(card);
  else if (card) canvas.select([id]);
  return card;
}

/** A press on a closed folder tab: a click opens it, dragging it away takes its card out of the folder. */
export function dragTab(
  canvas: Canvas,
  board: Board,
  card: CardView,
  tab: HTMLElement,
  id: string,
  event: PointerEvent,
): void {
  const press = pointOf(event);
  let dragged = false;
  const follow = (moved: PointerEvent) => {
    if (!dragged && (board.away.liftedId === card.id || travelled(press, moved) < TAB_DRAG_PX)) return;
    dragged = true;
    const zoom = card.lift ? 1 : board.cam.zoom;
    tab.classList.add('dragging');
    tab.style.transform = `translate(${(moved.clientX - press.x) / zoom}px, ${(moved.clientY - press.y) / zoom}px)`;
  };
  const end = (released: PointerEvent) => {
    tab.classList.remove('dragging');
    tab.style.transform = '';
    if (!dragged) {
      const opened = openTab(canvas, board, id);
      if (opened && !board.away.isAway(id)) canvas.enterByTab(board, opened);
      return;
    }
    if (released.type === 'pointercancel' || isNear(card.el.getBoundingClientRect(), released)) return;
    canvas.hooks.intent(board, { kind: 'takeOutOfFolder', node: id, frame: droppedAt(board, card, released) });
    const taken = board.cards.get(id);
    if (!taken) return;
    canvas.select([id]);
    canvas.enterByTab(board, taken);
  };
  followPointer(event, { move: follow, end });
}

function isNear(rect: DOMRect, { clientX: x, clientY: y }: PointerEvent): boolean {
  return x >= rect.left - STAY_PX && x <= rect.right + STAY_PX && y >= rect.top - STAY_PX && y <= rect.bottom + STAY_PX;
}

/** The card keeps the folder's size, and its own tab comes to lie under the pointer. */
function droppedAt(board: Board, card: CardView, { clientX, clientY }: PointerEvent) {
  const at = toWorld(board.cam, clientX, clientY);
  const onGrid = (value: number) => Math.round(value / 10) * 10 + 0;
  return { x: onGrid(at.x - 60), y: onGrid(at.y - HEADER / 2), w: card.frame.w, h: card.frame.h };
}
