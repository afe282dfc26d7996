import type { Camera, Size } from '../../shared/workspace.ts';

const SPACING = 20;
/** The spacing doubles rather than let the dots come closer than this on screen. */
const CLOSEST = 12;
const RADIUS = 1.1;

/** Window pixels between two dots. */
export function dotSpacing(zoom: number): number {
  let spacing = SPACING * zoom;
  while (spacing < CLOSEST) spacing *= 2;
  return spacing;
}

/**
 * The dots behind the cards, on a drawing surface of the window's size: their cost does not grow with the canvas. It is
 * drawn on every frame of a camera move, so one row is drawn as circles and then copied down the window.
 */
export class DotGrid {
  /** Read from the styles when it is needed, and again after the theme has changed. */
  color: string | null = null;
  /** What the surface shows; nothing when it is clear. */
  private shown = '';
  private readonly surface: HTMLCanvasElement;
  private readonly context: CanvasRenderingContext2D | null;
  private readonly row = document.createElement('canvas');
  private readonly rowContext = this.row.getContext('2d');

  constructor(surface: HTMLCanvasElement) {
    this.surface = surface;
    this.context = surface.getContext('2d');
    surface.addEventListener('contextrestored', () => (this.shown = 'lost'));
  }

  clear(): void {
    if (this.shown === '') return;
    this.shown = '';
    this.context?.clearRect(0, 0, this.surface.width, this.surface.height);
  }

  draw(cam: Camera, { w, h }: Size): void {
    const { surface, context, row } = this;
    const dpr = window.devicePixelRatio || 1;
    this.color ??= getComputedStyle(surface).getPropertyValue('--grid').trim();
    const wanted = [cam.x, cam.y, cam.zoom, w, h, dpr, this.color].join();
    if (!context || wanted === this.shown) return; // without a GPU each frame with a new drawing costs many ms
    this.shown = wanted;
    const width = Math.round(w * dpr);
    const height = Math.round(h * dpr);
    const rowHeight = Math.ceil(2 * RADIUS * dpr) + 2;
    if (surface.width !== width) surface.width = row.width = width;
    if (surface.height !== height) surface.height = height;
    if (row.height !== rowHeight) row.height = rowHeight;
    context.clearRect(0, 0, width, height);
    if (width === 0 || height === 0) return;
    const s = dotSpacing(cam.zoom) * dpr;
    const first = (offset: number) => (((offset * dpr) % s) + s) % s;
    this.drawRow(first(cam.x), s, RADIUS * dpr);
    for (let y = first(cam.y) - s; y <= height + s; y += s) context.drawImage(row, 0, Math.round(y - rowHeight / 2));
  }

  /** In device pixels, the dots in the middle of the row's height. */
  private drawRow(left: number, s: number, radius: number): void {
    const { row, rowContext: context } = this;
    if (!context) return;
    context.clearRect(0, 0, row.width, row.height);
    context.beginPath();
    for (let x = left - s; x <= row.width + s; x += s) {
      context.moveTo(x + radius, row.height / 2);
      context.arc(x, row.height / 2, radius, 0, 2 * Math.PI);
    }
    context.fillStyle = this.color!;
    context.fill();
  }
}
