// How up to sixteen cards share one screen: how many columns, which card goes where, and at which zoom the whole block
// shows, so that every card stays usable while the block fills the area. Places nothing on the canvas.
import type { Frame, Size } from '../../shared/workspace.ts';
import { GREATEST, rounded } from './rects.ts';
import { TileArrange } from './tile-arrange.ts';
import { TILE_GAP } from './tile-snap.ts';

export type ScreenKind = 'chat' | 'terminal' | 'wide' | 'document' | 'panel' | 'phone' | 'picture' | 'fixed';

export interface TileLimits {
  minWidth: number;
  maxWidth: number;
  minHeight: number;
  comfortable: number;
}

export interface ScreenItem {
  id: string;
  kind: ScreenKind;
  frame: Frame;
}

export interface ScreenPlan {
  /** Relative to the block's top-left corner, in world units. */
  frames: Map<string, Frame>;
  size: Size;
  /** The camera zoom at which the block fills the area. */
  zoom: number;
  /** How many cards each column holds, left to right. */
  columns: number[];
}

interface Candidate extends ScreenPlan {
  score: number;
  coverage: number;
  fits: boolean;
}

const minZoom = 0.75;
/** A lone card that shows smaller than this is not made higher for it: it would be a strip. */
const stripZoom = 0.5;
/** A block that needs nearly its full size is shown at exactly 100 %: text is sharpest there. */
const fullZoomFrom = 0.9;
export const maxCards = 16;
/** Width to height within which chats, terminals and documents read well. */
const aspectRange = { lower: 0.45, upper: 2.2 };

const table: Record<ScreenKind, [minWidth: number, maxWidth: number, minHeight: number, comfortable: number]> = {
  chat: [860, 1400, 360, 960],
  terminal: [700, 1400, 360, 1000],
  wide: [1100, 1800, 360, 1800],
  document: [560, 900, 360, 760],
  panel: [TileArrange.panelWidth, 560, 360, 380],
  phone: [TileArrange.phoneWidth, 520, 480, 440],
  picture: [240, GREATEST, 200, 960],
  fixed: [120, GREATEST, 80, 0],
};

export function limits(kind: ScreenKind): TileLimits {
  const [minWidth, maxWidth, minHeight, comfortable] = table[kind];
  return { minWidth, maxWidth, minHeight, comfortable };
}

const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);

/** Cards for each column; the extra ones go to the rightmost columns. */
export function shape(total: number, columnCount: number): number[] {
  const base = Math.floor(total / columnCount);
  const extra = total % columnCount;
  return Array.from({ length: columnCount }, (_, index) => (index >= columnCount - extra ? base + 1 : base));
}

export function fit(size: Size, room: Size): Size {
  const w = Math.max(size.w, 1);
  const h = Math.max(size.h, 1);
  const scale = Math.min(room.w / w, room.h / h);
  return { w: w * scale, h: h * scale };
}

function sizeInTile({ kind, frame }: ScreenItem, place: Frame): Size {
  if (kind === 'picture') return fit(frame, place);
  if (kind === 'fixed') return { w: Math.min(place.w, frame.w), h: Math.min(place.h, frame.h) };
  return { w: Math.min(place.w, limits(kind).maxWidth), h: place.h };
}

export function fitted(item: ScreenItem, place: Frame): Frame {
  const { w, h } = sizeInTile(item, place);
  return {
    x: rounded(place.x + (place.w - w) / 2),
    y: rounded(place.y + (place.h - h) / 2),
    w: rounded(w),
    h: rounded(h),
  };
}

function aloneFit({ kind, frame }: ScreenItem, area: Size, whole: boolean): { size: Size; zoom: number } {
  if (kind === 'picture') return { size: fit(frame, area), zoom: 1 };
  if (kind === 'fixed') {
    return { size: frame, zoom: Math.min(1, area.w / Math.max(1, frame.w), area.h / Math.max(1, frame.h)) };
  }
  const { minWidth, minHeight } = limits(kind);
  const { comfortable, maxWidth } = limits(whole && (kind === 'chat' || kind === 'terminal') ? 'wide' : kind);
  let w = Math.min(Math.max(area.w / 2, comfortable), maxWidth);
  if (w > area.w) w = Math.max(minWidth, area.w);
  let zoom = Math.min(1, area.w / w, area.h / minHeight);
  if (zoom >= fullZoomFrom) {
    zoom = 1;
    w = Math.min(w, area.w);
  }
  return { size: { w, h: area.h / Math.max(zoom, stripZoom) }, zoom };
}

export function alone(item: ScreenItem, area: Size, whole = false): ScreenPlan {
  const { size, zoom } = aloneFit(item, area, whole);
  const w = rounded(size.w);
  const h = rounded(size.h);
  return { frames: new Map([[item.id, { x: 0, y: 0, w, h }]]), size: { w, h }, zoom, columns: [1] };
}

export function aloneSize(kind: ScreenKind, area: Size): Size {
  return alone({ id: '', kind, frame: { x: 0, y: 0, w: 640, h: 420 } }, area).size;
}

