// Standard mode lays a card, a selection or a group out to be read: the cards move into tiles near where they stood, and
// the camera goes there. The same gesture again brings cards and camera back, digit for digit.
//
// That works only while the mode is still: every card exactly at the frame that the mode gave it, and the camera too.
// Frames are rounded before they are sent, never after; any rounding on their way would end every mode at once.
import type { Camera, Frame, Node } from '../../shared/workspace.ts';
import { isFoldedAway, shownFrame } from '../../shared/folders.ts';
import { isAttachment, readingArea, companionSize, screenKind, workbenchRole } from '../geometry/card-reading.ts';
import { pinnedCard } from '../geometry/group-summaries.ts';
import { roundFrame } from '../geometry/resize.ts';
import { sameFrame, unionAll } from '../geometry/rects.ts';
import { maxCards, type ScreenItem } from '../geometry/screen-tiles.ts';
import { standardCamera, standardLayout } from '../geometry/standard-layout.ts';
import { minCards, workbenchTable, type Link, type WorkbenchMember } from '../geometry/workbench.ts';
import { has } from '../features.ts';
import type { Board } from './board.ts';
import { clampZoom } from './camera.ts';
import type { Canvas } from './canvas.ts';
import { arrive } from './motion.ts';
import { onDevicePixels } from './view-camera.ts';

/** The first click of a double click has changed the selection: the one from before it counts for this long. */
const DOUBLE_CLICK_MS = 800;

/**
 * One layout that can be undone, kept in `board.standard`. `before` and `camera` are the way back;
 * `shown` and `standard` are what `isStill` compares with the present to decide whether going back
 * is still allowed.
 */
export interface StandardEntry {
  /** Where each card stood before, in canvas units. */
  before: Map<string, Frame>;
  /**
   * The rounded frames exactly as they were sent in the move, so that comparing them later can
   * succeed.
   */
  shown: Map<string, Frame>;
  /**
   * The camera to return to. When this mode absorbed an older one, it is the older mode's camera,
   * not the one in use just before.
   */
  camera: Camera;
  /** The camera that the mode set. */
  standard: Camera;
  /**
   * Null when no card leads. `refit` hands it to the layout again, so the same card keeps the
   * lead.
   */
  lead: string | null;
  workbench: boolean;
}

/**
 * Half a unit of pan and 0.0001 of zoom still count as the same: x 100 against 100.4 matches, 100
 * against 100.6 does not.
 */
function sameCam(a: Camera, b: Camera): boolean {
  return Math.abs(a.x - b.x) <= 0.5 && Math.abs(a.y - b.y) <= 0.5 && Math.abs(a.zoom - b.zoom) <= 1e-4;
}

const roundedFrames = (frames: ReadonlyMap<string, Frame>): Map<string, Frame> =>
  new Map([...frames].map(([id, frame]) => [id, roundFrame(frame)]));

/**
 * The modes themselves live on each board, in `board.standard`; this class holds just the latest
 * click selection and a node index. Each gesture first tries `restore` and lays cards out only if
 * that fails, through `enter` or `enterWorkbench`, which both finish in `go`.
 */
export class StandardMode {
  private readonly canvas: Canvas;
  /** The selection when the pointer went down for the latest single click. */
  clickSelection: { ids: readonly string[]; time: number } | null = null;
  /** "Organizar para leitura", for more cards than the tiles take. */
  reading: ((ids: readonly string[]) => void) | null = null;
  private nodes = new Map<string, Node>();
  private nodesOf: unknown;

  constructor(canvas: Canvas) {
    this.canvas = canvas;
  }

  get area(): Frame {
    return readingArea(this.canvas.canvasArea);
  }

  get companionSize() {
    return companionSize(this.area);
  }

  /**
   * Asks only modes that are still, so an entry whose cards or camera have since moved does not
   * count, even while it remains in the map.
   */
  isInStandardMode(id: string): boolean {
    return this.still().some((entry) => entry.shown.has(id));
  }

  ids(): string[] {
    return [...new Set(this.still().flatMap((entry) => [...entry.shown.keys()]))];
  }

