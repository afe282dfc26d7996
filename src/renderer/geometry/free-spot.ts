import type { Camera, Frame } from '../../shared/workspace.ts';
import { toWorld } from '../canvas/camera.ts';
import type { ViewArea } from '../canvas/camera.ts';
import { cheapestSpot } from '../../shared/free-fit.ts';
import { inset, intersects, maxX, maxY } from './rects.ts';
import type { Size } from './rects.ts';

export { place } from '../../shared/free-fit.ts';

const GRID = 20;
const RINGS = 6;

const freeOf = (walls: readonly Frame[]) => (rect: Frame) => !walls.some((wall) => intersects(rect, wall));

/** A frame for a new card in the middle of the view, or in a ring of places around it when cards stand there. */
export function freeSpot(cam: Camera, area: ViewArea, size: Size, taken: readonly Frame[], gap = 40): Frame {
  const centre = toWorld(cam, area.left + area.w / 2, area.top + area.h / 2);
  const onGrid = (value: number) => Math.round(value / GRID) * GRID + 0;
  const base = { x: onGrid(centre.x - size.w / 2), y: onGrid(centre.y - size.h / 2), w: size.w, h: size.h };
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

/** The smallest rectangle of whole units that holds this one. */
export function integral(rect: Frame): Frame {
  const x = Math.floor(rect.x);
  const y = Math.floor(rect.y);
  return { x, y, w: Math.ceil(maxX(rect)) - x, h: Math.ceil(maxY(rect)) - y };
}

/** A free frame for a companion: right of the card when there is room, else as near to that place as can be. */
export function spotBeside(
  card: Frame,
  size: Size,
  obstacles: readonly Frame[],
  zones: readonly Frame[] = [],
  gap = 40,
): Frame {
  const half = gap / 2;
  const walls = [...[...obstacles, card].map((rect) => inset(rect, -half, -half)), ...zones];
  const free = freeOf(walls);
  const ideal = { x: maxX(card) + gap, y: card.y, w: size.w, h: size.h };
  if (free(ideal)) return integral(ideal);
  const xs = [ideal.x, card.x, maxX(card) - size.w, card.x - gap - size.w];
  const ys = [ideal.y, maxY(card) + gap, maxY(card) - size.h, card.y - gap - size.h];
  for (const wall of walls) {
    xs.push(maxX(wall) + half, wall.x - half - size.w);
    ys.push(maxY(wall) + half, wall.y - half - size.h);
  }
  const away = (rect: Frame) => Math.hypot(rect.x - ideal.x, rect.y - ideal.y);
  return integral(cheapestSpot(xs, ys, size, free, away) ?? ideal);
}
