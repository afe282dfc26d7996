import type { Frame } from '../../shared/workspace.ts';

// The canvas draws every card line itself, as vector paths under the content, so that lines follow the zoom but never
// get thinner than whole device pixels, and card edges fall on device pixels once the view rests.
//
// Rounding here is to the nearest whole number, halves upward, also below zero.

/** The view at rest: the world's translation in window pixels (on whole device pixels), its zoom, the pixel ratio. */
export interface PixelGrid {
  x: number;
  y: number;
  zoom: number;
  dpr: number;
}

/** In canvas units; each is a whole number of device pixels. */
export interface LineWidths {
  line: number;
  ring: number;
  /** From the outline to the middle of the ring, which leaves a gap. */
  ringOutset: number;
  edge: number;
  edgeOutset: number;
  island: number;
  islandSelected: number;
  cableFloor: number;
  band: number;
}

export const BODY_RADIUS = 12;
export const TAB_RADIUS = 10;

export const identityGrid: PixelGrid = { x: 0, y: 0, zoom: 1, dpr: 1 };

/** Moves each of the four edges to the nearest device pixel, so the size may change by one. */
export function snapRect(frame: Frame, grid: PixelGrid): Frame {
  const k = grid.zoom * grid.dpr;
  if (!(k > 0)) return frame;
  const left = (grid.x + frame.x * grid.zoom) * grid.dpr;
  const top = (grid.y + frame.y * grid.zoom) * grid.dpr;
  const right = left + frame.w * k;
  const bottom = top + frame.h * k;
  return {
    x: frame.x + (Math.round(left) - left) / k,
    y: frame.y + (Math.round(top) - top) / k,
    w: Math.max(0, (Math.round(right) - Math.round(left)) / k),
    h: Math.max(0, (Math.round(bottom) - Math.round(top)) / k),
  };
}

export function lineWidths(zoom: number, dpr: number): LineWidths {
  const k = Math.max(0.000001, zoom * dpr);
  const pixels = (size: number, least: number) => Math.max(least, Math.round(size * k));
  const ring = pixels(2, 2);
  const ringGap = pixels(3, 2);
  const edge = pixels(2, 2);
  const edgeInside = pixels(0.5, 1);
  const island = pixels(1.5, 2);
  return {
    line: pixels(1, 1) / k,
    ring: ring / k,
    ringOutset: (ringGap + ring / 2) / k,
    edge: edge / k,
    edgeOutset: (edge / 2 - edgeInside) / k,
    island: island / k,
    islandSelected: Math.max(island, pixels(2, 2)) / k,
    cableFloor: 2 / k,
    band: pixels(3, 2) / k,
  };
}

const number = (value: number): string => String(Math.round(value * 1000) / 1000 + 0);

/** Numbers joined for path text, at most three decimals each. */
export const numbers = (...values: number[]): string => values.map(number).join(' ');

const arc = (r: number, clockwise: boolean, x: number, y: number) =>
  `A${numbers(r, r)} 0 0 ${clockwise ? 1 : 0} ${numbers(x, y)}`;

export type Corner = readonly [x: number, y: number, radius: number];

/** Corners in clockwise order; a radius of 0 makes a sharp corner, also a concave one. */
export function roundedPolygon(corners: readonly Corner[]): string {
  let path = '';
  corners.forEach(([x, y, radius], index) => {
    const [px, py] = corners.at(index - 1)!;
    const [nx, ny] = corners[(index + 1) % corners.length]!;
    const before = Math.hypot(px - x, py - y);
    const after = Math.hypot(nx - x, ny - y);
    const r = Math.max(0, Math.min(radius, before / 2, after / 2));
    const towards = (tx: number, ty: number, length: number): [number, number] => [
      x + ((tx - x) / (length || 1)) * r,
      y + ((ty - y) / (length || 1)) * r,
    ];
    path += `${index === 0 ? 'M' : 'L'}${numbers(...towards(px, py, before))}`;
    if (r > 0) path += arc(r, true, ...towards(nx, ny, after));
  });
  return `${path}Z`;
}

/** The silhouette of a card with its tab, grown by `outset` on every side. */
export function outlinePath(
  w: number,
  h: number,
  tabW: number,
  header: number,
  fullTab: boolean,
  outset: number,
  radius = BODY_RADIUS,
  tabRadius = TAB_RADIUS,
  tabX = 0,
): string {
  const left = -outset;
  const right = w + outset;
  const top = -outset;
  const bottom = h + outset;
  const r = Math.max(0, Math.min(radius + outset, (h - header) / 2 + outset));
  const tr = Math.max(0, Math.min(tabRadius + outset, header / 2));
  const tabRight = Math.min(w, tabX + tabW) + outset;
  const bodyTop = header - outset;
  const beside = tabX > 0.5; // closed tabs of a folder stand left of the open one
  const start: Corner[] = beside
    ? [
        [left, bodyTop, 0],
        [tabX - outset, bodyTop, 0],
        [tabX - outset, top, tr],
      ]
    : [[left, top, tr]];
  const toTheEdge = tabRight >= right - 0.5 || (!beside && fullTab);
  const end: Corner[] = toTheEdge
    ? [[right, top, tr]]
    : [
        [tabRight, top, tr],
        [tabRight, bodyTop, 0],
        [right, bodyTop, r],
      ];
  return roundedPolygon([...start, ...end, [right, bottom, r], [left, bottom, r]]);
}

/** The status band along the top of a tab, `width` thick, down both sides a little below the rounded corners. */
export function bandPath(tabW: number, header: number, width: number, tabRadius = TAB_RADIUS): string {
  const r = Math.max(0, Math.min(tabRadius, tabW / 2, header / 2));
  const down = r + 3;
  const inner = Math.max(0, r - width);
  const shoulder = Math.max(width, r);
  const turn = (x: number, y: number) => (inner > 0 ? arc(inner, false, x, y) : '');
  const outside = `M${numbers(0, down)}L${numbers(0, r)}${arc(r, true, r, 0)}L${numbers(tabW - r, 0)}${arc(r, true, tabW, r)}`;
  const rightSide = `L${numbers(tabW, down)}L${numbers(tabW - width, down)}L${numbers(tabW - width, shoulder)}`;
  const across =
    inner > 0
      ? `${turn(tabW - r, width)}L${numbers(r, width)}${turn(width, shoulder)}`
      : `L${numbers(tabW - width, width)}L${numbers(r, width)}L${numbers(width, width)}`;
  return `${outside}${rightSide}${across}L${numbers(width, down)}Z`;
}

export function tabFillPath(tabW: number, header: number, tabRadius = TAB_RADIUS): string {
  return roundedPolygon([
    [0, 0, tabRadius],
    [tabW, 0, tabRadius],
    [tabW, header, 0],
    [0, header, 0],
  ]);
}
