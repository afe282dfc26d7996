/*
 * Computes the curve of a cable between two card rectangles, finds the cable under a point, and
 * keeps the SVG paths of a board up to date. Drawing and hit testing both go through the same
 * route, so a click meets the curve that is seen. Both approximate it by straight pieces, one for
 * its length and the other for its distance to the point. The layer remembers the state it last
 * drew for each id and skips the geometry when that is unchanged.
 */
import type { Frame, Point } from '../../shared/frame.ts';
import type { CableRect } from '../cards/card.ts';
import { svgElement } from '../cards/card-outline.ts';
import { maxX, maxY, midX, midY } from '../geometry/rects.ts';

// A cable is one curve from the face of a card's body to the facing side of the other's, with a row of round suckers.

type Side = 't' | 'b' | 'l' | 'r';
/**
 * A cubic Bézier curve: start, two control points, end.
 */
export type Curve = readonly [Point, Point, Point, Point];

export const ROUTE = { standMin: 60, standMax: 120, margin: 40, tabGap: 24 } as const;

/**
 * Directions pointing out of the card; y grows downwards, so the top's is negative.
 */
const NORMAL: Record<Side, Point> = { t: { x: 0, y: -1 }, b: { x: 0, y: 1 }, l: { x: -1, y: 0 }, r: { x: 1, y: 0 } };

const SUCKER_EVERY = 26;
const WIDTH = 5.5;
const SELECTED_WIDTH = 7;

/**
 * Picks the axis with the wider gap between the cards; a gap is negative where they overlap. Cards
 * of 300 by 200 at x 0 and 450 have 150 across and -200 down, so the cable runs from right to left
 * face. A tie goes to top and bottom.
 */
function faces(a: Frame, b: Frame): [Side, Side] {
  const across = Math.max(b.x - maxX(a), a.x - maxX(b));
  const down = Math.max(b.y - maxY(a), a.y - maxY(b));
  if (down >= across) return midY(b) > midY(a) ? ['b', 't'] : ['t', 'b'];
  return midX(b) > midX(a) ? ['r', 'l'] : ['l', 'r'];
}

/** Where a cable meets a face: its middle, but on top always clear of the card's tabs. */
export function anchor(rect: CableRect, side: Side): Point {
  switch (side) {
    case 't': {
      // With x 0, width 300 and tab 200 this gives 224, right of the middle at 150. A tab of 290
      // would give 314, so the margin holds it at 260.
      const clear = Math.min(rect.x + rect.tab + ROUTE.tabGap, maxX(rect) - ROUTE.margin);
      return { x: Math.max(midX(rect), clear), y: rect.y };
    }
    case 'b':
      return { x: midX(rect), y: maxY(rect) };
    case 'l':
      return { x: rect.x, y: midY(rect) };
    case 'r':
      return { x: maxX(rect), y: midY(rect) };
  }
}

export function route(a: CableRect, b: CableRect): Curve {
  const [sideA, sideB] = faces(a, b);
  const from = anchor(a, sideA);
  const to = anchor(b, sideB);
  const along = sideA === 't' || sideA === 'b' ? Math.abs(to.y - from.y) : Math.abs(to.x - from.x);
  // Half the way, kept between 60 and 120, but never more than the way itself, or the control
  // points would overshoot the facing card. A way of 150 gives 75, 400 gives 120, and 30 gives 30.
  const stand = Math.min(along, Math.max(ROUTE.standMin, Math.min(ROUTE.standMax, along / 2)));
  const out = (point: Point, side: Side) => ({
    x: point.x + stand * NORMAL[side].x,
    y: point.y + stand * NORMAL[side].y,
  });
  return [from, out(from, sideA), out(to, sideB), to];
}

function pointAt([p0, p1, p2, p3]: Curve, t: number): Point {
  const [a, b, c, d] = [(1 - t) ** 3, 3 * (1 - t) ** 2 * t, 3 * (1 - t) * t * t, t ** 3];
  return { x: a * p0.x + b * p1.x + c * p2.x + d * p3.x, y: a * p0.y + b * p1.y + c * p2.y + d * p3.y };
}

/**
 * Both ends are included, hence one point more than steps.
 */
function polyline(curve: Curve, steps: number): Point[] {
  return Array.from({ length: steps + 1 }, (_, i) => pointAt(curve, i / steps));
}