type Two = [number, number];

/** Two columns share the width equally, as far as their floors and ceilings let them; the rest goes to the other. */
export function pair(width: number, floors: Two, ceilings: Two): Two {
  const half = width / 2;
  const kept = (index: 0 | 1) => Math.min(Math.max(half, floors[index]), ceilings[index]);
  const [left, right] = [kept(0), kept(1)];
  if (left !== half) return [left, Math.min(Math.max(width - left, floors[1]), ceilings[1])];
  if (right !== half) return [Math.min(Math.max(width - right, floors[0]), ceilings[0]), right];
  return [left, right];
}

/** Shares the width evenly; a column below its share keeps its ceiling and leaves the rest to the others. */
function shareOut(width: number, ceilings: readonly number[]): number[] {
  const widths = ceilings.map(() => 0);
  let open = ceilings.map((_, index) => index);
  let left = width;
  while (open.length > 0) {
    const share = left / open.length;
    const capped = open.filter((index) => ceilings[index]! < share);
    if (capped.length === 0) {
      for (const index of open) widths[index] = share;
      break;
    }
    for (const index of capped) {
      widths[index] = ceilings[index]!;
      left -= ceilings[index]!;
    }
    open = open.filter((index) => !capped.includes(index));
  }
  return widths;
}

const readsByAspect = (kind: ScreenKind): boolean => kind === 'chat' || kind === 'terminal' || kind === 'document';

function aspectPenalty(place: Frame): number {
  const aspect = place.w / Math.max(1, place.h);
  if (aspect > aspectRange.upper) return aspectRange.upper / aspect;
  return aspect < aspectRange.lower ? aspect / aspectRange.lower : 1;
}

export function columns(items: readonly ScreenItem[], count: number, area: Size, byFloor = false): Candidate {
  const counts = shape(items.length, count);
  let taken = 0;
  const cut = counts.map((size) => items.slice(taken, (taken += size)));
  const rules = cut.map((column) => column.map((item) => limits(item.kind)));
  const floors = rules.map((column) => Math.max(...column.map((rule) => rule.minWidth)));
  const ceilings = rules.map((column) => Math.min(...column.map((rule) => rule.maxWidth)));
  const gaps = (count - 1) * TILE_GAP;

  let needed = Math.min(1, area.w / (sum(floors) + gaps));
  for (const column of rules) {
    const tallest = Math.max(...column.map((rule) => rule.minHeight));
    needed = Math.min(needed, area.h / (column.length * tallest + (column.length - 1) * TILE_GAP));
  }
  const zoom = needed >= fullZoomFrom ? 1 : Math.max(needed, minZoom);
  const room = { w: area.w / zoom, h: area.h / zoom };
  const widths =
    byFloor && count === 2 ? pair(room.w - gaps, floors as Two, ceilings as Two) : shareOut(room.w - gaps, ceilings);

  const frames = new Map<string, Frame>();
  let penalty = 1;
  let x = 0;
  cut.forEach((column, index) => {
    const w = widths[index]!;
    const h = (room.h - (column.length - 1) * TILE_GAP) / column.length;
    column.forEach((item, row) => {
      const place = { x, y: row * (h + TILE_GAP), w, h };
      frames.set(item.id, fitted(item, place));
      if (readsByAspect(item.kind)) penalty = Math.min(penalty, aspectPenalty(place));
    });
    x += w + TILE_GAP;
  });

  const size = { w: rounded(sum(widths) + gaps), h: rounded(room.h) };
  const coverage = (size.w * zoom * size.h * zoom) / (area.w * area.h);
  return { frames, size, zoom, columns: counts, score: needed * penalty, coverage, fits: needed >= minZoom };
}

/** Whether the later columns hold the same number of cards, the first the same or one fewer. */
const even = (counts: readonly number[]): boolean => counts.slice(1).every((count) => count === counts[1]);

function better(candidate: Candidate, best: Candidate): boolean {
  if (candidate.fits !== best.fits) return candidate.fits;
  if (Math.abs(candidate.score - best.score) > 0.001) return candidate.score > best.score;
  return candidate.coverage - best.coverage > 0.001;
}

export function plan(
  items: readonly ScreenItem[],
  first: string | undefined,
  area: Size,
  whole = false,
): ScreenPlan | undefined {
  if (items.length === 0 || items.length > maxCards || !(area.w > 0 && area.h > 0)) return undefined;
  const order = [...items].sort(
    (a, b) => Number(b.id === first) - Number(a.id === first) || a.frame.x - b.frame.x || a.frame.y - b.frame.y,
  );
  if (order.length === 1) return alone(order[0]!, area, whole);
  if (order.length === 2) return columns(order, 2, area, true);
  let best: Candidate | undefined;
  for (let count = 1; count <= order.length; count++) {
    if (!even(shape(order.length, count))) continue;
    const candidate = columns(order, count, area);
    if (!best || better(candidate, best)) best = candidate;
  }
  return best;
}
