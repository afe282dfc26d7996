import type { Point } from '../../../shared/frame.ts';
import type { Place } from './particles.ts';

/** A cubic curve by its four points. */
export type Curve = readonly [from: Point, out: Point, into: Point, to: Point];

/** The way of the arm that carries a phrase: it leaves the body downwards and comes down onto its landing point. */
export function sendCurve({ x, y, s }: Place, land: Point): Curve {
  const from = { x, y: y + 48 * s };
  const distance = Math.hypot(land.x - from.x, land.y - from.y);
  return [
    from,
    { x: from.x, y: from.y + 0.45 * distance },
    { x: land.x + 0.2 * (from.x - land.x), y: land.y - 0.35 * distance },
    land,
  ];
}

export function bezier([p0, p1, p2, p3]: Curve, u: number): Point {
  const v = 1 - u;
  const at = (a: number, b: number, c: number, d: number) =>
    v ** 3 * a + 3 * v * v * u * b + 3 * v * u * u * c + u ** 3 * d;
  return { x: at(p0.x, p1.x, p2.x, p3.x), y: at(p0.y, p1.y, p2.y, p3.y) };
}

/** The direction of the curve there, in radians. */
export function heading([p0, p1, p2, p3]: Curve, u: number): number {
  const v = 1 - u;
  const at = (a: number, b: number, c: number, d: number) => v * v * (b - a) + 2 * v * u * (c - b) + u * u * (d - c);
  return Math.atan2(at(p0.y, p1.y, p2.y, p3.y), at(p0.x, p1.x, p2.x, p3.x));
}

export const easeInOut = (u: number): number => (u < 0.5 ? 4 * u ** 3 : 1 - (2 - 2 * u) ** 3 / 2);

/** A point of a limb's middle line, with the direction and half the width of the limb there. */
export interface Joint extends Point {
  readonly angle: number;
  readonly half: number;
}

/** The point that lies so far beside the limb. */
export const beside = ({ x, y, angle }: Joint, distance: number): Point => ({
  x: x - Math.sin(angle) * distance,
  y: y + Math.cos(angle) * distance,
});

/** Begins the outline of a limb: along one side and back along the other. */
export function limbPath(context: CanvasRenderingContext2D, joints: readonly Joint[]): void {
  context.beginPath();
  for (const joint of joints) line(context, beside(joint, joint.half));
  for (const joint of joints.toReversed()) line(context, beside(joint, -joint.half));
  context.closePath();
}

/** Begins a path through these points. */
export function polyline(context: CanvasRenderingContext2D, points: readonly Point[]): void {
  context.beginPath();
  for (const point of points) line(context, point);
}

export function dot(context: CanvasRenderingContext2D, { x, y }: Point, radius: number): void {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fill();
}

const line = (context: CanvasRenderingContext2D, { x, y }: Point): void => context.lineTo(x, y);
