import { TILE_GAP } from '../../shared/beside.ts';
import type { Frame, Point, Size } from '../../shared/workspace.ts';
import { containsPoint, GREATEST, inset, maxX, maxY, midX, midY, offset, sameFrame, unionAll } from './rects.ts';
import { MIN_SIZE } from './resize.ts';

// The magnet: beside every card, and beside every row or column of cards, there is a place for the dragged card, one gap
// away, as long as that neighbour and deep enough to reach the next one. Of these tiles the nearest is offered.
//
// Everything is worked out for a tile at the right of its neighbour: for the other three sides the frames are turned or
// mirrored first, and the tile is turned back.

export { TILE_GAP };

const SIDES = ['left', 'right', 'top', 'bottom'] as const;
type Side = (typeof SIDES)[number];

const close = (a: Frame, b: Frame) =>
  Math.abs(a.x - b.x) < 0.5 && Math.abs(a.y - b.y) < 0.5 && Math.abs(a.w - b.w) < 0.5 && Math.abs(a.h - b.h) < 0.5;

const alongOverlap = (a: Frame, b: Frame) => Math.min(maxY(a), maxY(b)) - Math.max(a.y, b.y);

function overlap(a: Frame, b: Frame): boolean {
  const real = a.w > 0 && a.h > 0 && b.w > 0 && b.h > 0;
  return real && a.x < maxX(b) && b.x < maxX(a) && a.y < maxY(b) && b.y < maxY(a);
}

/** A touch, or an overlap of half a unit, does not count. */
const blocks = (other: Frame, frame: Frame) => overlap(frame, inset(other, 0.5, 0.5));

export interface TileOptions {
  minSize?: Size;
  /** The tile may change the card's size. */
  resizable?: boolean;
  focus?: Point;
  /** The tile chosen before: it stays while it is nearly as good, so that the choice does not flicker. */
  current?: Frame | null;
}

/** The tile for a dragged frame among the cards that stay; `reach` is in canvas units. */
export function tileTarget(
  moving: Frame,
  others: readonly Frame[],
  reach: number,
  options: TileOptions = {},
): Frame | null {
  const { minSize = MIN_SIZE, resizable = true, current } = options;
  const focus = options.focus ?? { x: midX(moving), y: midY(moving) };
  const within = (distance: number) => tileCandidates(moving, others, distance, minSize, focus, resizable);
  const tiles = within(reach);
  const isCurrent = (tile: Frame) => current != null && close(tile, current);
  if (current && !tiles.some(isCurrent)) {
    const farther = within(1.5 * reach).find(isCurrent);
    if (farther) tiles.push(farther);
  }
  const score = (tile: Frame) => Math.hypot(midX(tile) - focus.x, midY(tile) - focus.y);
  let best: Frame | null = null;
  let least = GREATEST;
  for (const tile of tiles) {
    if (score(tile) >= least) continue;
    best = tile;
    least = score(tile);
  }
  const stays = tiles.find(isCurrent);
  return stays && score(stays) <= least + 0.5 * reach ? stays : best;
}

/** Every tile on offer, without near-duplicates. */
export function tileCandidates(
  moving: Frame,
  others: readonly Frame[],
  reach: number,
  minSize: Size,
  focus: Point,
  resizable = true,
): Frame[] {
  const tiles: Frame[] = [];
  for (const members of [...others.map((frame) => [frame]), ...tileRows(others)]) {
    const wall = unionAll(members)!;
    for (const side of SIDES) {
      for (const tile of dock(moving, wall, members, side, others, reach, minSize, focus, resizable)) {
        if (!tiles.some((other) => close(other, tile))) tiles.push(tile);
      }
    }
  }
  return tiles;
}

interface Pass {
  edge(frame: Frame): number;
  start(frame: Frame): number;
  end(frame: Frame): number;
}

const PASSES: readonly Pass[] = [
  { edge: maxY, start: (frame) => frame.x, end: maxX },
  { edge: (frame) => frame.y, start: (frame) => frame.x, end: maxX },
  { edge: maxX, start: (frame) => frame.y, end: maxY },
  { edge: (frame) => frame.x, start: (frame) => frame.y, end: maxY },
];

/** Frames that share an edge and follow each other closely along it: rows and columns of two or more. */
export function tileRows(frames: readonly Frame[]): Frame[][] {
  const rows: Frame[][] = [];
  const known = (row: Frame[]) =>
    rows.some(
      (other) => other.length === row.length && row.every((frame) => other.some((one) => sameFrame(one, frame))),
    );
  const keep = (row: Frame[]) => {
    if (row.length >= 2 && !known(row)) rows.push(row);
  };
  for (const { edge, start, end } of PASSES) {
    const lines: { at: number; frames: Frame[] }[] = [];
    for (const frame of frames) {
      const line = lines.find(({ at }) => Math.abs(at - edge(frame)) <= 1);
      if (line) line.frames.push(frame);
      else lines.push({ at: edge(frame), frames: [frame] });
    }
    for (const line of lines) {
      let chain: Frame[] = [];
      for (const frame of line.frames.toSorted((a, b) => start(a) - start(b))) {
        const last = chain.at(-1);
        if (last && start(frame) - end(last) > TILE_GAP * 1.5) {
          keep(chain);
          chain = [];
        }
        chain.push(frame);
      }
      keep(chain);
    }
  }
  return rows;
}

