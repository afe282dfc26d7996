/*
 * Turns a drag on a card's handle into a new frame for that card. Each move computes the frame
 * afresh from the start frame and the press point, so rounding never adds up, and shows it on the
 * card at once. The workspace hears of it only at the end, as one `moveNodes` intent with the
 * rounded frame; a press that changed nothing sends none. The board's hold on the card is released
 * on both ways out.
 */
import type { Frame } from '../../../shared/workspace.ts';
import type { CardView } from '../../cards/card.ts';
import { resizeFrame, roundFrame, sidesOf, snapEdges, snapResized, type Direction } from '../../geometry/resize.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';
import { arrive } from '../motion.ts';
import { obstacles } from './drag.ts';
import { followPointer, pointOf } from './pointer.ts';

const REFIT_MS = 150;
const EDGE_REACH_PX = 24;

const difference = (a: Frame, b: Frame) =>
  Math.abs(a.x - b.x) + Math.abs(a.y - b.y) + Math.abs(a.w - b.w) + Math.abs(a.h - b.h);

/** Resizes a card by one of its handles; with Ctrl held its edges stick to those of other cards. */
export function resizeCard(
  canvas: Canvas,
  board: Board,
  card: CardView,
  dir: Direction,
  event: PointerEvent,
  ended?: () => void,
): void {
  const press = pointOf(event);
  const start = card.frame;
  const walls = obstacles(board, new Set([card.id]));
  let changed = false;
  let stuck = false;
  let refit: ReturnType<typeof setTimeout> | undefined;
  board.hold([card.id]);
  document.body.classList.add('resizing');

  const move = ({ clientX, clientY, ctrlKey }: PointerEvent) => {
    const { zoom } = board.cam;
    // Pointer pixels become canvas units: at zoom 0.5, 30 px to the right is 60 units.
    const free = resizeFrame(start, dir, (clientX - press.x) / zoom, (clientY - press.y) / zoom, card.minSize);
    const frame = ctrlKey ? snapEdges(free, walls, EDGE_REACH_PX / zoom, sidesOf(dir)) : free;
    // Reflects the latest move only. An edge pulled 6 units to a wall counts as stuck, and `end`
    // then skips `snapResized`, which could move it off again.
    stuck = difference(frame, free) > 0.5;
    changed ||= difference(frame, start) > 0;
    card.setFrame(frame);
    board.drawOverlays();
    clearTimeout(refit); // the content is laid out again once the hand rests
    refit = setTimeout(() => card.resized(), REFIT_MS);
  };

  const end = () => {
    clearTimeout(refit);
    document.body.classList.remove('resizing');
    ended?.();
    if (!changed) {
      board.release([card.id]);
      if (board.chosen.selection.size > 1 || board.chosen.selectedGroup !== null) canvas.select([card.id]);
      return;
    }
    const live = card.frame;
    const frame = roundFrame(stuck ? live : snapResized(live, dir));
    card.setFrame(frame);
    board.release([card.id]);
    arrive(card.el, live, frame);
    card.resized();
    canvas.hooks.intent(board, { kind: 'moveNodes', moves: [{ node: card.id, frame }] });
  };
  followPointer(event, { move, end });
}