  /** Where the cards of standard mode rest on the canvas. */
  resting(): Record<string, Frame> {
    // The frames are copied, so a caller that changes the result cannot alter the way back.
    const frames = this.still().flatMap((entry) => [...entry.before]);
    return Object.fromEntries(frames.map(([id, frame]) => [id, { ...frame }]));
  }

  toggle(id: string): void {
    const board = this.canvas.current;
    const card = board?.cards.get(id);
    if (!board || !card) return;
    // A card that is away from the canvas is only put back; the gesture ends there and no layout
    // starts.
    if (this.canvas.focus.isAway(id)) return this.canvas.focus.putBackCard(card);
    // Has to come before the members are worked out: any still mode that shows this card is
    // undone, whatever the selection is now.
    if (this.restore(board, id)) return;
    const members = this.members(board, id);
    if (this.wantsWorkbench(board, members)) this.enterWorkbench(board, members, id);
    else this.enter(board, members, id);
  }

  formatSelection(ids?: readonly string[], lead: string | null = null): void {
    const board = this.canvas.current;
    if (!board) return;
    const cards = this.onCanvas(board, ids ?? [...board.selection]);
    const [first] = cards;
    if (first === undefined) return;
    // A single card takes the path of `toggle`, which may still widen it to the selection of a
    // recent click.
    if (cards.length === 1) return this.toggle(first);
    const workbench = this.wantsWorkbench(board, cards);
    // Too many cards for tiles go to `reading` if it is set, unless they make a workbench. Without
    // that handler they are laid out here after all.
    if (cards.length > maxCards && this.reading && !workbench) return this.reading(cards);
    // Passing the cards demands exactly the same set. With a and b in a mode and a, b and c
    // selected, nothing is restored; the new layout absorbs the old mode instead.
    if (this.restore(board, first, cards)) return;
    // A lead that is not among the cards is dropped. Tiles then fall back on `leadCard`, but only
    // up to `maxCards`; a workbench gets null and picks its own principal.
    const named = lead !== null && cards.includes(lead) ? lead : null;
    if (workbench) this.enterWorkbench(board, cards, named);
    else this.enter(board, cards, named ?? (cards.length <= maxCards ? this.leadCard(board, cards) : null));
  }

  toggleGroup(group: string, select = true): void {
    const board = this.canvas.current;
    const members = board?.members(group) ?? [];
    const [first] = members;
    if (!board || first === undefined) return;
    // The group is selected before the layout because `selectMembers` keeps a group selected only
    // if it already is.
    if (select && board.selectedGroup !== group) {
      board.select(board.groupOnCanvas(group), group);
      this.canvas.planTerminals();
      this.canvas.hooks.changed();
    }
    const pinned = has('groupPin') ? pinnedCard(board.store.view.nodes, group) : null;
    // A larger group goes through one of its cards: `toggle` finds the others in the selection,
    // and undoes the mode if that card is already in one.
    if (members.length <= maxCards) this.formatSelection(members, pinned);
    else this.toggle(pinned !== null && members.includes(pinned) ? pinned : first);
  }

  /** The card alone, to be read, with the keyboard. */
  open(id: string): void {
    const board = this.canvas.current;
    const card = board?.cards.get(id);
    if (!board || !card) return;
    const { focus } = this.canvas;
    if (focus.liftedId && focus.liftedId !== id) focus.putBack(false);
    this.canvas.select([id]);
    // Without this, an earlier selection of several cards could still be within its 800 ms, and
    // `toggle` would lay all of them out instead of this one.
    this.clickSelection = null;
    // Toggling a card that is already in a still mode would undo the mode, so it is then only
    // focused.
    if (!focus.isLifted(id) && !this.isInStandardMode(id)) this.toggle(id);
    this.canvas.focusCard(card);
  }

