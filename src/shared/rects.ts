import type { Frame, Point } from './frame.ts';

// Rectangles of the canvas. Two rules hold everywhere: rectangles that only touch do not overlap, and a rectangle
// holds the points on its left and top edge but not those on its right and bottom edge.

/** The start value of a search for a least value. */
export const GREATEST = Number.MAX_VALUE;

/** To the nearest whole number, halves away from zero. Adding 0 turns a negative zero into 0. */
export const rounded = (value: number): number => Math.sign(value) * Math.round(Math.abs(value)) + 0;

/** To the nearest multiple of 10, halves away from zero. */
export const snap = (value: number): number => rounded(value / 10) * 10 + 0;

export const maxX = (rect: Frame): number => rect.x + rect.w;
export const maxY = (rect: Frame): number => rect.y + rect.h;
export const midX = (rect: Frame): number => rect.x + rect.w / 2;
export const midY = (rect: Frame): number => rect.y + rect.h / 2;

export const distance = (one: Point, other: Point): number => Math.hypot(one.x - other.x, one.y - other.y);

/** From the nearest point of the rectangle; 0 inside it. */
export function distanceTo(rect: Frame, { x, y }: Point): number {
  return Math.hypot(Math.max(rect.x - x, 0, x - maxX(rect)), Math.max(rect.y - y, 0, y - maxY(rect)));
}

export function union(a: Frame | null | undefined, b: Frame): Frame {
  if (!a) return { ...b };
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return { x, y, w: Math.max(maxX(a), maxX(b)) - x, h: Math.max(maxY(a), maxY(b)) - y };
}

export function unionAll(rects: Iterable<Frame>): Frame | null {
  let all: Frame | null = null;
  for (const rect of rects) all = union(all, rect);
  return all;
}

export function intersects(a: Frame, b: Frame): boolean {
  return a.x < maxX(b) && b.x < maxX(a) && a.y < maxY(b) && b.y < maxY(a);
}

export function containsPoint(rect: Frame, point: Point): boolean {
  return rect.x <= point.x && point.x < maxX(rect) && rect.y <= point.y && point.y < maxY(rect);
}

export function encloses(outer: Frame, inner: Frame): boolean {
  return outer.x <= inner.x && outer.y <= inner.y && maxX(outer) >= maxX(inner) && maxY(outer) >= maxY(inner);
}

export function sameFrame(a: Frame, b: Frame): boolean {
  return a.x === b.x && a.y === b.y && a.w === b.w && a.h === b.h;
}

/** Negative amounts grow the rectangle. */
export function inset(rect: Frame, dx: number, dy: number): Frame {
  return { x: rect.x + dx, y: rect.y + dy, w: rect.w - 2 * dx, h: rect.h - 2 * dy };
}

export function offset(rect: Frame, dx: number, dy: number): Frame {
  return { x: rect.x + dx, y: rect.y + dy, w: rect.w, h: rect.h };
}

/** Rounds the edges, not the sizes, so that neighbours stay neighbours. */
export function roundedToPoints(rect: Frame): Frame {
  const x = rounded(rect.x);
  const y = rounded(rect.y);
  return { x, y, w: rounded(maxX(rect)) - x, h: rounded(maxY(rect)) - y };
}

export function unique<T>(values: Iterable<T>): T[] {
  return [...new Set(values)];
}

/** On whole numbers by its edges, so that neighbours keep their distance. */
export function roundEdges(rect: Frame): Frame {
  const x = Math.round(rect.x);
  const y = Math.round(rect.y);
  return { x, y, w: Math.round(maxX(rect)) - x, h: Math.round(maxY(rect)) - y };
}
