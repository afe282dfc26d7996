// Where a card stands that keeps another one company: beside it, and outside of the groups that it does not belong to.
import { cheapestSpot, freeOf } from './free-fit.ts';
import { encloses, inset, maxX, maxY, unionAll } from './rects.ts';
import type { Frame, Size, Workspace } from './workspace.ts';

/** The space that every layout leaves between two cards. */
export const TILE_GAP = 20;

/** A quarter of the view: the size of a card that keeps another one company. */
export function companionSize(area: Size): Size {
  const half = (length: number): number => Math.floor((length - TILE_GAP) / 2 / 10) * 10;
  return { w: Math.max(640, half(area.w)), h: Math.max(400, half(area.h)) };
}

/** Every group's nodes, closed tabs and board items too. Groups come in the order of their first node. */
export function groupMembers({ nodes }: Pick<Workspace, 'nodes'>): Map<string, string[]> {
  const members = new Map<string, string[]>();
  for (const { id, group } of nodes) {
    if (!group) continue;
    const ids = members.get(group);
    if (ids) ids.push(id);
    else members.set(group, [id]);
  }
  return members;
}

/** The box around a group's cards, with room for the group's name above them. */
export function islandRect(frames: Iterable<Frame>): Frame | null {
  const box = unionAll(frames);
  return box && { x: box.x - 16, y: box.y - 52, w: box.w + 32, h: box.h + 68 };
}

/** The smallest rectangle of whole units that holds this one. */
function integral(rect: Frame): Frame {
  const x = Math.floor(rect.x);
  const y = Math.floor(rect.y);
  return { x, y, w: Math.ceil(maxX(rect)) - x, h: Math.ceil(maxY(rect)) - y };
}

/**
 * A free frame for a companion: right of the card when there is room, else as near to that place as can be, if possible in
 * `seen`.
 */
export function spotBeside(
  card: Frame,
  size: Size,
  obstacles: readonly Frame[],
  zones: readonly Frame[] = [],
  gap = 40,
  seen: Frame | null = null,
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
  const nearest = (passes: (rect: Frame) => boolean) => cheapestSpot(xs, ys, size, passes, away);
  return integral((seen && nearest((rect) => encloses(seen, rect) && free(rect))) ?? nearest(free) ?? ideal);
}