  /** Lays the mode on screen out again, for the free area of now. */
  refit(): void {
    const board = this.canvas.current;
    if (!board) return;
    const found = [...board.standard].find(([, entry]) => !entry.workbench && this.isStill(board, entry));
    if (!found) return;
    const [key, entry] = found;
    // The layout starts from where the cards stood before the mode, not from their present tiles,
    // so repeated refits do not build on each other.
    const items = this.items(board, entry.before);
    const others = this.others(board, new Set(entry.before.keys()));
    const layout = standardLayout(items, entry.lead ?? undefined, this.area, others);
    const shown = roundedFrames(layout.shown);
    this.apply(board, shown);
    const standard = this.cameraFor(shown, layout.zoom);
    this.canvas.animateCamera(standard);
    // `before` and `camera` carry over, so going back still leads to the original places. The new
    // frames and camera must be recorded, or `isStill` would fail at once.
    board.standard.set(key, { ...entry, shown, standard });
    this.canvas.hooks.changed();
  }

  private enter(board: Board, members: readonly string[], lead: string | null): void {
    const before = new Map<string, Frame>();
    for (const id of members) {
      const frame = this.frameOf(board, id);
      if (frame) before.set(id, { ...frame });
    }
    if (before.size === 0) return;
    // Runs before the layout because it rewrites `before`: cards that stand in an older mode's
    // tiles are laid out from their original places.
    const camera = this.absorb(board, before);
    const others = this.others(board, new Set(before.keys()));
    const layout = standardLayout(this.items(board, before), lead ?? undefined, this.area, others);
    const shown = roundedFrames(layout.shown);
    if (members.length > 1) this.selectMembers(board, members, lead);
    const goal = this.cameraFor(shown, layout.zoom);
    this.go(board, lead ?? members[0]!, { before, shown, camera, standard: goal, lead, workbench: false });
  }

  private enterWorkbench(board: Board, members: readonly string[], lead: string | null): void {
    const nodes = members.flatMap((id) => this.node(board, id) ?? []);
    if (nodes.length === 0) return;
    const before = new Map(nodes.map((node) => [node.id, { ...(this.frameOf(board, node.id) ?? node.frame) }]));
    // The older modes are only read here and deleted once a table exists. If `workbenchTable`
    // gives nothing, the method returns with them intact.
    const older = this.absorbable(board, before);
    for (const [, entry] of older) {
      for (const [id, frame] of entry.before) if (before.has(id)) before.set(id, frame);
    }
    const recent = [...board.usedAt]
      .filter(([id]) => before.has(id))
      .sort(([, a], [, b]) => b - a)
      .map(([id]) => id);
    const pinned = nodes.find((node) => node.kind === 'terminal' && node.pinned)?.id;
    const links = board.store.view.connections
      .filter(({ from, to }) => before.has(from) && before.has(to))
      .map(({ from, to }): Link => [from, to]);
    const bench = nodes.map((node): WorkbenchMember => {
      const kind = screenKind(node);
      const frame = before.get(node.id)!;
      return {
        id: node.id,
        kind,
        role: workbenchRole(node),
        frame,
        panel: kind === 'panel',
        attachment: isAttachment(node),
      };
    });
    const others = this.others(board, new Set(before.keys()));
    const table = workbenchTable(bench, links, lead ?? undefined, recent[0] ?? pinned, recent, this.area, others);
    if (!table) return;
    // The last absorbed mode decides the camera to go back to; with none, it is the one the view
    // is heading for.
    const camera = older.at(-1)?.[1].camera ?? { ...this.canvas.cameraGoal };
    for (const [key] of older) board.standard.delete(key);
    const group = this.wholeGroup(board, members);
    if (group !== null) {
      board.select(members, group, table.principal);
      this.canvas.planTerminals();
    }
    const shown = roundedFrames(table.shown);
    const standard = screenCamera(table.camera);
    this.go(board, table.principal, { before, shown, camera, standard, lead: table.principal, workbench: true });
  }

  private go(board: Board, key: string, entry: StandardEntry): void {
    const moved = this.apply(board, entry.shown);
    this.canvas.animateCamera(entry.standard);
    // If no card moved and the camera stays within tolerance, there is nothing to undo and no mode
    // is recorded.
    if (moved || !sameCam(entry.standard, entry.camera)) board.standard.set(key, entry);
    this.canvas.hooks.changed();
  }

