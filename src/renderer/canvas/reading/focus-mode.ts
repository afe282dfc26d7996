// Focus mode lifts one card out of the canvas: it floats at screen size over a veil, and its place stays marked. The same
// object docks cards as columns at the window's edges. Lifting belongs to this window alone; docks are saved.
import { isCard } from '../../../shared/folders.ts';
import type { Camera, Dock, Frame } from '../../../shared/workspace.ts';
import { has } from '../../base/features.ts';
import type { CardView } from '../../cards/card.ts';
import { screenFrame } from '../../geometry/camera.ts';
import { h } from '../../ui/element.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';
import { dragPanel, resizePanel, type PanelGestures } from '../gestures/panel-gestures.ts';
import { arrive, cancelFlight, leave } from '../motion.ts';
import { clamped, defaultDockWidth, dockFrame, MIN_PANEL, panelRect, type DockSide } from './focus-geometry.ts';

const SIDES: readonly DockSide[] = ['left', 'right'];

export class FocusMode implements PanelGestures {
  readonly canvas: Canvas;
  /** The dashed outline of the column where a dragged panel would dock; the canvas puts it into its viewport. */
  readonly preview = h('div', 'dock-preview');
  /** The card whose panel or column is in the person's hand: nothing else moves it meanwhile. */
  gesture: string | null = null;
  /** Ends the flight of a card on its way back, and lands it. */
  private finishLanding: (() => void) | null = null;
  /** One pair for all workspaces. */
  private readonly dockWidths = new Map<DockSide, number>();

  constructor(canvas: Canvas) {
    this.canvas = canvas;
    this.preview.hidden = true;
  }

  get liftedId(): string | null {
    const board = this.canvas.current;
    return board && !board.away.landing ? board.away.liftedId : null;
  }

  isLifted(id: string): boolean {
    return this.liftedId === id;
  }

  dockSide(id: string): DockSide | null {
    return this.canvas.current?.away.dockSide(id) ?? null;
  }

  isAway(id: string): boolean {
    return this.isLifted(id) || this.dockSide(id) !== null;
  }

  canLift(card: CardView): boolean {
    return isCard(card.node);
  }

  toggle(card: CardView): void {
    if (this.isAway(card.id)) this.putBackCard(card);
    else this.lift(card);
  }

  lift(card: CardView): void {
    const board = this.boardOf(card);
    if (!board || !this.canLift(card) || this.isLifted(card.id)) return;
    this.putBackAtOnce();
    const side = board.away.dockSide(card.id);
    const from = (side && card.lift?.screen) || this.restingRect(card);
    if (side) {
      board.away.clearDocked(side);
      this.notifyDock(card, null);
    }
    this.showPanel(board, card, this.panelRect(card));
    arrive(card.el, from, card.lift!.screen, 1 / board.cam.zoom);
    this.canvas.select([card.id]);
    board.chosen.activate(card.id);
    card.focusContent();
    board.onTouch?.(card.id);
    this.changed();
  }

  /** The card becomes the world's panel at a rectangle of the window. */
  showPanel(board: Board, card: CardView, screen: Frame): void {
    board.away.setLifted(card.id);
    board.away.layoutVeil(board.cam, this.canvas.areas.size);
    card.setLift({ screen, cam: { ...board.cam } });
  }

  putBack(animated = true): void {
    const board = this.canvas.current;
    const card = board?.away.liftedId ? board.cards.get(board.away.liftedId) : undefined;
    if (!board || !card || board.away.landing) return;
    if (!card.lift) return board.away.clearLift();
    const hadKeyboard = card.el.contains(document.activeElement);
    board.away.landing = true;
    board.away.fadeVeil();
    const land = (): void => {
      if (!this.finishLanding) return;
      this.finishLanding = null;
      if (board.away.liftedId !== card.id) return;
      card.setLift(null);
      board.away.clearLift();
      this.settled(card, hadKeyboard);
    };
    this.finishLanding = () => {
      land();
      cancelFlight(card.el);
    };
    const { screen, cam } = card.lift;
    if (animated) leave(card.el, screen, this.restingRect(card), 1 / cam.zoom, land);
    else land();
  }

  /** Also a card that is still flying back. */
  putBackAtOnce(): void {
    this.finishLanding?.();
    this.putBack(false);
  }

  putBackCard(card: CardView, notify = true, animated = true): void {
    if (this.isLifted(card.id)) return this.putBack(animated);
    const board = this.canvas.current;
    const side = board?.away.dockSide(card.id);
    if (!board || !side) return;
    board.away.clearDocked(side);
    if (notify) this.notifyDock(card, null);
    const hadKeyboard = card.el.contains(document.activeElement);
    const land = (): void => {
      if (this.isAway(card.id)) return; // lifted or docked again while it flew
      card.setLift(null);
      this.settled(card, hadKeyboard);
    };
    if (card.lift && animated) {
      leave(card.el, card.lift.screen, this.restingRect(card), 1 / card.lift.cam.zoom, land);
    } else land();
  }

