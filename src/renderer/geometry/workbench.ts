// The workbench of a whole group. A stage holds the principal card and its partner; tools stand at its right, shelves at
// its left, surfaces below, and every further agent opens a column of its own.
//
//   shelf │ principal  partner │ tool   ‖  agent │ tool   ‖ …
//         │ surface            │ tool   ‖        │
import { companionSize } from '../../shared/beside.ts';
import type { Camera, Frame, Size } from '../../shared/workspace.ts';
import type { WorkbenchRole } from './card-reading.ts';
import { place } from './free-spot.ts';
import { distanceTo, inset, intersects, maxX, maxY, midX, midY, offset, rounded, union, unionAll } from './rects.ts';
import { aloneSize, plan as tiles, type ScreenKind } from './screen-tiles.ts';
import { standardCamera } from './standard-layout.ts';
import { TileArrange } from './tile-arrange.ts';
import { TILE_GAP } from './tile-snap.ts';

export const minCards = 3;
/**
 * Between cards of one column; separate columns stand three of these apart, 120.
 */
const workbenchGap = 40;

export interface WorkbenchMember {
  id: string;
  kind: ScreenKind;
  role: WorkbenchRole;
  /** Where the card stood before. */
  frame: Frame;
  /**
   * Read for tools only: such a card takes the fixed panel width.
   */
  panel: boolean;
  /**
   * Read for shelves only: such a card is scaled as a whole instead of having width and height
   * limited separately.
   */
  attachment: boolean;
}

/**
 * `frame` stays the old place, which decides order and what annotations follow; `size` is what the
 * card gets on the table.
 */
export interface SizedMember extends WorkbenchMember {
  size: Size;
}

/**
 * Both ends count alike wherever links are read here.
 */
export type Link = readonly [from: string, to: string];

export interface WorkbenchPlan {
  frames: Map<string, Frame>;
  size: Size;
  /** The stage with its tools. */
  focus: Frame;
  /**
   * The principal card and its partner alone; the camera falls back to it when `focus` is too
   * large.
   */
  stage: Frame;
}

export interface WorkbenchTable {
  shown: Map<string, Frame>;
  camera: Camera;
  principal: string;
}

const nowhere: Frame = { x: 0, y: 0, w: 0, h: 0 };
const clamp = (value: number, low: number, high: number): number => Math.min(Math.max(value, low), high);

/**
 * The id settles equal positions, so the layout does not depend on the order in which the cards
 * arrive. Sorts a copy.
 */
export function ordered<T extends { id: string; frame: Frame }>(members: readonly T[]): T[] {
  return [...members].sort(
    (a, b) => a.frame.x - b.frame.x || a.frame.y - b.frame.y || (a.id < b.id ? -1 : Number(a.id > b.id)),
  );
}

export function rolesOf(members: readonly WorkbenchMember[]): Map<string, WorkbenchRole> {
  const roles = new Map<string, WorkbenchRole>();
  for (const { id, role } of members) if (!roles.has(id)) roles.set(id, role);
  return roles;
}

/**
 * `area` is in screen pixels and taken as world units, that is, the size at 100 % zoom.
 */
export function tableSize(member: WorkbenchMember, area: Size): Size {
  const { kind, frame } = member;
  const companion = companionSize(area).h;
  switch (member.role) {
    case 'agent':
    case 'surface':
      if (kind === 'phone' || kind === 'fixed') return { w: frame.w, h: frame.h };
      // A wide card is sized by the terminal's limits, or it would take the whole screen: in an
      // area 1600 wide it gets 1000 instead of 1600.
      return aloneSize(kind === 'wide' ? 'terminal' : kind, area);
    case 'tool':
      if (member.panel) return { w: TileArrange.panelWidth, h: Math.max(companion, frame.h) };
      return { w: clamp(frame.w, 560, 800), h: companion };
    case 'shelf': {
      if (!member.attachment) return { w: clamp(frame.w, 420, 900), h: Math.min(Math.max(frame.h, 240), area.h) };
      // Only shrinks: a picture of 1200 by 900 in an area 900 high is halved to 600 by 450. The
      // floors of 240 and 160 come afterwards and can change the proportions of a very long or
      // small one.
      const scale = Math.min(1, 600 / Math.max(frame.w, 1), area.h / Math.max(frame.h, 1));
      return { w: Math.max(240, rounded(frame.w * scale)), h: Math.max(160, rounded(frame.h * scale)) };
    }
    case 'annotation':
      return { w: frame.w, h: frame.h };
  }
}

