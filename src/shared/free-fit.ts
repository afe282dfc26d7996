import type { Frame, Size } from './frame.ts';
import {
  containsPoint,
  distance,
  GREATEST,
  inset,
  intersects,
  maxX,
  maxY,
  midX,
  midY,
  rounded,
  unique,
} from './rects.ts';

export const freeOf = (walls: readonly Frame[]) => (rect: Frame) => !walls.some((wall) => intersects(rect, wall));

/** Of the rectangles of this size at one of the x and one of the y values: the first of the cheapest that pass. */
export function cheapestSpot(
  xs: readonly number[],
  ys: readonly number[],
  { w, h }: Size,
  passes: (rect: Frame) => boolean,
  cost: (rect: Frame) => number,
): Frame | null {
  let best: Frame | null = null;
  let least = GREATEST;
  const rows = unique(ys);
  for (const x of unique(xs)) {
    for (const y of rows) {
      const rect = { x, y, w, h };
      const price = cost(rect);
      if (price >= least || !passes(rect)) continue; // the cost is the cheaper test
      best = rect;
      least = price;
    }
  }
  return best;
}

/** Room for a block near its home among the obstacles; the block may shrink down to `floor` to stay there. */
export function place(size: Size, floor: Size, home: Frame, obstacles: readonly Frame[], gap = 20): Frame {
  const walls = obstacles.map((rect) => inset(rect, -gap, -gap));
  const free = freeOf(walls);
  const anchor = { x: midX(home), y: midY(home) };
  const near = walls.filter((wall) => intersects(wall, inset(home, -size.w, -size.h)));
  const least = Math.max(floor.w / Math.max(1, size.w), floor.h / Math.max(1, size.h));
  for (let scale = 1; ; scale = Math.max(least, scale - 0.05)) {
    const w = Math.max(floor.w, rounded(size.w * scale));
    const h = Math.max(floor.h, rounded(size.h * scale));
    const best = cheapestSpot(
      [home.x, maxX(home) - w, ...near.flatMap((wall) => [maxX(wall), wall.x - w])],
      [home.y, maxY(home) - h, ...near.flatMap((wall) => [maxY(wall), wall.y - h])],
      { w, h },
      (rect) => containsPoint(rect, anchor) && free(rect),
      (rect) => distance(rect, home),
    );
    if (best) return best;
    if (scale <= least) break;
  }
  const elsewhere = cheapestSpot(
    [home.x, ...walls.flatMap((wall) => [maxX(wall), wall.x - size.w])],
    [home.y, ...walls.flatMap((wall) => [maxY(wall), wall.y - size.h])],
    size,
    free,
    (rect) => distance({ x: midX(rect), y: midY(rect) }, anchor),
  );
  return (
    elsewhere ?? { x: Math.max(...(walls.length > 0 ? walls : [home]).map(maxX)), y: home.y, w: size.w, h: size.h }
  );
}