  dock(card: CardView, side: DockSide, width?: number, notify = true): void {
    const board = this.boardOf(card);
    if (!board || !this.canLift(card)) return;
    const other = board.cards.get(board.away.docked.get(side) ?? '');
    if (other && other !== card) this.putBackCard(other, false); // the engine moves it off that edge by itself
    if (width !== undefined) this.dockWidths.set(side, width);
    const from = card.lift?.screen ?? this.restingRect(card);
    if (board.away.liftedId === card.id) {
      this.finishLanding = null;
      board.away.clearLift();
    }
    board.away.setDocked(side, card.id);
    const screen = this.dockFrame(side);
    card.setLift({ screen, cam: { ...board.cam } });
    arrive(card.el, from, screen, 1 / board.cam.zoom);
    if (notify) this.notifyDock(card, { side, width: screen.w });
    this.changed();
  }

  /** Follows the docks that the workspace holds. */
  reconcile(board: Board): void {
    if (board !== this.canvas.current) return;
    for (const card of [...board.cards.values()]) {
      if (card.id === this.gesture) continue;
      const dock = card.node.dock;
      const side = board.away.dockSide(card.id);
      if (!dock) {
        if (side) this.putBackCard(card, false);
      } else if (side !== dock.side) {
        this.dock(card, dock.side, dock.width, false);
      } else if (Math.abs(this.dockFrame(side).w - dock.width) > 0.5 && this.dockWidths.get(side) !== dock.width) {
        this.dockWidths.set(side, dock.width);
        this.relayout(board);
      }
    }
  }

  /** Panel and columns keep their places on screen when the camera or the window changes. */
  relayout(board: Board): void {
    const cam: Camera = { ...board.cam };
    board.away.layoutVeil(cam, this.canvas.areas.size);
    const lifted = board.cards.get(board.away.liftedId ?? '');
    if (lifted?.lift && lifted.id !== this.gesture) {
      const { screen } = lifted.lift;
      lifted.setLift({ screen: board.away.landing ? screen : clamped(screen, this.canvas.areas.size), cam });
    }
    for (const side of SIDES) {
      const card = board.cards.get(board.away.docked.get(side) ?? '');
      if (card && card.id !== this.gesture) card.setLift({ screen: this.dockFrame(side), cam });
    }
  }

  dragPanel(card: CardView, press: PointerEvent): void {
    if (card.lift && !this.flyingBack(card)) dragPanel(this, card, press);
  }

  resizePanel(card: CardView, direction: string, press: PointerEvent): void {
    if (card.lift && !this.flyingBack(card)) resizePanel(this, card, direction, press);
  }

  panelRect(card: CardView): Frame {
    return panelRect(card.node.kind, this.canvas.areas.canvasArea, this.canvas.areas.size);
  }

  dockFrame(side: DockSide): Frame {
    const { leftCornerTaken, size, unobscured } = this.canvas.areas;
    return dockFrame(side, this.dockWidths.get(side), this.takenBeside(side), unobscured, size, leftCornerTaken);
  }

  /** Two columns never overlap: the left one leaves the right one its least width, which takes what is left. */
  private takenBeside(side: DockSide): number {
    const docked = this.canvas.current?.away.docked;
    if (side === 'left') return docked?.has('right') ? MIN_PANEL.w : 0;
    return docked?.has('left') ? this.dockFrame('left').w : 0;
  }

  setDockWidth(side: DockSide, width: number): void {
    this.dockWidths.set(side, width);
    if (this.canvas.current) this.relayout(this.canvas.current);
  }

  get defaultDockWidth(): number {
    return defaultDockWidth(this.canvas.areas.size);
  }

  clamped(frame: Frame): Frame {
    return clamped(frame, this.canvas.areas.size);
  }

  /** Without the engine's feature nothing is saved, and the next look at the workspace brings the card back. */
  notifyDock(card: CardView, dock: Dock | null): void {
    const board = this.canvas.current;
    if (dock) this.dockWidths.set(dock.side, dock.width);
    if (board && has('dock')) this.canvas.hooks.intent(board, { kind: 'setDock', node: card.id, dock });
  }

  changed(): void {
    const board = this.canvas.current;
    if (board) this.relayout(board); // one column gives way to the other
    board?.drawOverlays(); // a group's box leaves out the cards that are away
    this.canvas.planTerminals();
    this.canvas.hooks.changed();
  }

  private settled(card: CardView, hadKeyboard: boolean): void {
    const { activeElement: focused, body } = document;
    const wentOn = focused !== body && !card.el.contains(focused); // while the card flew
    if (hadKeyboard && !wentOn) card.focusContent();
    this.changed();
  }

  private flyingBack(card: CardView): boolean {
    const board = this.canvas.current;
    return Boolean(board?.away.landing && board.away.liftedId === card.id);
  }

  private boardOf(card: CardView): Board | null {
    const board = this.canvas.current;
    return board?.cards.get(card.id) === card ? board : null;
  }

  private restingRect(card: CardView): Frame {
    return screenFrame(this.canvas.view.cam, card.frame);
  }
}