const onStage = (role: WorkbenchRole): boolean => role === 'agent' || role === 'surface';

function linkedTo(id: string, links: readonly Link[]): Set<string> {
  return new Set(links.flatMap(([from, to]) => (from === id ? [to] : to === id ? [from] : [])));
}

/**
 * Only agents and surfaces linked directly to the principal qualify. Without a recent one among
 * them, an agent looks for a surface and any other principal for an agent; if there is none, the
 * principal stands alone, even when a card of the same role is linked.
 */
export function partner(
  principal: string,
  members: readonly WorkbenchMember[],
  links: readonly Link[],
  recent: readonly string[],
): string | undefined {
  const neighbours = linkedTo(principal, links);
  const linked = members.filter(({ id, role }) => id !== principal && neighbours.has(id) && onStage(role));
  const latest = recent.find((id) => linked.some((member) => member.id === id));
  if (latest) return latest;
  const wanted = rolesOf(members).get(principal) === 'agent' ? 'surface' : 'agent';
  return ordered(linked).find((member) => member.role === wanted)?.id;
}

/** Which column each card belongs to: that of the agent, or of the stage, that it is linked to most closely. */
function columnsOf(order: readonly SizedMember[], links: readonly Link[], stage: string[], heads: string[]) {
  const rank = new Map<string, number>();
  // The first of several cards with one id wins, as in `rolesOf`.
  order.forEach(({ id }, index) => rank.has(id) || rank.set(id, index));
  const rankOf = (id: string): number => rank.get(id) ?? 0;
  const roles = rolesOf(order);
  const neighbours = new Map<string, Set<string>>();
  const join = (a: string, b: string): void => {
    if (!neighbours.has(a)) neighbours.set(a, new Set());
    neighbours.get(a)!.add(b);
  };
  for (const [from, to] of links) {
    // Links to cards outside this group, or from a card to itself, would lead the walk nowhere.
    if (from === to || !rank.has(from) || !rank.has(to)) continue;
    join(from, to);
    join(to, from);
  }
  const byRank = (a: string, b: string): number => rankOf(a) - rankOf(b);

  const column = new Map(stage.map((id) => [id, 0]));
  // The first head is the principal, already in column 0 with the stage.
  heads.forEach((id, index) => index > 0 && column.set(id, index));
  const queue = [...stage].sort(byRank).concat(heads.slice(1));
  // A breadth-first walk from all heads at once, so a card goes to the head with the fewest links
  // between. A tool two links from the stage but one from a second agent joins that agent; at
  // equal distance the earlier start in the queue wins.
  for (let id = queue.shift(); id !== undefined; id = queue.shift()) {
    for (const next of [...(neighbours.get(id) ?? [])].sort(byRank)) {
      const role = roles.get(next);
      // Agents have columns of their own, so the walk neither moves them nor passes through them.
      // Annotations are placed later by `followNearest`.
      if (column.has(next) || role === 'agent' || role === 'annotation') continue;
      column.set(next, column.get(id)!);
      queue.push(next);
    }
  }
  return column;
}

/**
 * Builds each column around its leaders at coordinates of its own, then shifts it to the right of
 * the column before. `stageFrames` gives the arrangement of the first column's leaders; the result
 * starts at 0, 0.
 */
