import type { Frame } from '../../shared/workspace.ts';
import { intersects, midX, midY } from './rects.ts';

/** Tops that differ by less than this stand in one line of reading. */
const LINE = 60;

export function readingOrder<T extends { frame: Frame }>(items: readonly T[]): T[] {
  return items.toSorted((a, b) => {
    const down = a.frame.y - b.frame.y;
    return Math.abs(down) > LINE ? down : a.frame.x - b.frame.x;
  });
}

/** The indexes of the rectangles in view, those nearest its centre first, at most `max`. */
export function nearestVisible(rects: readonly Frame[], view: Frame, max: number): number[] {
  const distance = (rect: Frame) => Math.hypot(midX(rect) - midX(view), midY(rect) - midY(view));
  return rects
    .map((rect, index) => ({ rect, index }))
    .filter(({ rect }) => intersects(rect, view))
    .toSorted((a, b) => distance(a.rect) - distance(b.rect))
    .slice(0, max)
    .map(({ index }) => index);
}