  private restore(board: Board, id: string, members?: readonly string[]): boolean {
    // Modes that were disturbed are forgotten first, so that old frames can never be put back over
    // later changes by hand.
    for (const [key, entry] of board.standard) if (!this.isStill(board, entry)) board.standard.delete(key);
    for (const [key, entry] of board.standard) {
      if (!entry.shown.has(id)) continue;
      // Equal size plus every member present means the same set; the order does not matter.
      if (members && (members.length !== entry.shown.size || !members.every((member) => entry.shown.has(member)))) {
        continue;
      }
      board.standard.delete(key);
      this.apply(board, entry.before);
      this.canvas.animateCamera(entry.camera);
      this.canvas.hooks.changed();
      return true;
    }
    return false;
  }

  /** Still modes whose cards all take part in the new one: going back from it leads to before them. */
  private absorbable(board: Board, before: ReadonlyMap<string, Frame>): [string, StandardEntry][] {
    return [...board.standard].filter(
      ([, entry]) => this.isStill(board, entry) && [...entry.shown.keys()].every((id) => before.has(id)),
    );
  }

  /** Answers the camera to go back to: where the view is heading, since the first click may have sent it to the group. */
  private absorb(board: Board, before: Map<string, Frame>): Camera {
    let camera: Camera = { ...this.canvas.cameraGoal };
    for (const [key, entry] of this.absorbable(board, before)) {
      // Say a card stood at x=100 and a mode moved it to 300. `before` arrives with 300 and is set
      // back to 100, so leaving the new mode skips the tile in between.
      for (const [id, frame] of entry.before) before.set(id, frame);
      camera = entry.camera;
      board.standard.delete(key);
    }
    return camera;
  }

  private apply(board: Board, frames: ReadonlyMap<string, Frame>): boolean {
    const from = new Map<string, Frame>();
    const moves: { node: string; frame: Frame }[] = [];
    for (const [id, frame] of frames) {
      const now = this.frameOf(board, id);
      const card = board.cards.get(id);
      // Cards already in place are left out. If none remain, no move is sent and the answer is
      // false.
      if (!now || !card || sameFrame(now, frame)) continue;
      moves.push({ node: id, frame });
      // Copied before the intent goes out, since handling it may change the card's frame, and the
      // animation needs the old one.
      from.set(id, { ...card.frame });
    }
    if (moves.length === 0) return false;
    this.canvas.hooks.intent(board, { kind: 'moveNodes', moves });
    for (const [id, old] of from) {
      const card = board.cards.get(id);
      // Animates only cards that already have their new frame when the intent returns.
      if (card && sameFrame(card.frame, frames.get(id)!)) arrive(card.el, old, card.frame);
    }
    board.drawOverlays();
    return true;
  }

  private isStill(board: Board, entry: StandardEntry): boolean {
    // For the board on screen the camera's goal counts, so a second gesture during the animation
    // still finds the mode still.
    const cam = board === this.canvas.current ? this.canvas.cameraGoal : board.cam;
    if (!sameCam(cam, entry.standard)) return false;
    return [...entry.shown].every(([id, frame]) => {
      const now = this.frameOf(board, id);
      return now !== undefined && sameFrame(now, frame);
    });
  }

  private still(): StandardEntry[] {
    const board = this.canvas.current;
    return board ? [...board.standard.values()].filter((entry) => this.isStill(board, entry)) : [];
  }

  private members(board: Board, id: string): readonly string[] {
    const clicked = this.clickSelection;
    const recent = clicked && performance.now() - clicked.time < DOUBLE_CLICK_MS ? clicked.ids : [];
    // The selection from before a recent click is tried first, then the present one. Either counts
    // only if it has several cards on the canvas, this one included; otherwise the card stands
    // alone.
    for (const ids of [recent, [...board.selection]]) {
      const cards = this.onCanvas(board, ids);
      if (cards.length > 1 && cards.includes(id)) return cards;
    }
    return [id];
  }