export function plan(
  members: readonly SizedMember[],
  links: readonly Link[],
  principal: string,
  partnerId: string | undefined,
  stageFrames: ReadonlyMap<string, Frame>,
  gap = workbenchGap,
): WorkbenchPlan {
  const order = ordered(members);
  const stageIds = partnerId === undefined ? [principal] : [principal, partnerId];
  // An agent that is the partner already stands on the stage and must not open a second column.
  const others = order.filter((member) => member.role === 'agent' && !stageIds.includes(member.id));
  const heads = [principal, ...others.map((member) => member.id)];
  const column = columnsOf(order, links, stageIds, heads);
  const frames = new Map<string, Frame>();
  let focus = nowhere;
  let stage = nowhere;
  let left = 0;

  heads.forEach((head, index) => {
    const placed = new Map<string, Frame>();
    // Cards that no link reaches fall into the first column.
    const inColumn = order.filter(({ id, role }) => role !== 'annotation' && (column.get(id) ?? 0) === index);
    const leaders = index === 0 ? stageIds : [head];
    for (const member of inColumn) {
      if (!leaders.includes(member.id)) continue;
      placed.set(member.id, (index === 0 && stageFrames.get(member.id)) || { x: 0, y: 0, ...member.size });
    }
    const centre = unionAll([...placed.values()]) ?? nowhere;
    const rest = inColumn.filter((member) => !leaders.includes(member.id));
    // The sort is stable, so canvas order holds within both groups.
    rest.sort((a, b) => Number(!column.has(a.id)) - Number(!column.has(b.id))); // cards without any link come last

    let tools: Frame | undefined;
    let toolTop = centre.y;
    let shelfTop = centre.y;
    for (const { id, role, size } of rest) {
      if (role === 'tool') {
        const frame = { x: maxX(centre) + gap, y: toolTop, ...size };
        placed.set(id, frame);
        tools = union(tools, frame);
        toolTop = maxY(frame) + gap;
      } else if (role === 'shelf') {
        const frame = { x: centre.x - gap - size.w, y: shelfTop, ...size };
        placed.set(id, frame);
        shelfTop = maxY(frame) + gap;
      }
    }
    // Surfaces need a second pass: the check below must see every tool and shelf, whatever their
    // order in `rest`.
    let top = maxY(centre) + gap;
    for (const { id, role, size } of rest) {
      if (!onStage(role)) continue;
      let frame: Frame = { x: centre.x, y: top, ...size };
      // Taken frames are widened by half a gap, so a near miss counts as a clash too.
      const inTheWay = () => [...placed.values()].find((taken) => intersects(inset(taken, -gap / 2, -gap / 2), frame));
      // Each step puts the card a full gap below the one in its way, beyond the widened edge. It
      // therefore only moves down and the loop ends.
      for (let taken = inTheWay(); taken; taken = inTheWay()) frame = { ...frame, y: maxY(taken) + gap };
      placed.set(id, frame);
      top = maxY(frame) + gap;
    }

    const box = unionAll([...placed.values()]) ?? nowhere;
    // Shelves reach left of the leaders, so the column's own left edge, not the leaders', is
    // brought to `left`.
    const shift = left - box.x;
    for (const [id, frame] of placed) frames.set(id, offset(frame, shift, 0));
    if (index === 0) {
      stage = offset(centre, shift, 0);
      // Shelves and the surfaces below are left out, so they do not push the camera away from the
      // stage.
      focus = tools ? union(stage, offset(tools, shift, 0)) : stage;
    }
    left = maxX(box) + shift + 3 * gap;
  });

  // Must follow the loop, since annotations need the final place of their card, and precede the
  // union, so that they count in the block's size.
  followNearest(members, frames);
  const all = unionAll([...frames.values()]);
  if (!all) return { frames, size: { w: 0, h: 0 }, focus: nowhere, stage: nowhere };
  // An annotation above its card can reach past the top; a label at -40 moves everything down by
  // 40.
  const home = (frame: Frame): Frame => offset(frame, -all.x, -all.y);
  return {
    frames: new Map([...frames].map(([id, frame]) => [id, home(frame)])),
    size: { w: all.w, h: all.h },
    focus: home(focus),
    stage: home(stage),
  };
}

