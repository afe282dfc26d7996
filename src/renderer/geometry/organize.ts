// "Organizar para leitura": a block of cards at reading size. From the top: each Maestro over the rows of its team, then
// sections of cards under their titles; notes in a column at the left, attachments in one at the right.
import type { Frame, Size } from '../../shared/workspace.ts';
import { maxX, maxY, midY, rounded, unionAll } from './rects.ts';
import { inCanvasOrder, readingSize, type ReadingRole } from './tile-arrange.ts';
import { TILE_GAP } from './tile-snap.ts';

/**
 * Stands above every row of a team, the first one included, and can't be changed through the
 * options of organize.
 */
export const RECRUIT_ROW_GAP = 60;

export type ArrangeSlot =
  | { slot: 'main' | 'maestro' | 'note' | 'attachment' }
  /** `of` is the Maestro that leads the card. */
  | { slot: 'recruit'; of: string }
  /** `of` is the terminal that the card keeps company. */
  | { slot: 'beside'; of: string };

export interface ArrangeItem {
  id: string;
  frame: Frame;
  role: ReadingRole;
  group?: string | null;
  /** A text card, which can head a section. */
  isTitle?: boolean;
  /**
   * Without a slot the card counts as main.
   */
  slot?: ArrangeSlot;
  /** False marks a text card that nobody chose but that may serve as a title. */
  selected?: boolean;
}

export interface ArrangePlan {
  /** Relative to the block's top-left corner. */
  frames: Map<string, Frame>;
  /**
   * Spans the middle block and both side columns, and is 0 by 0 when there is nothing to arrange.
   */
  size: Size;
}

/** A card with its companions, which stand at its right and move with it. */
interface Unit extends Size {
  /**
   * The card itself comes first, then its companions in canvas order; the unit's width includes
   * the gaps between them.
   */
  parts: { id: string; size: Size }[];
}

interface Section {
  title?: ArrangeItem;
  items: ArrangeItem[];
  /**
   * The highest y of the members on the canvas before arranging; it only decides the order of the
   * sections.
   */
  top: number;
}

const defaults = { spacing: TILE_GAP, titleGap: 12, sectionGap: 60, columnGap: 80, teamRow: 4 };

/**
 * An item that leaves selected out is chosen; only an explicit false is not.
 */
const chosen = (item: ArrangeItem): boolean => item.selected !== false;

const main: ArrangeSlot = { slot: 'main' };

/** A card whose leader or neighbour is not there counts as an ordinary one. */
function effectiveSlots(content: readonly ArrangeItem[]): Map<string, ArrangeSlot> {
  // The slots as declared, before any is replaced, so the outcome doesn't depend on the order of
  // the cards. Only content is in here: a leader that is a title or was not chosen counts as
  // absent.
  const own = new Map(content.map((item) => [item.id, item.slot ?? main]));
  return new Map(
    content.map(({ id, slot = main }) => {
      if (slot.slot === 'recruit' && own.get(slot.of)?.slot !== 'maestro') return [id, main];
      if (slot.slot === 'beside') {
        const anchor = own.get(slot.of)?.slot;
        // Companions are looked up only for main, Maestro and recruit cards. One that hangs on
        // another companion, a note or an attachment would get no frame at all, so it becomes a
        // main card.
        if (!anchor || anchor === 'beside' || anchor === 'note' || anchor === 'attachment') return [id, main];
      }
      return [id, slot];
    }),
  );
}

/** Cards without a group, in rows: a card joins the newest row that it overlaps by half of the lower of the two. */
function looseRows(items: readonly ArrangeItem[]): ArrangeItem[][] {
  const rows: { items: ArrangeItem[]; top: number; bottom: number }[] = [];
  // Works on a copy, from the highest centre down, so rows come out in that order and the caller's
  // array stays as it was.
  for (const item of [...items].sort((a, b) => midY(a.frame) - midY(b.frame))) {
    const top = item.frame.y;
    const bottom = maxY(item.frame);
    const row = rows.findLast((candidate) => {
      const overlap = Math.min(bottom, candidate.bottom) - Math.max(top, candidate.top);
      // Cards at 0 to 100 and 40 to 140 overlap by 60, at least half of 100, and share a row; one
      // at 60 to 160 overlaps by only 40 and starts a new one.
      return overlap >= Math.min(item.frame.h, candidate.bottom - candidate.top) / 2;
    });
    if (row) {
      row.items.push(item);
      // The row grows with its cards, and the next card is measured against the grown extent.
      row.top = Math.min(row.top, top);
      row.bottom = Math.max(row.bottom, bottom);
    } else rows.push({ items: [item], top, bottom });
  }
  return rows.map((row) => row.items);
}

