// Places on the canvas for cards that are made or regrouped while the tabs view hides it, and the rectangles of the panes
// on screen.

import { ownPlace } from './folders.ts';
import type { Frame, Point, Size } from './frame.ts';
import { place } from './free-fit.ts';
import { dropping, normalizedFractions, type PanePath, type Side } from './panes.ts';
import { containsPoint, intersects, maxX, maxY, rounded, snap, unionAll } from './rects.ts';
import { tabGroupSummaries } from './tabs-reading.ts';
import type { TabPane, Workspace } from './workspace.ts';

export const PANE_GAP = 6;
export const MINIMUM_PANE: Size = { w: 180, h: 120 };

const GAP_IN_GROUP = 40;
const GAP_TO_OTHERS = 80;
const GAP_OF_FREE_PLACE = 30;

/** What a group takes around its cards: its outline, and its name above. */
export const outlineOf = ({ x, y, w, h }: Frame): Frame => ({ x: x - 16, y: y - 52, w: w + 32, h: h + 68 });

/** The top-left corner of a free place for the box: its own when nothing stands there, else one near it. */
export function freePlace(
  workspace: Workspace,
  box: Frame,
  except: readonly string[] = [],
  group: string | null = null,
): Point {
  const others = workspace.nodes.filter((node) => !except.includes(node.id));
  const obstacles = others.map((node) => ownPlace(workspace, node));
  if (!obstacles.some((frame) => intersects(frame, box))) return { x: box.x, y: box.y };
  for (const other of tabGroupSummaries(workspace)) {
    if (other.id !== group && !other.members.every((id) => except.includes(id))) obstacles.push(outlineOf(other.box));
  }
  const spot = place(box, box, box, obstacles, GAP_OF_FREE_PLACE);
  return { x: snap(spot.x), y: snap(spot.y) };
}

/** The top-left corner of a place beside a group's cards, or beside everything. */
export function placeWithoutCanvas(workspace: Workspace, { w, h }: Size, group: string | null): Point {
  const members = group === null ? [] : workspace.nodes.filter((node) => node.group === group);
  const nodes = members.length > 0 ? members : workspace.nodes;
  const around = unionAll(nodes.map((node) => ownPlace(workspace, node)));
  const start = around
    ? { x: maxX(around) + (members.length > 0 ? GAP_IN_GROUP : GAP_TO_OTHERS), y: around.y }
    : { x: 0, y: 0 };
  return freePlace(workspace, { x: snap(start.x), y: snap(start.y), w, h }, [], group);
}

export const paneKey = (path: PanePath): string => path.join('.');

export interface PlacedPane {
  readonly card: string;
  readonly rect: Frame;
}

/** The room between two neighbouring panes of a split. */
export interface PaneGap {
  /** The split's. */
  readonly path: PanePath;
  /** Of the child before the gap. */
  readonly index: number;
  /** The children stand side by side. */
  readonly row: boolean;
  readonly split: Frame;
  /** How many children the split has. */
  readonly count: number;
  readonly rect: Frame;
}

export interface PaneLayout {
  readonly panes: readonly PlacedPane[];
  readonly gaps: readonly PaneGap[];
}

/** `live` holds shares by `paneKey` that count before the saved ones: those of a drag under way. */
export function arrangePanes(
  pane: TabPane,
  rect: Frame,
  live: ReadonlyMap<string, readonly number[]> = new Map(),
): PaneLayout {
  const panes: PlacedPane[] = [];
  const gaps: PaneGap[] = [];
  const arrange = (at: TabPane, space: Frame, path: PanePath): void => {
    if (at.card !== undefined) {
      panes.push({ card: at.card, rect: space });
      return;
    }
    const children = at.children ?? [];
    const count = children.length;
    const row = at.axis !== 'column';
    const given = live.get(paneKey(path));
    const shares = given?.length === count ? given : normalizedFractions(at);
    const end = row ? maxX(space) : maxY(space);
    const room = (row ? space.w : space.h) - PANE_GAP * (count - 1);
    const slice = (start: number, length: number): Frame =>
      row ? { ...space, x: start, w: length } : { ...space, y: start, h: length };
    let start = row ? space.x : space.y;
    for (const [index, child] of children.entries()) {
      const last = index === count - 1;
      const length = Math.max(0, last ? end - start : rounded(room * shares[index]!));
      arrange(child, slice(start, length), [...path, index]);
      start += length;
      if (last) break;
      gaps.push({ path, index, row, split: space, count, rect: slice(start, PANE_GAP) });
      start += PANE_GAP;
    }
  };
  arrange(pane, rect, []);
  return { panes, gaps };
}

/** The side of the rectangle that the point is nearest to. */
export function dropSide(point: Point, rect: Frame): Side | null {
  if (!containsPoint(rect, point)) return null;
  const left = (point.x - rect.x) / rect.w;
  const top = (point.y - rect.y) / rect.h;
  const distances: [Side, number][] = [
    ['left', left],
    ['right', 1 - left],
    ['top', top],
    ['bottom', 1 - top],
  ];
  return distances.reduce((nearest, side) => (side[1] < nearest[1] ? side : nearest))[0];
}

export interface PaneDrop {
  readonly target: string;
  readonly side: Side;
  /** Where the card would stand. */
  readonly rect: Frame;
}

export function dropTarget(
  tab: TabPane,
  panes: readonly PlacedPane[],
  bounds: Frame,
  card: string,
  point: Point,
): PaneDrop | null {
  const hit = panes.find((pane) => containsPoint(pane.rect, point));
  if (!hit || hit.card === card) return null;
  const side = dropSide(point, hit.rect);
  const dropped = side && dropping(tab, card, hit.card, side);
  const rect = dropped && arrangePanes(dropped, bounds).panes.find((pane) => pane.card === card)?.rect;
  return rect ? { target: hit.card, side, rect } : null;
}

/** The shares after the pointer has moved a gap; both panes keep a least size. */
export function dragDivider(
  start: readonly number[],
  index: number,
  gap: Pick<PaneGap, 'row' | 'split' | 'count'>,
  movement: number,
): number[] | null {
  const first = start[index];
  const second = start[index + 1];
  if (start.length !== gap.count || first === undefined || second === undefined) return null;
  const room = (gap.row ? gap.split.w : gap.split.h) - PANE_GAP * (gap.count - 1);
  if (room <= 0) return null;
  const pair = first + second;
  const least = Math.min((gap.row ? MINIMUM_PANE.w : MINIMUM_PANE.h) / room, pair / 4);
  const moved = Math.min(Math.max(first + movement / room, least), pair - least);
  return start.with(index, moved).with(index + 1, pair - moved);
}