/** Texts and drawings on the board move with the card that they lay beside. */
function followNearest(members: readonly SizedMember[], frames: Map<string, Frame>): void {
  const cards = members.filter((member) => member.role !== 'annotation' && frames.has(member.id));
  for (const { id, role, frame } of members) {
    if (role !== 'annotation') continue;
    const centre = { x: midX(frame), y: midY(frame) };
    let nearest: SizedMember | undefined;
    for (const card of cards) {
      // Compares old places, where the annotation was laid. At equal distance the earlier card in
      // `members` keeps it.
      if (!nearest || distanceTo(card.frame, centre) < distanceTo(nearest.frame, centre)) nearest = card;
    }
    if (!nearest) continue;
    const moved = frames.get(nearest.id)!;
    // The same move as the card's: if that goes from 700 to 1800, a label at 710 goes to 1810.
    frames.set(id, offset(frame, moved.x - nearest.frame.x, moved.y - nearest.frame.y));
  }
}

function principalOf(
  members: readonly WorkbenchMember[],
  links: readonly Link[],
  wanted: readonly (string | undefined)[],
): string | undefined {
  const roles = rolesOf(members);
  // A wish may name a tool or shelf too, and the earlier wish wins; only annotations and unknown
  // ids are passed over.
  const asked = wanted.find((id) => id !== undefined && roles.has(id) && roles.get(id) !== 'annotation');
  if (asked) return asked;
  let best: { id: string; count: number } | undefined;
  for (const { id, role } of ordered(members)) {
    if (!onStage(role)) continue;
    const count = links.filter(([from, to]) => from === id || to === id).length;
    // Strictly more links are needed, so a tie stays with the card farthest left.
    if (!best || count > best.count) best = { id, count };
  }
  return best?.id;
}

/** `area` is the reading area in screen pixels; `recent` names cards, the most recently used first. */
export function workbenchTable(
  members: readonly WorkbenchMember[],
  links: readonly Link[],
  lead: string | undefined,
  hint: string | undefined,
  recent: readonly string[],
  area: Frame,
  others: readonly Frame[],
): WorkbenchTable | undefined {
  const principal = principalOf(members, links, [lead, hint]);
  if (principal === undefined) return undefined;
  const sized = members.map((member) => ({ ...member, size: tableSize(member, area) }));
  const companion = partner(principal, sized, links, recent);
  const stageIds = companion === undefined ? [principal] : [principal, companion];
  const stageItems = stageIds.map((id) => sized.find((member) => member.id === id)!);

  const near = new Set(stageIds.flatMap((id) => [...linkedTo(id, links)]));
  const tools = sized.filter((member) => member.role === 'tool' && near.has(member.id));
  // Tools stack in one column, so the widest decides the room to keep free.
  const reserve = Math.max(0, ...tools.map((member) => member.size.w));
  const narrow =
    reserve > 0 ? tiles(stageItems, principal, { w: area.w - reserve - 2 * TILE_GAP, h: area.h }) : undefined;
  // The narrower stage is taken only if it still shows at full zoom; otherwise it gets the whole
  // width, and the tools may lie outside the view. With a tool 600 wide, an area of 1600 leaves
  // 960.
  const stagePlan = narrow && narrow.zoom >= 1 ? narrow : tiles(stageItems, principal, area);
  if (!stagePlan) return undefined;

  const table = plan(sized, links, principal, companion, stagePlan.frames);
  const home = unionAll(members.map((member) => member.frame))!;
  const block = place(table.size, table.size, home, others);
  const zoom = Math.min(1, stagePlan.zoom);
  // The spare pixel absorbs rounding of the tile sizes, which could otherwise drop the tools from
  // view.
  const fits = table.focus.w * zoom <= area.w + 1 && table.focus.h * zoom <= area.h + 1;
  const target = offset(fits ? table.focus : table.stage, block.x, block.y);
  // Never above the stage's own zoom, and lowered further if the target would not fit. Below 0.2
  // it stops, and `standardCamera` then shows a tall target from its top.
  const scale = Math.max(0.2, Math.min(zoom, area.w / target.w, area.h / target.h));
  return {
    shown: new Map([...table.frames].map(([id, frame]) => [id, offset(frame, block.x, block.y)])),
    camera: standardCamera(target, scale, area),
    principal,
  };
}