/**
 * Tells whether a title is close enough to a row's bounding box to head it, from the left or from
 * above. Either way it may reach up to 40 units into the box; the other limits say how far off it
 * may be.
 */
function heads(title: Frame, box: Frame): boolean {
  const atLeft =
    maxX(title) <= box.x + 40 && box.x - maxX(title) <= 400 && title.y < maxY(box) && maxY(title) > box.y - 120;
  const above =
    maxY(title) <= box.y + 40 && box.y - maxY(title) <= 300 && title.x < maxX(box) && maxX(title) > box.x - 400;
  return atLeft || above;
}

/**
 * Splits the main cards into sections in three passes: groups, then loose rows near a title, then
 * what is left over. A title that one pass takes is gone for the next, so it heads at most one
 * section and gets one place.
 */
function sectionsOf(rest: readonly ArrangeItem[], allTitles: readonly ArrangeItem[]): Section[] {
  let titles = [...allTitles];
  const take = (title: ArrangeItem | undefined): ArrangeItem | undefined => {
    if (title) titles = titles.filter((other) => other !== title);
    return title;
  };
  const sections: Omit<Section, 'top'>[] = [];

  // A Set keeps each group once; null and undefined both mean no group.
  for (const group of new Set(rest.map((item) => item.group).filter((id) => id != null))) {
    const title = take(titles.find((candidate) => candidate.group === group));
    sections.push({ title, items: rest.filter((item) => item.group === group).sort(inCanvasOrder) });
  }

  const pool: ArrangeItem[] = [];
  for (const row of looseRows(rest.filter((item) => item.group == null))) {
    const box = unionAll(row.map((item) => item.frame))!;
    // From the title's bottom-right corner to the row's top-left corner, the two that face each
    // other when a title stands above and to the left.
    const distance = ({ frame }: ArrangeItem): number => Math.hypot(maxX(frame) - box.x, maxY(frame) - box.y);
    let nearest: ArrangeItem | undefined;
    for (const title of titles) {
      // The strict comparison lets the earlier title win a tie.
      if (heads(title.frame, box) && (!nearest || distance(title) < distance(nearest))) nearest = title;
    }
    const items = [...row].sort((a, b) => a.frame.x - b.frame.x);
    if (nearest) sections.push({ title: take(nearest), items });
    else pool.push(...items);
  }
  // All rows without a title share one section, in which organize breaks the rows anew.
  if (pool.length > 0) sections.push({ items: pool });
  // Only titles that no pass took are left here. Chosen ones become sections without cards; the
  // others get no frame.
  for (const title of titles) if (chosen(title)) sections.push({ title, items: [] });

  return sections
    .map((section) => {
      const members = section.title ? [section.title, ...section.items] : section.items;
      // Every section has a title or at least one card, so the minimum is never taken over
      // nothing.
      return { ...section, top: Math.min(...members.map((item) => item.frame.y)) };
    })
    .sort((a, b) => a.top - b.top);
}

const chunks = <T>(items: readonly T[], size: number): T[][] =>
  Array.from({ length: Math.ceil(items.length / size) }, (_, index) => items.slice(index * size, (index + 1) * size));

/**
 * Builds the block from the top down with a running y and the greatest width so far: first the
 * teams, then the sections, all from x = 0. Side columns come last, because notes push everything
 * placed before them to the right and attachments need the final right edge.
 */
