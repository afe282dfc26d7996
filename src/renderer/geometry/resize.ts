import type { Frame } from '../../shared/workspace.ts';
import { inset, intersects, maxX, maxY, type Size } from './rects.ts';

/** The smallest frame that a card gets by hand. */
export const MIN_SIZE: Size = { w: 180, h: 120 };

/** The letters name the edges that move. */
export const DIRECTIONS = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'] as const;
export type Direction = (typeof DIRECTIONS)[number];
export type Side = 'left' | 'top' | 'right' | 'bottom';

const SIDE_OF: Record<string, Side> = { w: 'left', n: 'top', e: 'right', s: 'bottom' };

export const sidesOf = (dir: Direction): Side[] => [...dir].flatMap((letter) => SIDE_OF[letter] ?? []);

/** The frame during a resize: the pointer travelled dx, dy in canvas units since the frame was `start`. */
export function resizeFrame(start: Frame, dir: Direction, dx: number, dy: number, min: Size): Frame {
  const frame = { ...start };
  if (dir.includes('e')) frame.w = Math.max(min.w, start.w + dx);
  if (dir.includes('s')) frame.h = Math.max(min.h, start.h + dy);
  if (dir.includes('w')) {
    frame.w = Math.max(min.w, start.w - dx);
    frame.x = start.x + start.w - frame.w;
  }
  if (dir.includes('n')) {
    frame.h = Math.max(min.h, start.h - dy);
    frame.y = start.y + start.h - frame.h;
  }
  return frame;
}

/** The end of a resize: the moved sides to the step, the opposite edges stay. */
export function snapResized(frame: Frame, dir: Direction, step = 10): Frame {
  const snap = (value: number) => Math.round(value / step) * step;
  const w = /[ew]/.test(dir) ? snap(frame.w) : frame.w;
  const h = /[ns]/.test(dir) ? snap(frame.h) : frame.h;
  const x = dir.includes('w') ? frame.x + frame.w - w : frame.x;
  const y = dir.includes('n') ? frame.y + frame.h - h : frame.y;
  return { x, y, w, h };
}

function nearest(edge: number, candidates: number[], reach: number): number {
  let best = edge;
  let least = Infinity;
  for (const candidate of candidates) {
    const distance = Math.abs(candidate - edge);
    if (distance <= reach && distance < least) {
      best = candidate;
      least = distance;
    }
  }
  return best;
}

/** Pulls the named edges to neighbours: in line with one of theirs, or one gap away from them. */
export function snapEdges(
  rect: Frame,
  others: readonly Frame[],
  reach: number,
  sides: readonly Side[],
  gap = 20,
): Frame {
  const near = others.filter((other) => intersects(other, inset(rect, -4 * reach, -4 * reach)));
  const pulled = (side: Side, edge: number, candidates: (other: Frame) => [inLine: number, beside: number]) =>
    sides.includes(side) ? nearest(edge, near.flatMap(candidates), reach) : edge;
  const left = pulled('left', rect.x, (other) => [other.x, maxX(other) + gap]);
  const top = pulled('top', rect.y, (other) => [other.y, maxY(other) + gap]);
  const right = pulled('right', maxX(rect), (other) => [maxX(other), other.x - gap]);
  const bottom = pulled('bottom', maxY(rect), (other) => [maxY(other), other.y - gap]);
  return { x: left, y: top, w: right - left, h: bottom - top };
}

/** Whole units, halves upward; adding 0 turns a negative zero into 0. */
export function roundFrame({ x, y, w, h }: Frame): Frame {
  return { x: Math.round(x) + 0, y: Math.round(y) + 0, w: Math.round(w) + 0, h: Math.round(h) + 0 };
}
