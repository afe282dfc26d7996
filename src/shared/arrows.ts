// Lines and arrows of the board. An end may be bound to a node: it then stops short of that node's outline, aimed from the
// other end, and follows when the node moves. A card in a folder is where the folder is.

import type { Draft } from './draft.ts';
import type { Binding, DrawingInfo } from './card-specs.ts';
import { drawnNodes, withFolderMates } from './folders.ts';
import type { Frame, Point } from './frame.ts';
import { distance } from './rects.ts';
import type { Node, Workspace } from './workspace.ts';

/** How far before the outline a bound end stops. */
const STAND_OFF = 6;
/** Ends that would move by no more than this stay. */
const STILL = 0.5;
const ELLIPSE_CORNERS = 48;

const pointIn = (frame: Frame, at: Point): Point => ({
  x: frame.x + at.x * frame.w,
  y: frame.y + at.y * frame.h,
});

export const isLinear = (drawing: DrawingInfo): boolean => drawing.shape === 'arrow' || drawing.shape === 'line';

/** The ends of a line on the canvas. */
export const endsOf = (frame: Frame, drawing: DrawingInfo): Point[] =>
  drawing.points.map((point) => pointIn(frame, point));

const isBound = (node: Node): boolean => node.drawing != null && (node.drawing.start ?? node.drawing.end) !== null;

function outline(node: Node): Point[] {
  const corners = (points: readonly (readonly [number, number])[]) =>
    points.map(([x, y]) => pointIn(node.frame, { x, y }));
  if (node.drawing?.shape === 'diamond') {
    return corners([
      [0.5, 0],
      [1, 0.5],
      [0.5, 1],
      [0, 0.5],
    ]);
  }
  if (node.drawing?.shape === 'ellipse') {
    return Array.from({ length: ELLIPSE_CORNERS }, (_, index) => {
      const angle = (index / ELLIPSE_CORNERS) * 2 * Math.PI;
      return pointIn(node.frame, { x: 0.5 + Math.cos(angle) / 2, y: 0.5 + Math.sin(angle) / 2 });
    });
  }
  return corners([
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 1],
  ]);
}

/** How far along the way from `from` to `to` it crosses the side, in 0..1. */
function crossing(from: Point, to: Point, [a, b]: readonly [Point, Point]): number | null {
  const way = { x: to.x - from.x, y: to.y - from.y };
  const side = { x: b.x - a.x, y: b.y - a.y };
  const turn = way.x * side.y - way.y * side.x;
  if (turn === 0) return null;
  const along = ((a.x - from.x) * side.y - (a.y - from.y) * side.x) / turn;
  const on = ((a.x - from.x) * way.y - (a.y - from.y) * way.x) / turn;
  return along >= 0 && along <= 1 && on >= 0 && on <= 1 ? along : null;
}

/** Where an end stands that comes from `from` and aims at a point of the node. */
function stopAt(node: Node, from: Point, aim: Point): Point {
  const corners = outline(node);
  const crossings = corners.flatMap((corner, index) => {
    const along = crossing(from, aim, [corner, corners[(index + 1) % corners.length]!]);
    return along === null ? [] : [along];
  });
  if (crossings.length === 0) return aim;
  const way = distance(from, aim);
  const hit = Math.min(...crossings) * way;
  const stop = hit > STAND_OFF ? hit - STAND_OFF : hit;
  const share = way > 0 ? stop / way : 0;
  return { x: from.x + (aim.x - from.x) * share, y: from.y + (aim.y - from.y) * share };
}

type Lookup = (id: string) => Node | undefined;

