import type { Camera, Frame, Size } from '../../shared/workspace.ts';
import type { CardView } from '../cards/card.ts';
import { TOP_BAND } from '../geometry/bars.ts';
import { wheelZoomFactor, zoomAt, type ViewArea } from '../geometry/camera.ts';
import { byId } from '../ui/element.ts';
import type { Board } from './board.ts';
import { CanvasWheel } from './gestures/wheel.ts';
import { DotGrid } from './grid.ts';
import type { CanvasHost } from './host.ts';
import type { DockSide } from './reading/focus-geometry.ts';
import type { FocusMode } from './reading/focus-mode.ts';
import { ViewCamera } from './view-camera.ts';
import { ViewMoves } from './view-moves.ts';

const DOCK_GAP = 10;

/** The canvas as something to look at: where it lies in the window, and which part of the plane it shows. */
export abstract class CanvasView {
  abstract readonly hooks: CanvasHost;
  abstract readonly focus: FocusMode;
  readonly viewport = byId('viewport');
  readonly worlds = byId('worlds');
  readonly marquee = byId('marquee');
  current: Board | null = null;
  /** The sidebar floats over the canvas: the visible area starts here. */
  leftInset = 0;
  /** The workspace on screen shows tabs: the world is not zoomed, and the canvas's own gestures and keys stop. */
  tabsMode = false;

  readonly view = new ViewCamera(this);
  readonly wheelRouter = new CanvasWheel();
  private readonly moves = new ViewMoves(this);
  private readonly grid = new DotGrid(byId<HTMLCanvasElement>('grid'));
  private measured: Size | undefined;

  abstract planTerminals(): void;
  abstract markKeyboardByTab(card: CardView | null): void;

  /** Whether this very card is on the board that is shown. */
  holds(card: CardView): boolean {
    return this.current?.cards.get(card.id) === card;
  }

  // Areas, in window pixels

  get size(): Size {
    if (this.measured?.w) return this.measured; // asked on every frame: the page is not to be laid out for it
    return (this.measured = { w: this.viewport.clientWidth, h: this.viewport.clientHeight });
  }

  /** Right of the sidebar. */
  get area(): ViewArea {
    const { w, h: height } = this.size;
    return { left: this.leftInset, top: 0, w: Math.max(1, w - this.leftInset), h: height };
  }

  /** Also below the bars. */
  get unobscured(): Frame {
    const { left, w, h: height } = this.area;
    return { x: left, y: TOP_BAND, w, h: Math.max(1, height - TOP_BAND) };
  }

  /** Also beside the docked columns: where cards are shown to be read. */
  get canvasArea(): Frame {
    const { x, y, w, h: height } = this.unobscured;
    const column = (side: DockSide) => (this.current?.docked.has(side) ? this.focus.dockFrame(side) : null);
    const before = column('left');
    const after = column('right');
    const left = Math.max(x, before ? before.x + before.w + DOCK_GAP : x);
    const right = Math.min(x + w, after ? after.x - DOCK_GAP : x + w);
    return { x: left, y, w: Math.max(1, right - left), h: height };
  }

  protected sizeChanged(): void {
    this.measured = undefined;
    this.apply();
  }

  // The camera

  get cam(): Camera {
    return this.current?.cam ?? { x: 0, y: 0, zoom: 1 };
  }

  get cameraGoal(): Camera {
    return this.view.goal;
  }

  get cameraTouches(): number {
    return this.view.touches;
  }

  get personMoves(): number {
    return this.view.personMoves;
  }

  get settles(): number {
    return this.view.settles;
  }

  setCamera(cam: Camera, now = false): void {
    this.view.set(cam, now);
  }

  stopCamera(): void {
    this.view.stop();
  }

  animateCamera(to: Camera): void {
    this.view.animate(to);
  }

  panBy(dx: number, dy: number): void {
    const { x, y, zoom } = this.cam;
    this.setCamera({ x: x + dx, y: y + dy, zoom });
  }

  zoomStep(delta: number): void {
    this.zoomTo(this.cameraGoal.zoom + delta);
  }

  zoomTo(zoom: number): void {
    this.view.zoomTo(zoom);
  }

  fitAll(): void {
    this.zoomToFit();
  }

  zoomToFit(ids?: readonly string[]): void {
    this.moves.zoomToFit(ids);
  }

  centerOnPoint(x: number, y: number): void {
    this.moves.centerOnPoint(x, y);
  }

  focusOn(card: CardView): void {
    this.moves.focusOn(card);
  }

  focusCard(card: CardView): void {
    this.moves.focusCard(card);
  }

  /** Gives the keyboard back to the card that the person was in. */
  resume(): void {
    this.moves.resume();
  }

  centerOn(card: CardView): void {
    this.moves.centerOn(card);
  }

  frameCards(ids: readonly string[], group: string | null): void {
    this.moves.frameCards(ids, group);
  }

  bringIn(frame: Frame): () => void {
    return this.moves.bringIn(frame);
  }

  reveal(card: CardView, owner?: CardView): void {
    this.moves.reveal(card, owner);
  }

  /** Ctrl and the wheel over a page inside a card, which keeps the event; the point is a window point. */
  wheelZoom(card: CardView, deltaY: number, deltaMode: number, x: number, y: number): void {
    if (!this.holds(card) || this.current?.liftedId === card.id) return;
    this.view.byHand();
    this.setCamera(zoomAt(this.cam, x, y, wheelZoomFactor(deltaY, deltaMode)));
  }

  get wheelZooms(): boolean {
    return this.wheelRouter.mouseWheelZooms;
  }

  set wheelZooms(on: boolean) {
    this.wheelRouter.mouseWheelZooms = on;
  }

  /** Quiet: the world settles at once. */
  apply(quiet = false): void {
    this.view.apply(quiet);
  }

  drawGrid(): void {
    this.grid.draw(this.current?.cam ?? null, this.size);
  }

  themeChanged(): void {
    const color = getComputedStyle(document.documentElement).getPropertyValue('--grid').trim();
    if (color) this.grid.color = color;
    this.drawGrid();
  }
}
