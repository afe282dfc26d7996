// The groups of a workspace as the group bar shows them: which one the view is on, and what a click opens.
import { isCard } from '../../shared/folders.ts';
import { isLooseId, LOOSE_ID, type GroupSummary } from '../../shared/groups.ts';
import { distanceTo, inset, intersects, midX, midY, unionAll } from '../../shared/rects.ts';
import type { Frame, Node } from '../../shared/workspace.ts';

export { groupSummaries, isLooseId, LOOSE_ID } from '../../shared/groups.ts';

/** A group on the bar. The cards without a group stand last, as one: the view can be on any of their places. */
export interface BarGroup extends GroupSummary {
  readonly areas?: readonly Frame[];
  readonly loose?: true;
}

export function looseSummary(
  nodes: readonly Node[],
  name: string,
  frameOf: (node: Node) => Frame = (node) => node.frame,
): BarGroup | null {
  const loose = nodes.filter((node) => !node.group && isCard(node));
  const areas = loose.map(frameOf);
  const box = unionAll(areas);
  return box && { id: LOOSE_ID, name, members: loose.map((node) => node.id), box, areas, loose: true };
}

/** The group ids after one has moved before another, or to the end. */
export function reorderingGroup(groups: readonly string[], group: string, before: string | null): string[] {
  const rest = groups.filter((id) => id !== group);
  const at = before === null ? -1 : rest.indexOf(before);
  return rest.toSpliced(at < 0 ? rest.length : at, 0, group);
}

const ISLAND_EDGE = 12;

/** The group nearest to the middle of the view; of two that hold the middle, the smaller one. */
export function groupInView(groups: readonly BarGroup[], view: Frame): string | null {
  if (view.w <= 0 || view.h <= 0) return null;
  const reach = Math.min(view.w, view.h) / 4;
  let best: { id: string; distance: number; area: number } | null = null;
  for (const group of groups) {
    for (const box of group.areas ?? [inset(group.box, -ISLAND_EDGE, -ISLAND_EDGE)]) {
      if (!intersects(box, view)) continue;
      const distance = distanceTo(box, { x: midX(view), y: midY(view) });
      const area = box.w * box.h;
      if (distance > reach) continue;
      if (!best || distance < best.distance || (distance === best.distance && area < best.area)) {
        best = { id: group.id, distance, area };
      }
    }
  }
  return best && best.id;
}

/** The terminal that the person pinned to the group. */
export function pinnedCard(nodes: readonly Node[], group: string | null): string | null {
  if (!group || isLooseId(group)) return null;
  return nodes.find((node) => node.group === group && node.pinned && node.kind === 'terminal')?.id ?? null;
}

export type BarClick = { kind: 'alert' | 'pinned' | 'working'; card: string } | { kind: 'whole' };

export interface GroupCards {
  members: readonly string[];
  pinned: string | null;
  /** Longest waiting first. */
  waiting: readonly string[];
  working: ReadonlySet<string>;
  maestros: ReadonlySet<string>;
}

/** Of several working cards the Maestro leads the others, when there is exactly one. */
export function cardToOpen({ members, working, maestros }: GroupCards): string | null {
  const busy = members.filter((id) => working.has(id));
  const leaders = members.filter((id) => maestros.has(id));
  return (busy.length > 1 && leaders.length === 1 ? leaders[0] : busy[0]) ?? null;
}

/** The run of clicks goes on only while the person is still at the card that its last click opened. */
export function runSoFar(
  served: readonly string[],
  selection: ReadonlySet<string>,
  members: readonly string[],
): readonly string[] {
  const last = served.at(-1);
  const there = last !== undefined && selection.size === 1 && selection.has(last) && members.includes(last);
  return there ? served : [];
}

/** What the next click on a group opens, after earlier clicks of the same run have opened the cards `served`. */
export function barClick(group: GroupCards, served: readonly string[]): BarClick {
  const { members, pinned, waiting } = group;
  const alert = waiting.find((id) => members.includes(id) && !served.includes(id));
  if (alert !== undefined) return { kind: 'alert', card: alert };
  if (pinned !== null && members.includes(pinned)) {
    return served.includes(pinned) ? { kind: 'whole' } : { kind: 'pinned', card: pinned };
  }
  const card = served.length === 0 ? cardToOpen(group) : null;
  return card === null ? { kind: 'whole' } : { kind: 'working', card };
}

/** The first click of a double click took the person to a card that needs them: there they stay. */
export const keepsDoubleClick = (click: BarClick | null): boolean =>
  click?.kind === 'alert' || click?.kind === 'working';

/** How many leading items fit. `more` tells how much room the button for the rest takes. */
export function barFit(
  widths: readonly number[],
  available: number,
  divider: number,
  more: (count: number) => number,
): number {
  for (let count = widths.length; count > 0; count--) {
    const items = widths.slice(0, count).reduce((sum, width) => sum + width, divider * (count - 1));
    if (items + (count < widths.length ? more(count) : 0) <= available) return count;
  }
  return 0;
}

/** Shifts a bar that is centred on the canvas to the middle of the window, as far as both corners stay free. */
export function groupsOffset(width: number, inset: number, bar: number, left: number, right: number): number {
  const lowest = left - (width - bar) / 2;
  const highest = width - right - (width + bar) / 2;
  const shift = Math.round(Math.min(Math.max(-inset / 2, lowest), highest));
  return Number.isFinite(shift) ? shift : 0;
}