  private leadCard(board: Board, cards: readonly string[]): string | null {
    const nodes = cards.flatMap((id) => this.node(board, id) ?? []);
    // Each rule searches all the cards before the next is tried, so a pinned terminal wins over a
    // maestro that comes earlier in the list. The board's primary card is the last resort.
    const lead =
      nodes.find((node) => node.kind === 'terminal' && node.pinned) ??
      nodes.find((node) => node.terminal?.maestro) ??
      nodes.find((node) => node.terminal?.chat);
    if (lead) return lead.id;
    return board.primary !== null && cards.includes(board.primary) ? board.primary : null;
  }

  private wantsWorkbench(board: Board, cards: readonly string[]): boolean {
    if (cards.length < minCards || this.wholeGroup(board, cards) === null) return false;
    return cards.some((id) => {
      const node = this.node(board, id);
      const role = node ? workbenchRole(node) : 'shelf';
      return role === 'agent' || role === 'surface';
    });
  }

  private wholeGroup(board: Board, cards: readonly string[]): string | null {
    const group = this.node(board, cards[0] ?? '')?.group ?? null;
    if (group === null) return null;
    // Part of a group is not enough: a and b out of a, b and c give null. An empty list finds no
    // node and gives null too.
    const members = board.groupOnCanvas(group);
    return members.length === cards.length && members.every((id) => cards.includes(id)) ? group : null;
  }

  private selectMembers(board: Board, members: readonly string[], lead: string | null): void {
    const group = this.wholeGroup(board, members);
    board.select(members, group !== null && group === board.selectedGroup ? group : null, lead ?? board.primary);
    this.canvas.planTerminals();
  }

  private items(board: Board, frames: ReadonlyMap<string, Frame>): ScreenItem[] {
    return [...frames].flatMap(([id, frame]) => {
      const node = this.node(board, id);
      return node ? [{ id, kind: screenKind(node), frame }] : [];
    });
  }

  /** What the block must keep clear of. Docked cards count with their places on the canvas. */
  private others(board: Board, skip: ReadonlySet<string>): Frame[] {
    const { view } = board.store;
    // Leaves out the cards being laid out, the lifted card and tabs folded away in a folder.
    return view.nodes
      .filter((node) => !skip.has(node.id) && node.id !== board.liftedId && !isFoldedAway(view, node.id))
      .map((node) => shownFrame(view, node.id) ?? node.frame);
  }

  private onCanvas(board: Board, ids: readonly string[]): string[] {
    return ids.filter((id) => board.cards.has(id) && this.node(board, id) && !this.canvas.focus.isAway(id));
  }

  private frameOf(board: Board, id: string): Frame | undefined {
    return this.node(board, id) && (shownFrame(board.store.view, id) ?? undefined);
  }

  /** The action bar asks on every frame, so the index is made once for each state of the workspace. */
  private node(board: Board, id: string): Node | undefined {
    const { view } = board.store;
    // Compared by identity: the index is rebuilt when `view` is another object, so a change made
    // inside the same object would go unnoticed.
    if (this.nodesOf !== view) {
      this.nodes = new Map(view.nodes.map((node) => [node.id, node]));
      this.nodesOf = view;
    }
    return this.nodes.get(id);
  }

  private cameraFor(shown: ReadonlyMap<string, Frame>, zoom: number): Camera {
    // Needs at least one frame, as the union of none has no value to work with.
    return screenCamera(standardCamera(unionAll([...shown.values()])!, zoom, this.area));
  }
}

/** From the canvas point at the view's corner to the window's camera, on whole device pixels. */
function screenCamera(camera: Camera): Camera {
  // The zoom is clamped first because the offsets depend on it. A corner at (100, 50) with zoom 2
  // gives (-200, -100) before the snap to device pixels.
  const zoom = clampZoom(camera.zoom);
  return { x: onDevicePixels(-camera.x * zoom), y: onDevicePixels(-camera.y * zoom), zoom };
}
