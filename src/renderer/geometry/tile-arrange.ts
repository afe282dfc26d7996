// Lays card frames out anew: a plain grid, the size at which a card is read, and alignment. The larger arrangement of
// sections, teams and side columns stands in `organize.ts`.
import type { Frame, Size } from '../../shared/workspace.ts';
import { maxX, maxY, midX, midY, rounded, unionAll } from './rects.ts';
import { TILE_GAP } from './tile-snap.ts';

export const TileArrange = { panelWidth: 380, phoneWidth: 440 } as const;

export const ALIGNMENTS = [
  'left',
  'centerX',
  'right',
  'top',
  'centerY',
  'bottom',
  'distributeX',
  'distributeY',
] as const;
export type Alignment = (typeof ALIGNMENTS)[number];

export type ReadingRole = 'main' | 'wide' | 'document' | 'panel' | 'phone' | 'attachment' | 'fixed';

export interface GridItem {
  id: string;
  frame: Frame;
  /** Whether the card may take its whole cell. */
  stretches: boolean;
}

/**
 * Rounds down to a multiple of ten but never below 10, so 387 gives 380 and 4 gives 10. Rounding
 * down keeps a size within the view it was cut to.
 */
const floor10 = (value: number): number => Math.max(10, Math.floor(value / 10) * 10);

/** From the top down, and from left to right where tops are equal. */
export const inCanvasOrder = (a: { frame: Frame }, b: { frame: Frame }): number =>
  a.frame.y - b.frame.y || a.frame.x - b.frame.x;

/**
 * The view sets the height for every role but `attachment` and `fixed`. An attachment is scaled as
 * a whole, up as well as down, until it touches the view, while a fixed card keeps its frame's
 * size unrounded.
 */
export function readingSize(role: ReadingRole, frame: Frame, view: Size, documentWidth = 760): Size {
  const h = floor10(view.h);
  switch (role) {
    case 'main':
    case 'wide':
      return { w: floor10(view.w), h };
    case 'document':
      return { w: floor10(Math.min(documentWidth, view.w)), h };
    case 'panel':
      return { w: floor10(Math.min(TileArrange.panelWidth, view.w)), h };
    case 'phone':
      // The width grows with the view's height but never past its width: a view 900 high asks for
      // 495, which ends as 490, while one 700 high falls back to the 440 minimum.
      return { w: floor10(Math.min(view.w, Math.max(TileArrange.phoneWidth, 0.55 * view.h))), h };
    case 'attachment': {
      const own = { w: Math.max(1, frame.w), h: Math.max(1, frame.h) };
      const scale = Math.min(view.w / own.w, view.h / own.h);
      return { w: floor10(own.w * scale), h: floor10(own.h * scale) };
    }
    case 'fixed':
      return { w: frame.w, h: frame.h };
  }
}

/**
 * Returns an empty map for fewer than two cards, so a lone card is not moved.
 */
export function grid(items: readonly GridItem[], spacing: number = TILE_GAP, step = 20): Map<string, Frame> {
  const frames = new Map<string, Frame>();
  if (items.length < 2) return frames;
  // Up to three cards stand in a single row. From four on the block is about square: 4 cards give
  // 2 columns, 5 give 3 and 10 give 4.
  const count = items.length <= 3 ? items.length : Math.ceil(Math.sqrt(items.length));
  const sorted = [...items].sort(inCanvasOrder);
  const rows: GridItem[][] = [];
  for (let at = 0; at < sorted.length; at += count) {
    // Rows are cut by height on the canvas first and only then sorted across, so a card keeps its
    // row even if it stands slightly lower than its neighbour.
    rows.push(sorted.slice(at, at + count).sort((a, b) => a.frame.x - b.frame.x));
  }
  // The last row may be short; its empty cells count as 0 and leave the column's width to the rows
  // above.
  const widths = Array.from({ length: count }, (_, column) =>
    Math.max(0, ...rows.map((row) => row[column]?.frame.w ?? 0)),
  );
  const snapped = (value: number): number => rounded(value / step) * step;
  const left = snapped(Math.min(...items.map((item) => item.frame.x)));
  let y = snapped(Math.min(...items.map((item) => item.frame.y)));
  for (const row of rows) {
    const h = Math.max(...row.map((item) => item.frame.h));
    let x = left;
    row.forEach((item, column) => {
      const w = widths[column]!;
      frames.set(item.id, item.stretches ? { x, y, w, h } : { x, y, w: item.frame.w, h: item.frame.h });
      x += w + spacing;
    });
    y += h + spacing;
  }
  return frames;
}

/** Equal gaps between neighbours, negative where the frames overlap. */
function distribute(entries: [string, Frame][], axis: 'x' | 'y', length: 'w' | 'h', box: Frame): Map<string, Frame> {
  const sorted = [...entries].sort(([, a], [, b]) => a[axis] - b[axis]);
  // What is left of the box once all lengths are taken off: three frames of 200 in a box of 1000
  // leave 400, two gaps of 200. Three of 400 leave -200, two overlaps of 100.
  const space = box[length] - sorted.reduce((total, [, frame]) => total + frame[length], 0);
  // `align` turns away fewer than two frames, so this never divides by zero.
  const gap = space / (sorted.length - 1);
  let at = box[axis];
  return new Map(
    sorted.map(([id, frame]) => {
      const placed = { ...frame, [axis]: at };
      at += frame[length] + gap;
      return [id, placed];
    }),
  );
}

/**
 * Each entry returns only the coordinate it changes; `align` spreads it over the frame, so the
 * size and the other axis stay.
 */
const aligned: Record<
  Exclude<Alignment, 'distributeX' | 'distributeY'>,
  (frame: Frame, box: Frame) => Partial<Frame>
> = {
  left: (_, box) => ({ x: box.x }),
  right: (frame, box) => ({ x: maxX(box) - frame.w }),
  centerX: (frame, box) => ({ x: midX(box) - frame.w / 2 }),
  top: (_, box) => ({ y: box.y }),
  bottom: (frame, box) => ({ y: maxY(box) - frame.h }),
  centerY: (frame, box) => ({ y: midY(box) - frame.h / 2 }),
};

/**
 * The edges and centres come from the box around all the given frames, not from one leading card.
 * Fewer than two frames give an empty map.
 */
export function align(frames: ReadonlyMap<string, Frame>, alignment: Alignment): Map<string, Frame> {
  const entries = [...frames];
  const box = unionAll(entries.map(([, frame]) => frame));
  if (entries.length < 2 || !box) return new Map();
  if (alignment === 'distributeX') return distribute(entries, 'x', 'w', box);
  if (alignment === 'distributeY') return distribute(entries, 'y', 'h', box);
  return new Map(entries.map(([id, frame]) => [id, { ...frame, ...aligned[alignment](frame, box) }]));
}
