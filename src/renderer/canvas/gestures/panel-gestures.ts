// Dragging the panel of focus mode or a docked column by its tab, and resizing it by its edges.
import type { Dock, Frame } from '../../../shared/workspace.ts';
import type { CardView } from '../../cards/card.ts';
import { placeAt } from '../../ui/element.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';
import { arrive } from '../motion.ts';
import { dockSideAt, MIN_PANEL, sizedUnderPointer, snapLength, type DockSide } from '../reading/focus-geometry.ts';
import { followPointer } from './pointer.ts';

/** What the gestures need of focus mode. */
export interface PanelGestures {
  readonly canvas: Canvas;
  readonly preview: HTMLElement;
  /**
   * Id of the card under the hand, set at the press and cleared on release at the latest.
   */
  gesture: string | null;
  readonly defaultDockWidth: number;
  /** A key may have taken the card from under the hand: back to its place, or out of sight with its workspace. */
  isAway(id: string): boolean;
  panelRect(card: CardView): Frame;
  dockFrame(side: DockSide): Frame;
  setDockWidth(side: DockSide, width: number): void;
  clamped(frame: Frame): Frame;
  showPanel(board: Board, card: CardView, screen: Frame): void;
  dock(card: CardView, side: DockSide): void;
  putBackAtOnce(): void;
  notifyDock(card: CardView, dock: Dock | null): void;
  changed(): void;
}

const DRAG_START = 4;

/**
 * Keeps the camera that the lift already holds. The card must be lifted, since a null lift throws
 * here.
 */
const place = (card: CardView, screen: Frame): void => card.setLift({ screen, cam: card.lift!.cam });

/**
 * For a card that is still away, `release` settles one of four outcomes: a press that never became
 * a drag uses the card and focuses its content, a drop at a side docks it, a panel dropped
 * elsewhere stays there, clamped, and a column dropped elsewhere becomes the panel. Needs a
 * current board and a lifted card.
 */
export function dragPanel(mode: PanelGestures, card: CardView, press: PointerEvent): void {
  const board = mode.canvas.current!;
  const start = card.lift!.screen;
  // Where in the card the hand took hold. Pressed at (500, 120) on a card at (400, 100) this is
  // (100, 20), so a pointer at (650, 300) puts the card at (550, 280).
  const grab = { x: press.clientX - start.x, y: press.clientY - start.y };
  const dockedAt = board.away.dockSide(card.id);
  let dragging = false;
  let aim: DockSide | undefined;
  mode.gesture = card.id;

  const move = (event: PointerEvent): void => {
    // Must come before the lift is read below. The follower runs on, so `letGo` can run again on
    // later moves and on release.
    if (!mode.isAway(card.id)) return letGo();
    if (!dragging) {
      // 3 px right and 2 down is about 3.6, still a click. Past the threshold the distance is not
      // tested again, so coming back to the press point stays a drag.
      if (Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) <= DRAG_START) return;
      dragging = true;
      card.setDepth(card.depth + 3); // a dragged column passes over the panel
    }
    const { w, h } = card.lift!.screen;
    place(card, { x: Math.round(event.clientX - grab.x), y: Math.round(event.clientY - grab.y), w, h });
    aim = dockSideAt(event.clientX, mode.canvas.areas.unobscured, mode.canvas.areas.size);
    card.el.classList.toggle('dock-target', aim !== undefined);
    mode.preview.hidden = aim === undefined;
    if (aim) placeAt(mode.preview, mode.dockFrame(aim));
    if (!dockedAt) board.away.veil.hidden = aim !== undefined;
  };

  const letGo = (): void => {
    mode.gesture = null;
    mode.preview.hidden = true;
    card.el.classList.remove('dock-target');
    board.restack();
  };

  const release = (): void => {
    letGo();
    if (!mode.isAway(card.id)) return;
    if (!dragging) {
      mode.canvas.use(board, card.id);
      card.focusContent();
      if (card.keyboardOnTab) mode.canvas.markKeyboardByTab(card);
      return;
    }
    if (aim) return mode.dock(card, aim);
    if (!dockedAt) {
      board.away.veil.hidden = false;
      place(card, mode.clamped(card.lift!.screen));
      return mode.changed();
    }
    // Taken before the card is shown as the panel, because the arrival starts from where the
    // column was dropped.
    const dropped = card.lift!.screen;
    mode.putBackAtOnce();
    board.away.clearDocked(dockedAt);
    mode.notifyDock(card, null);
    const panel = mode.clamped(sizedUnderPointer(dropped, grab, mode.panelRect(card)));
    mode.showPanel(board, card, panel);
    arrive(card.el, dropped, panel, 1 / board.cam.zoom);
    mode.changed();
    mode.canvas.focusCard(card); // all else lies under the veil
  };

  followPointer(press, { move, end: release });
}

export function resizePanel(mode: PanelGestures, card: CardView, direction: string, press: PointerEvent): void {
  const side = mode.canvas.current!.away.dockSide(card.id);
  // Only free edges resize: the inner edge of a column, and for the panel the right, the bottom
  // and their corner.
  const allowed = side === 'left' ? ['e'] : side === 'right' ? ['w'] : ['e', 's', 'se'];
  if (!allowed.includes(direction)) return;
  const start = card.lift!.screen;
  const standard = mode.panelRect(card);
  mode.gesture = card.id;

  const move = (event: PointerEvent): void => {
    if (!mode.isAway(card.id)) return;
    const dx = event.clientX - press.clientX;
    const dy = event.clientY - press.clientY;
    if (side) {
      // A right column grows as the pointer goes left: from 400 wide, 50 px to the left gives dx =
      // -50 and 450, where a left column would get 350, both before snapping.
      const width = start.w + (side === 'left' ? dx : -dx);
      mode.setDockWidth(side, snapLength(width, mode.defaultDockWidth, MIN_PANEL.w));
      return place(card, mode.dockFrame(side));
    }
    const w = direction === 's' ? start.w : snapLength(start.w + dx, standard.w, MIN_PANEL.w);
    const h = direction === 'e' ? start.h : snapLength(start.h + dy, standard.h, MIN_PANEL.h);
    place(card, { ...start, w, h });
  };

  const release = (): void => {
    mode.gesture = null;
    if (!mode.isAway(card.id)) return;
    if (side) {
      const column = mode.dockFrame(side);
      place(card, column);
      mode.notifyDock(card, { side, width: column.w });
    } else place(card, mode.clamped(card.lift!.screen));
    mode.changed();
  };

  followPointer(press, { move, end: release });
}
