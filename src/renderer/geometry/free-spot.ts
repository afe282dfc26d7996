import { cheapestSpot, freeOf } from '../../shared/free-fit.ts';
import type { Camera, Frame, Point } from '../../shared/workspace.ts';
import { toWorld, type ViewArea } from './camera.ts';
import { inset, intersects, maxX, maxY, midX, midY, type Size } from './rects.ts';

export { place } from '../../shared/free-fit.ts';

const GRID = 20;
const RINGS = 6;
/** In cards of the new one's size. */
const NEAR = 3;

function inTheMiddle(cam: Camera, area: ViewArea, { w, h }: Size): Frame {
  const centre = toWorld(cam, area.left + area.w / 2, area.top + area.h / 2);
  const onGrid = (value: number) => Math.round(value / GRID) * GRID + 0;
  return { x: onGrid(centre.x - w / 2), y: onGrid(centre.y - h / 2), w, h };
}

/** A frame for a new card in the middle of the view, or in a ring of places around it when cards stand there. */
export function freeSpot(cam: Camera, area: ViewArea, size: Size, taken: readonly Frame[], gap = 40): Frame {
  const base = inTheMiddle(cam, area, size);
  const free = (rect: Frame) => freeOf(taken)(inset(rect, -gap / 2, -gap / 2));
  if (free(base)) return base;
  for (let ring = 1; ring <= RINGS; ring++) {
    for (let down = -ring; down <= ring; down++) {
      for (let across = -ring; across <= ring; across++) {
        if (Math.max(Math.abs(across), Math.abs(down)) !== ring) continue;
        const cell = { ...base, x: base.x + across * (size.w + gap), y: base.y + down * (size.h + gap) };
        if (free(cell)) return cell;
      }
    }
  }
  return base;
}

/**
 * A frame for one more of many cards: in the middle of the view, or else beside the cards that stand there, in line with
 * them. The view follows each new card, so the place is also near to those before it: they become a block and no trail.
 */
export function nextSpot(cam: Camera, area: ViewArea, size: Size, taken: readonly Frame[], gap = 40): Frame {
  const base = inTheMiddle(cam, area, size);
  const step = { w: size.w + gap, h: size.h + gap };
  const near = taken.filter((card) => intersects(card, inset(base, -NEAR * step.w, -NEAR * step.h)));
  const free = (rect: Frame) => freeOf(near)(inset(rect, -gap / 2, -gap / 2));
  if (free(base)) return base;
  const away = (one: Point, other: Point) => Math.hypot((one.x - other.x) / step.w, (one.y - other.y) / step.h);
  const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
  const block = { x: mean(near.map(midX)) - size.w / 2, y: mean(near.map(midY)) - size.h / 2 };
  const xs = near.flatMap((card) => [maxX(card) + gap, card.x, card.x - step.w]);
  const ys = near.flatMap((card) => [card.y, maxY(card) + gap, card.y - step.h]);
  const spot = cheapestSpot(xs, ys, size, free, (rect) => away(rect, base) + away(rect, block));
  return spot ?? freeSpot(cam, area, size, taken, gap);
}
