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

/** The dots behind the cards, on a drawing surface of the window's size: their cost does not grow with the canvas. */
export class DotGrid {
  color = '#2C2F47';
  private readonly surface: HTMLCanvasElement;
  private readonly context: CanvasRenderingContext2D | null;

  constructor(surface: HTMLCanvasElement) {
    this.surface = surface;
    this.context = surface.getContext('2d');
  }

  /** Without a camera the surface is only cleared. */
  draw(cam: Camera | null, { w, h }: Size): void {
    const { surface, context } = this;
    if (!context) return;
    const dpr = window.devicePixelRatio || 1;
    const width = Math.round(w * dpr);
    const height = Math.round(h * dpr);
    if (surface.width !== width) surface.width = width;
    if (surface.height !== height) surface.height = height;
    context.setTransform(dpr, 0, 0, dpr, 0, 0);
    context.clearRect(0, 0, w, h);
    if (!cam) return;
    const s = dotSpacing(cam.zoom);
    const left = ((cam.x % s) + s) % s;
    const top = ((cam.y % s) + s) % s;
    context.beginPath();
    for (let y = top; y <= h + s; y += s) {
      for (let x = left; x <= w + s; x += s) {
        context.moveTo(x + RADIUS, y);
        context.arc(x, y, RADIUS, 0, 2 * Math.PI);
      }
    }
    context.fillStyle = this.color;
    context.fill();
  }
}