/** The two ends of a line after its bindings have pulled them. */
export function routedEnds(
  drawing: Pick<DrawingInfo, 'start' | 'end'>,
  ends: readonly Point[],
  lookup: Lookup,
): readonly Point[] {
  const [start, end] = ends;
  if (!start || !end || ends.length !== 2) return ends;
  const bound = (binding: Binding | null) => {
    const node = binding ? lookup(binding.node) : undefined;
    return node && binding ? { node, aim: pointIn(node.frame, binding.anchor) } : null;
  };
  const from = bound(drawing.start);
  const to = bound(drawing.end);
  return [
    from ? stopAt(from.node, to?.aim ?? end, from.aim) : start,
    to ? stopAt(to.node, from?.aim ?? start, to.aim) : end,
  ];
}

/** The frame of a line between two points, with room for its stroke and head, and the points as shares of that frame. */
export function lineFrame(start: Point, end: Point, width: number): { frame: Frame; points: Point[] } {
  const margin = 16 + 2 * width;
  const x = Math.min(start.x, end.x) - margin;
  const y = Math.min(start.y, end.y) - margin;
  const w = Math.abs(start.x - end.x) + 2 * margin;
  const h = Math.abs(start.y - end.y) + 2 * margin;
  const points = [start, end].map((point) => ({ x: (point.x - x) / w, y: (point.y - y) / h }));
  return { frame: { x, y, w, h }, points };
}

/** The arrow laid out again among the nodes as they stand; the same record when nothing moved. */
function relaidOut(node: Node, lookup: Lookup): Node {
  const drawing = node.drawing!;
  const kept = (binding: Binding | null) => (binding && lookup(binding.node) ? binding : null);
  const start = kept(drawing.start);
  const end = kept(drawing.end);
  const dropped = start !== drawing.start || end !== drawing.end;
  const before = endsOf(node.frame, drawing);
  const after = routedEnds({ start, end }, before, lookup);
  if (!dropped && after.every((point, index) => distance(point, before[index]!) <= STILL)) return node;
  const unbound = { ...drawing, start, end };
  const [from, to] = after;
  if (!from || !to || after.length !== 2) return { ...node, drawing: unbound };
  const { frame, points } = lineFrame(from, to, drawing.width);
  return { ...node, frame, drawing: { ...unbound, points } };
}

/** Lays out every bound arrow again. */
export function relayoutArrows(draft: Draft): void {
  if (!draft.nodes.some(isBound)) return;
  const drawn = drawnNodes(draft);
  for (const [index, node] of draft.nodes.entries()) {
    if (!isBound(node)) continue;
    const next = relaidOut(node, (id) => drawn.get(id));
    if (next === node) continue;
    draft.nodes[index] = next;
    drawn.set(next.id, next);
  }
}

/** Lines that were moved away from all of their cards let go of them. */
export function linesMoved(draft: Draft, ids: readonly string[]): void {
  const moved = new Set(withFolderMates(draft, ids));
  for (const [index, node] of draft.nodes.entries()) {
    if (!moved.has(node.id) || !isBound(node)) continue;
    const drawing = node.drawing!;
    const stays = [drawing.start, drawing.end].some((binding) => binding && moved.has(binding.node));
    if (!stays) draft.nodes[index] = { ...node, drawing: { ...drawing, start: null, end: null } };
  }
}

export interface FollowingArrow {
  readonly id: string;
  readonly frame: Frame;
  readonly points: readonly Point[];
}

/** The arrows bound to cards that are being moved and not moved themselves, as they stand with the cards' live frames. */
export function arrowsFollowing(workspace: Workspace, frames: ReadonlyMap<string, Frame>): FollowingArrow[] {
  const moving = new Set(withFolderMates(workspace, [...frames.keys()]));
  const arrows = workspace.nodes.filter((node) => {
    if (moving.has(node.id) || !isBound(node) || !isLinear(node.drawing!)) return false;
    return [node.drawing!.start, node.drawing!.end].some((binding) => binding && moving.has(binding.node));
  });
  if (arrows.length === 0) return [];
  const drawn = drawnNodes(workspace, frames);
  return arrows.map((arrow) => {
    const { id, frame, drawing } = relaidOut(arrow, (other) => drawn.get(other));
    return { id, frame, points: drawing!.points };
  });
}
