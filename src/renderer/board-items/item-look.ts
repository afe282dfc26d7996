// How texts and shapes of the board look: their colours follow the theme, and a shape is a drawing in its own frame.

import type { DrawingInfo, TextInfo, Size } from '../../shared/workspace.ts';
import { svgElement } from '../cards/card-outline.ts';

/**
 * The bar's menus list the colours in this order.
 */
export const ITEM_COLORS: ReadonlyMap<string, string> = new Map([
  ['black', 'var(--text)'],
  ['gray', 'var(--muted)'],
  ['red', 'var(--error-edge)'],
  ['orange', 'var(--accent)'],
  ['yellow', 'var(--waiting-edge)'],
  ['green', 'var(--running-edge)'],
  ['blue', 'var(--link)'],
  ['purple', 'var(--ultra)'],
]);

/**
 * An unknown name gets the colour of plain text, the same as black.
 */
export const itemColor = (name: string): string => ITEM_COLORS.get(name) ?? 'var(--text)';

export const itemGround = (name: string): string => `color-mix(in srgb, ${itemColor(name)} 20%, var(--surface))`;

/**
 * A name without an entry, such as sans, gets the page's own font.
 */
const FONTS: ReadonlyMap<string, string> = new Map([
  ['serif', 'Georgia, serif'],
  ['mono', 'var(--mono)'],
]);

/**
 * Sets all four properties each time, so nothing of an earlier style remains; trying on a style
 * and going back relies on this.
 */
export function styleText(el: HTMLElement, { font, size, bold, color }: TextInfo): void {
  Object.assign(el.style, {
    fontFamily: FONTS.get(font) ?? 'var(--font)',
    fontSize: `${size}px`,
    fontWeight: bold ? '700' : '400',
    color: itemColor(color),
  });
}

const CORNER = 8;

/**
 * A stroke lies half on either side of its path, so closed shapes are drawn in by half the width
 * to stay inside the frame: 100 wide with a stroke of 4 runs from 2 to 98. Lines use their points
 * as they are.
 */
function outline({ shape, points, width }: DrawingInfo, { w, h }: Size): string {
  const inset = width / 2;
  const [left, top, right, bottom] = [inset, inset, w - inset, h - inset];
  const [middle, centre] = [w / 2, h / 2];
  switch (shape) {
    case 'diamond':
      return `M${middle},${top}L${right},${centre}L${middle},${bottom}L${left},${centre}Z`;
    case 'ellipse': {
      // Two half arcs, because an SVG arc that ends where it starts draws nothing.
      const [rx, ry] = [middle - inset, centre - inset];
      return `M${left},${centre}a${rx},${ry} 0 1,1 ${2 * rx},0a${rx},${ry} 0 1,1 ${-2 * rx},0Z`;
    }
    case 'arrow':
    case 'line': {
      // Points are fractions of the frame; with fewer than two the path is empty.
      const [from, to] = points;
      return from && to ? `M${from.x * w},${from.y * h}L${to.x * w},${to.y * h}` : '';
    }
    default: {
      // Low or narrow shapes get a smaller radius, or the corners would overlap: 10 high with a
      // stroke of 2 leaves 8, so the radius is 4 and the straight side 0.
      const r = Math.min(CORNER, (right - left) / 2, (bottom - top) / 2);
      const [across, down] = [right - left - 2 * r, bottom - top - 2 * r];
      return (
        `M${left + r},${top}h${across}a${r},${r} 0 0,1 ${r},${r}v${down}a${r},${r} 0 0,1 ${-r},${r}` +
        `h${-across}a${r},${r} 0 0,1 ${-r},${-r}v${-down}a${r},${r} 0 0,1 ${r},${-r}Z`
      );
    }
  }
}

/** The head of an arrow is whole, however its shaft is drawn. */
function head({ shape, points, width }: DrawingInfo, { w, h }: Size): string {
  // Turned into pixels before the angle is taken, as fractions of a frame that is not square would
  // give a wrong direction.
  const [from, to] = points.map(({ x, y }) => ({ x: x * w, y: y * h }));
  if (shape !== 'arrow' || !from || !to) return '';
  const angle = Math.atan2(to.y - from.y, to.x - from.x);
  // One end of the head, measured back from the tip and turned off the shaft by 0.5 radians, about
  // 29 degrees. It grows with the stroke: a width of 2 gives 12 pixels.
  const side = (turn: number) => {
    const length = 7 + 2.5 * width;
    return `${to.x - length * Math.cos(angle + turn)},${to.y - length * Math.sin(angle + turn)}`;
  };
  return `M${side(0.5)}L${to.x},${to.y}L${side(-0.5)}`;
}

/**
 * Dashes and gaps grow with the stroke: at width 2, dashed gives "10 8" and dotted "0 6". Solid
 * has no entry and so no pattern.
 */
const DASHES: ReadonlyMap<string, (width: number) => string> = new Map([
  ['dashed', (width) => `${4 * width + 2} ${3 * width + 2}`],
  ['dotted', (width) => `0 ${2 * width + 2}`],
]);

/** A shape as a drawing that fills its frame. A line can be pressed a little beside its stroke too. */
export class ShapeDrawing {
  readonly svg = svgElement('svg');
  private readonly path = svgElement('path');
  private readonly head = svgElement('path');
  private readonly reach = svgElement('path');

  constructor() {
    this.svg.classList.add('shape');
    this.reach.classList.add('shape-reach');
    this.svg.append(this.reach, this.path, this.head);
  }

  /**
   * Sets everything anew from the record and the frame's size, so it has to run after a change of
   * either.
   */
  draw(drawing: DrawingInfo, size: Size): void {
    const { color, background, fill, width, strokeStyle } = drawing;
    const d = outline(drawing, size);
    this.path.setAttribute('d', d);
    this.reach.setAttribute('d', d);
    this.head.setAttribute('d', head(drawing, size));
    Object.assign(this.head.style, { stroke: itemColor(color), strokeWidth: `${width}px`, fill: 'none' });
    Object.assign(this.path.style, {
      stroke: itemColor(color),
      strokeWidth: `${width}px`,
      strokeDasharray: DASHES.get(strokeStyle)?.(width) ?? '',
      fill: background !== null && fill !== 'none' ? itemGround(background) : 'none',
    });
  }
}

export type LineStyle = Pick<DrawingInfo, 'color' | 'background' | 'width' | 'fill' | 'strokeStyle'>;

export type TextStyle = Pick<TextInfo, 'font' | 'size' | 'bold' | 'color'>;
