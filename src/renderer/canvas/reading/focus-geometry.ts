// Where the panel of focus mode and the docked columns stand, in window pixels. Edges are rounded, not sizes: a panel
// between two pixels blurs its text.
import type { Frame, Point, Size } from '../../../shared/workspace.ts';
import { ACTION_BAND, FOOT_BAND, FOOT_BARS } from '../../geometry/bars.ts';
import { rounded, roundedToPoints } from '../../geometry/rects.ts';

export type DockSide = 'left' | 'right';

/** Above a panel or column. */
const ACTION_BAR_ROOM = ACTION_BAND + 10;
/** How near to an edge of the view the pointer must come for a dragged panel to dock there. */
export const DOCK_REACH = 70;
const sideMargin = 24;
const bottomMargin = FOOT_BAND + 12;
const columnInset = 10;
const smallest: Size = { w: 240, h: 160 };
const largestCard: Size = { w: 760, h: 900 };

export const MIN_PANEL = smallest;

/** `free` is the canvas's free area. A terminal takes all of the room, other cards what reads well, centred. */
export function panelRect(kind: string, free: Frame, view: Size): Frame {
  const y = free.y + ACTION_BAR_ROOM;
  const room = {
    x: free.x + sideMargin,
    y,
    w: Math.max(smallest.w, free.w - 2 * sideMargin),
    h: Math.max(smallest.h, view.h - bottomMargin - y),
  };
  if (kind === 'terminal') return roundedToPoints(room);
  const w = Math.min(room.w, largestCard.w);
  const h = Math.min(room.h, largestCard.h);
  return roundedToPoints({ x: room.x + (room.w - w) / 2, y: room.y + (room.h - h) / 2, w, h });
}

export const defaultDockWidth = (view: Size): number =>
  Math.min(640, Math.max(360, rounded((view.w * 0.32) / 20) * 20));

/**
 * `unobscured` is the view without the sidebar and the band of the top bars, `taken` what the column at the other edge has
 * of its width. A left column reaches down beside the bars at the foot when they have room there and no buttons stand in
 * its corner; every other one ends above them.
 */
export function dockFrame(
  side: DockSide,
  width: number | undefined,
  taken: number,
  unobscured: Frame,
  view: Size,
  leftCornerTaken: boolean,
): Frame {
  const w = Math.min(width ?? defaultDockWidth(view), Math.max(smallest.w, unobscured.w - taken - 40));
  const y = unobscured.y + ACTION_BAR_ROOM;
  const x = side === 'left' ? unobscured.x + columnInset : view.w - columnInset - w;
  const reachesDown = side === 'left' && !leftCornerTaken && x + w <= view.w - FOOT_BARS;
  const bottom = reachesDown ? 12 : bottomMargin;
  return roundedToPoints({ x, y, w, h: Math.max(smallest.h, view.h - bottom - y) });
}

export function dockSideAt(pointerX: number, unobscured: Frame, view: Size): DockSide | undefined {
  if (pointerX < unobscured.x + DOCK_REACH) return 'left';
  return pointerX > view.w - DOCK_REACH ? 'right' : undefined;
}

/** Keeps enough of a panel in view to take hold of it again. */
export function clamped(frame: Frame, view: Size): Frame {
  return {
    ...frame,
    x: rounded(Math.min(Math.max(frame.x, 80 - frame.w), view.w - 80)),
    y: rounded(Math.min(Math.max(frame.y, 0), view.h - 40)),
  };
}

export function snapLength(value: number, standard: number, least: number): number {
  return Math.abs(value - standard) <= 24 ? standard : Math.max(least, rounded(value / 20) * 20);
}

/** A panel that takes another size stays under the pointer that holds it, at the same share of its width. */
export function sizedUnderPointer(panel: Frame, grab: Point, { w, h }: Size): Frame {
  const x = panel.x + grab.x - (grab.x * w) / Math.max(1, panel.w);
  return roundedToPoints({ x, y: panel.y, w, h });
}