export function cablePaths(a: CableRect, b: CableRect, width: number): { body: string; suckers: string } {
  const curve = route(a, b);
  const points = polyline(curve, 40);
  const length = points.reduce(
    (sum, p, i) => (i === 0 ? 0 : sum + Math.hypot(p.x - points[i - 1]!.x, p.y - points[i - 1]!.y)),
    0,
  );
  // Suckers fill the middle 80% of the curve, leaving both ends bare. With a count of 0 the loop
  // is skipped, so nothing is divided by it.
  const count = Math.max(0, Math.round((length * 0.8) / SUCKER_EVERY));
  const r = width * 0.26;
  let suckers = '';
  for (let i = 0; i < count; i++) {
    // Each sits in the middle of its share: three get t of about 0.23, 0.5 and 0.77.
    const { x, y } = pointAt(curve, 0.1 + (0.8 * (i + 0.5)) / count);
    // A circle made of two half arcs, from its left edge to the right and back.
    suckers += `M${(x - r).toFixed(1)},${y.toFixed(1)}a${r},${r} 0 1,0 ${2 * r},0a${r},${r} 0 1,0 ${-2 * r},0`;
  }
  const [p0, p1, p2, p3] = curve.map(({ x, y }) => `${x},${y}`);
  return { body: `M${p0} C${p1} ${p2} ${p3}`, suckers };
}

function distanceToSegment(p: Point, a: Point, b: Point): number {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const square = dx * dx + dy * dy;
  // Clamped to the segment, so beyond an end the distance is to that end; a segment without length
  // counts as its first point.
  const t = square === 0 ? 0 : Math.max(0, Math.min(1, ((p.x - a.x) * dx + (p.y - a.y) * dy) / square));
  return Math.hypot(p.x - a.x - t * dx, p.y - a.y - t * dy);
}

export interface CableEnds {
  id: string;
  from: CableRect;
  to: CableRect;
}

/** The cable nearest to a canvas point within the tolerance; among equals the later one, which is drawn on top. */
export function hitCable(point: Point, cables: Iterable<CableEnds>, tolerance: number): string | null {
  // Starting at the tolerance lets a cable at exactly that distance still count.
  let best = tolerance;
  let hit: string | null = null;
  for (const { id, from, to } of cables) {
    const points = polyline(route(from, to), 32);
    // The slice shifts the index by one: points[i] is where the segment ending at end begins.
    const distance = Math.min(...points.slice(1).map((end, i) => distanceToSegment(point, points[i]!, end)));
    if (distance > best) continue;
    best = distance;
    hit = id;
  }
  return hit;
}

export interface CableSpec extends CableEnds {
  /** It belongs to a selected card, or is selected itself. */
  active: boolean;
  selected: boolean;
  /** It is still being pulled. */
  preview?: boolean;
}

interface Drawn {
  body: SVGPathElement;
  suckers: SVGPathElement;
  key: string;
}

/**
 * The tab belongs in the key because it can move the anchor on the top face.
 */
const rectKey = ({ x, y, w, h, tab }: CableRect) => `${x} ${y} ${w} ${h} ${tab}`;

/** Draws the cables of a board; one whose ends and state did not change is not touched. */
export class CableLayer {
  readonly svg = svgElement('svg', 'cables');
  private readonly drawn = new Map<string, Drawn>();

  constructor() {
    this.svg.ariaHidden = 'true';
  }

  get count(): number {
    return this.drawn.size;
  }

  show(specs: readonly CableSpec[]): void {
    const wanted = new Set<string>();
    for (const spec of specs) {
      wanted.add(spec.id);
      // Paths are reused by id, so a cable keeps its elements while its ends move.
      this.draw(this.drawn.get(spec.id) ?? this.add(spec.id), spec);
    }
    for (const [id, { body, suckers }] of this.drawn) {
      if (wanted.has(id)) continue;
      body.remove();
      suckers.remove();
      this.drawn.delete(id);
    }
  }

  private add(id: string): Drawn {
    const drawn = { body: svgElement('path'), suckers: svgElement('path', 'suckers'), key: '' };
    drawn.body.dataset.id = id;
    this.svg.append(drawn.body, drawn.suckers);
    this.drawn.set(id, drawn);
    return drawn;
  }

  private draw(drawn: Drawn, { from, to, active, selected, preview }: CableSpec): void {
    const key = `${rectKey(from)} ${rectKey(to)} ${active} ${selected}`;
    if (key === drawn.key) return;
    drawn.key = key;
    const { body, suckers } = drawn;
    const width = selected ? SELECTED_WIDTH : WIDTH;
    const paths = cablePaths(from, to, width);
    const lit = active || selected;
    body.setAttribute('d', paths.body);
    suckers.setAttribute('d', paths.suckers);
    body.setAttribute('class', `body${lit ? ' active' : ''}${preview ? ' preview' : ''}`);
    suckers.setAttribute('class', `suckers${lit ? ' active' : ''}`);
    // The floor is a CSS variable, so the least width can change without drawing the cable again.
    body.style.strokeWidth = `max(${width}px, var(--cable-floor, 0px))`;
    // Appending elements already in the page moves them to the end, body first so that its suckers
    // stay above it.
    if (lit) this.svg.append(body, suckers); // over the others
  }
}
