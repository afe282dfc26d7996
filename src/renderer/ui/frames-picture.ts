import type { Frame } from '../../shared/frame.ts';
import { unionAll } from '../../shared/rects.ts';
import type { Node } from '../../shared/workspace.ts';

const SVG = 'http://www.w3.org/2000/svg';

export interface FramesPicture {
  readonly el: SVGElement;
  /** What the cards take of the picture. */
  readonly box: Frame;
  /** Adds a rectangle, in the picture's own pixels. */
  rect(frame: Frame, radius: number): SVGElement;
}

export interface PictureSize {
  readonly width: number;
  readonly height: number;
  /** Room around the cards, in the picture's pixels. */
  readonly margin?: number;
  /** The same in units of the canvas. */
  readonly around?: number;
}

function shape(name: string, attributes: Readonly<Record<string, string | number>>): SVGElement {
  const el = document.createElementNS(SVG, name);
  for (const [key, value] of Object.entries(attributes)) el.setAttribute(key, String(value));
  return el;
}

/** Cards as they stand to each other: small rectangles in the middle of the picture. null: there are none. */
export function framesPicture(
  nodes: readonly Node[],
  { width, height, margin = 0, around = 0 }: PictureSize,
): FramesPicture | null {
  const all = unionAll(nodes.map((node) => node.frame));
  if (!all) return null;
  const fit = (room: number, length: number): number => (room - 2 * margin) / Math.max(1, length + 2 * around);
  const scale = Math.min(fit(width, all.w), fit(height, all.h));
  const inPicture = ({ x, y, w, h }: Frame): Frame => ({
    x: (width - all.w * scale) / 2 + (x - all.x) * scale,
    y: (height - all.h * scale) / 2 + (y - all.y) * scale,
    w: w * scale,
    h: h * scale,
  });
  const el = shape('svg', { width, height, viewBox: `0 0 ${width} ${height}`, 'aria-hidden': 'true' });
  const rect = ({ x, y, w, h }: Frame, radius: number): SVGElement => {
    const [left, top, wide, high] = [x, y, w, h].map((value) => value.toFixed(1));
    return el.appendChild(shape('rect', { x: left!, y: top!, width: wide!, height: high!, rx: radius }));
  };
  for (const { frame, kind, terminal } of nodes) {
    const drawn = rect(inPicture(frame), 4);
    if (kind === 'note') drawn.classList.add('note');
    if (terminal?.maestro) drawn.classList.add('maestro');
  }
  return { el, box: inPicture(all), rect };
}