/** Turns a frame so that the side becomes the right one, and back. Along the side the order stays. */
const TURNS: Record<Side, [there: (frame: Frame) => Frame, back: (frame: Frame) => Frame]> = {
  right: [(frame) => frame, (frame) => frame],
  left: [mirrored, mirrored],
  bottom: [transposed, transposed],
  top: [(frame) => mirrored(transposed(frame)), (frame) => transposed(mirrored(frame))],
};

function mirrored({ x, y, w, h }: Frame): Frame {
  return { x: -x - w, y, w, h };
}

function transposed({ x, y, w, h }: Frame): Frame {
  return { x: y, y: x, w: h, h: w };
}

/** The tiles on one side of a wall, which is a card or a whole row of them. */
export function dock(
  moving: Frame,
  wall: Frame,
  members: readonly Frame[],
  side: Side,
  others: readonly Frame[],
  reach: number,
  minSize: Size,
  focus: Point,
  resizable: boolean,
): Frame[] {
  const [turn, back] = TURNS[side];
  const upright = side === 'left' || side === 'right';
  const rest = others.filter((frame) => !members.some((member) => sameFrame(member, frame))).map(turn);
  const min = upright ? minSize : { w: minSize.h, h: minSize.w };
  const docking = { moving: turn(moving), wall: turn(wall), others: others.map(turn), rest, reach, min, resizable };
  return dockRight(docking).flatMap(({ frame, near }) => {
    const tile = back(frame);
    return near || containsPoint(tile, focus) ? [tile] : [];
  });
}

interface Docking {
  moving: Frame;
  wall: Frame;
  others: readonly Frame[];
  /** The others without the wall's own members. */
  rest: readonly Frame[];
  reach: number;
  min: Size;
  resizable: boolean;
}

function dockRight({ moving, wall, others, rest, reach, min, resizable }: Docking): { frame: Frame; near: boolean }[] {
  if (alongOverlap(moving, wall) <= 0) return [];
  const x = maxX(wall) + TILE_GAP;
  const near = Math.abs(moving.x - x) <= reach;
  const valid = (frame: Frame) =>
    frame.w >= min.w - 0.5 && frame.h >= min.h - 0.5 && !others.some((other) => blocks(other, frame));
  if (!resizable) {
    const frame = { x, y: wall.y, w: moving.w, h: moving.h };
    return valid(frame) ? [{ frame, near }] : [];
  }
  const base = { x, y: wall.y, w: moving.w, h: wall.h };
  const fill = (frame: Frame) => filled(frame, moving.w, wall, rest, reach);
  const options = [fill(clipped(base, rest)), clipped(fill(base), rest)].filter(valid);
  const [first, second] = options;
  if (!first) return [];
  const frame = second && second.w * second.h > first.w * first.h ? second : first;
  const around = rest.filter((other) => overlap(frame, inset(other, -6 * reach, -6 * reach)));
  const edges = new Set(around.map(maxX).filter((edge) => Math.abs(edge - maxX(frame)) > 1 && edge - x >= min.w));
  const aligned = [...edges].map((edge) => ({ ...frame, w: edge - x })).filter(valid);
  return [frame, ...aligned].map((tile) => ({ frame: tile, near }));
}

/** As deep as the next card beyond lets it be, when that is near or not much more than the card itself. */
function filled(frame: Frame, depth: number, wall: Frame, rest: readonly Frame[], reach: number): Frame {
  const beyond = rest.filter((other) => other.x >= maxX(wall) && alongOverlap(other, frame) > 0);
  if (beyond.length === 0) return frame;
  const room = Math.min(...beyond.map((other) => other.x)) - TILE_GAP - frame.x;
  const fits = frame.w > room || room - frame.w <= reach || room <= 2 * depth;
  return fits ? { ...frame, w: room } : frame;
}

/** Ends one gap before the cards that it would cover, on the side where they stand. */
function clipped(frame: Frame, rest: readonly Frame[]): Frame {
  let { y, h } = frame;
  for (const other of rest) {
    const now = { ...frame, y, h };
    if (!blocks(other, now)) continue;
    if (midY(other) < midY(now)) {
      h = maxY(now) - (maxY(other) + TILE_GAP);
      y = maxY(other) + TILE_GAP;
    } else h = other.y - TILE_GAP - y;
  }
  return { ...frame, y, h };
}

/** Where dragged cards go on a tile: a lone one takes it, several keep their sizes and put their corner on its corner. */
export function tileLanding(frames: ReadonlyMap<string, Frame>, tile: Frame): Map<string, Frame> {
  const box = unionAll(frames.values());
  if (!box) return new Map();
  const shifted = (frame: Frame) => offset(frame, tile.x - box.x, tile.y - box.y);
  return new Map([...frames].map(([id, frame]) => [id, frames.size === 1 ? { ...tile } : shifted(frame)]));
}
