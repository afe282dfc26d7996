import type { Frame, Size } from '../../shared/workspace.ts';
import { FOOT_BAND, TOP_BAND } from '../geometry/bars.ts';
import type { ViewArea } from '../geometry/camera.ts';
import { h } from '../ui/element.ts';
import type { Canvas } from './canvas.ts';
import type { DockSide } from './reading/focus-geometry.ts';

const DOCK_GAP = 10;

/** Where the canvas lies in the window, and which parts of it are free. In window pixels. */
export class CanvasAreas {
  /** The sidebar floats over the canvas: the visible area starts here. */
  leftInset = 0;
  /** Buttons stand in the lower left corner, as the zoom bar does in the right one. */
  leftCornerTaken = false;
  private readonly canvas: Canvas;
  /** By how much the bars stand lower than they do in a wide window. */
  private barsLower = 0;
  private measured: Size | undefined;

  constructor(canvas: Canvas) {
    this.canvas = canvas;
    this.watchBars();
  }

  get size(): Size {
    if (this.measured?.w) return this.measured; // asked on every frame: the page is not to be laid out for it
    const { clientWidth: w, clientHeight: height } = this.canvas.viewport;
    return (this.measured = { w, h: height });
  }

  /** The window has another size. */
  measure(): void {
    this.measured = undefined;
  }

  /** Right of the sidebar. */
  get area(): ViewArea {
    const { w, h: height } = this.size;
    return { left: this.leftInset, top: 0, w: Math.max(1, w - this.leftInset), h: height };
  }

  /** Also below the bars. */
  get unobscured(): Frame {
    const { left, w, h: height } = this.area;
    const y = TOP_BAND + this.barsLower;
    return { x: left, y, w, h: Math.max(1, height - y) };
  }

  /** Also beside the docked columns: where cards are shown to be read. */
  get canvasArea(): Frame {
    const { x, y, w, h: height } = this.unobscured;
    const before = this.column('left');
    const after = this.column('right');
    const left = Math.max(x, before ? before.x + before.w + DOCK_GAP : x);
    const right = Math.min(x + w, after ? after.x - DOCK_GAP : x + w);
    return { x: left, y, w: Math.max(1, right - left), h: height };
  }

  /** Where the bars at the foot begin: a left column may reach down beside them. */
  get footLeft(): number {
    const column = this.column('left');
    const reachesDown = column && column.y + column.h > this.size.h - FOOT_BAND;
    return reachesDown ? column.x + column.w + DOCK_GAP : this.leftInset;
  }

  private column(side: DockSide): Frame | null {
    const { current, focus } = this.canvas;
    return current?.away.docked.has(side) ? focus.dockFrame(side) : null;
  }

  /** The style sheet alone knows when the bars need more rows: this element is as high as they stand lower. */
  private watchBars(): void {
    const lower = this.canvas.viewport.appendChild(h('div', 'bars-lower'));
    new ResizeObserver(() => {
      if (lower.offsetHeight === this.barsLower) return;
      this.barsLower = lower.offsetHeight;
      this.canvas.areaChanged();
    }).observe(lower);
  }
}