export function organize(
  items: readonly ArrangeItem[],
  view: Size,
  custom?: (item: ArrangeItem) => Size | undefined,
  options: Partial<typeof defaults> = {},
): ArrangePlan {
  const { spacing, titleGap, sectionGap, columnGap, teamRow } = { ...defaults, ...options };
  const titles = items.filter((item) => item.isTitle);
  const content = items.filter((item) => !item.isTitle && chosen(item));
  const frames = new Map<string, Frame>();
  // Written as a negation so that a NaN size also ends here. Unchosen titles alone are nothing to
  // arrange.
  if (!(view.w > 0 && view.h > 0) || (content.length === 0 && !titles.some(chosen))) {
    return { frames, size: { w: 0, h: 0 } };
  }

  const sizeOf = (item: ArrangeItem): Size => custom?.(item) ?? readingSize(item.role, item.frame, view);
  const slots = effectiveSlots(content);
  // Reads the effective slots, not the declared ones, and returns a new array that callers may
  // sort in place.
  const inSlot = (slot: ArrangeSlot['slot'], of?: string): ArrangeItem[] =>
    content.filter((item) => {
      const own = slots.get(item.id)!;
      return own.slot === slot && (of === undefined || ('of' in own && own.of === of));
    });
  const unitOf = (item: ArrangeItem): Unit => {
    const companions = inSlot('beside', item.id).sort(inCanvasOrder);
    const parts = [item, ...companions].map((part) => ({ id: part.id, size: sizeOf(part) }));
    return { parts, ...rowSize(parts.map((part) => part.size)) };
  };
  const rowSize = (sizes: readonly Size[]): Size => ({
    w: sizes.reduce((total, size) => total + size.w, 0) + spacing * (sizes.length - 1),
    h: Math.max(...sizes.map((size) => size.h)),
  });
  const putRow = (units: readonly Unit[], left: number, top: number): void => {
    let x = left;
    for (const unit of units) {
      for (const part of unit.parts) {
        frames.set(part.id, { x, y: top, w: part.size.w, h: part.size.h });
        // The same step separates companions and units, which is why rowSize over unit widths
        // gives exactly the width placed here.
        x += part.size.w + spacing;
      }
    }
  };

  let y = 0;
  let width = 0;
  for (const lead of inSlot('maestro').sort(inCanvasOrder)) {
    if (y > 0) y += sectionGap;
    const leader = unitOf(lead);
    // Recruits go from left to right by x, and y only breaks ties.
    const team = inSlot('recruit', lead.id).sort((a, b) => a.frame.x - b.frame.x || a.frame.y - b.frame.y);
    const rows = chunks(team.map(unitOf), teamRow);
    // A leader with companions can be wider than its rows; then the rows are centred under it.
    const teamWidth = Math.max(leader.w, ...rows.map((row) => rowSize(row).w));
    putRow([leader], rounded((teamWidth - leader.w) / 2), y);
    y += leader.h;
    for (const row of rows) {
      y += RECRUIT_ROW_GAP;
      const size = rowSize(row);
      putRow(row, rounded((teamWidth - size.w) / 2), y);
      y += size.h;
    }
    width = Math.max(width, teamWidth);
  }

  for (const section of sectionsOf(inSlot('main'), titles)) {
    if (y > 0) y += sectionGap;
    if (section.title) {
      const { w, h } = section.title.frame;
      frames.set(section.title.id, { x: 0, y, w, h });
      width = Math.max(width, w);
      // A title without cards adds no title gap, so the next section follows at the plain section
      // gap.
      y += h + (section.items.length > 0 ? titleGap : 0);
    }
    if (section.items.length === 0) continue;
    // Makes the section roughly square: five cards give ceil(2.24) = 3 per row, so rows of 3 and
    // 2. Companions don't count, as they belong to their card's unit.
    const perRow = Math.max(1, Math.ceil(Math.sqrt(section.items.length)));
    for (const row of chunks(section.items.map(unitOf), perRow)) {
      const size = rowSize(row);
      putRow(row, 0, y);
      width = Math.max(width, size.w);
      y += size.h + spacing;
    }
    // Takes back the gap after the last row, so that y is again the bottom edge of the section.
    y -= spacing;
  }

  const stack = (column: readonly ArrangeItem[], x: number): Size => {
    let top = 0;
    let widest = 0;
    for (const item of [...column].sort(inCanvasOrder)) {
      const size = sizeOf(item);
      frames.set(item.id, { x, y: top, w: size.w, h: size.h });
      top += size.h + spacing;
      widest = Math.max(widest, size.w);
    }
    // Drops the gap after the last card; an empty column would give a negative height, so callers
    // check for cards first.
    return { w: widest, h: top - spacing };
  };
  // Must be read before the notes are stacked, since they go into the same map.
  const middle = frames.size > 0;
  let height = y;
  let shift = 0;
  const notes = inSlot('note');
  if (notes.length > 0) {
    // A copy of the entries taken before the notes are added, so that the shift moves only the
    // middle block.
    const placed = [...frames];
    const column = stack(notes, 0);
    shift = column.w + (middle ? columnGap : 0);
    for (const [id, frame] of placed) frames.set(id, { ...frame, x: frame.x + shift });
    height = Math.max(height, column.h);
  }
  let right = shift + width;
  const attachments = inSlot('attachment');
  if (attachments.length > 0) {
    // The gap is needed only when something stands at the left; attachments alone start at 0.
    const x = middle || notes.length > 0 ? right + columnGap : 0;
    const column = stack(attachments, x);
    right = x + column.w;
    height = Math.max(height, column.h);
  }
  return { frames, size: { w: right, h: height } };
}
