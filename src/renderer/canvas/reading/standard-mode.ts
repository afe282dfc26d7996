// Standard mode lays a card, a selection or a group out to be read: the cards move into tiles near where they stood, and
// the camera goes there. The same gesture again brings cards and camera back, digit for digit.

import { companionSize } from '../../../shared/beside.ts';
import type { Camera, Frame } from '../../../shared/workspace.ts';
import { has } from '../../base/features.ts';
import type { CardView } from '../../cards/card.ts';
import { clampZoom, visibleRect } from '../../geometry/camera.ts';
import { readingArea } from '../../geometry/card-reading.ts';
import { pinnedCard } from '../../geometry/group-summaries.ts';
import { containsPoint, midX, midY, sameFrame, unionAll } from '../../geometry/rects.ts';
import { roundFrame } from '../../geometry/resize.ts';
import { maxCards } from '../../geometry/screen-tiles.ts';
import { standardCamera, standardLayout } from '../../geometry/standard-layout.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';
import { arrive } from '../motion.ts';
import { onDevicePixels } from '../view-camera.ts';
import { frameOf, leadCard, nodeOn, otherFrames, screenItems, wholeGroup } from './standard-cards.ts';
import { sameCam, standAt, type StandardEntry } from './standard-entries.ts';
import { wantsWorkbench, workbenchOf } from './standard-workbench.ts';

/** The first click of a double click has changed the selection: the one from before it counts for this long. */
const DOUBLE_CLICK_MS = 800;

/** Frames are rounded before they are sent, never after; any rounding on their way would end every mode at once. */
const roundedFrames = (frames: ReadonlyMap<string, Frame>): Map<string, Frame> =>
  new Map([...frames].map(([id, frame]) => [id, roundFrame(frame)]));

export class StandardMode {
  private readonly canvas: Canvas;
  /** The selection when the pointer went down for the latest single click. */
  clickSelection: { ids: readonly string[]; time: number } | null = null;
  /** "Organizar para leitura", for more cards than the tiles take. */
  reading: ((ids: readonly string[]) => void) | null = null;

  constructor(canvas: Canvas) {
    this.canvas = canvas;
  }

  get area(): Frame {
    return readingArea(this.canvas.areas.canvasArea);
  }

  get companionSize() {
    return companionSize(this.area);
  }

  isInStandardMode(id: string): boolean {
    return this.still().some((entry) => entry.shown.has(id));
  }

  /** The cards that the person has before them to read. Those of a mode that the view has left are as any others. */
  ids(): string[] {
    const read = this.still().filter((entry) => this.isInView(entry));
    return [...new Set(read.flatMap((entry) => [...entry.shown.keys()]))];
  }

  private isInView({ standard }: StandardEntry): boolean {
    return sameCam(this.canvas.view.goal, standard);
  }

  /** Where the cards of standard mode rest on the canvas. */
  resting(): Record<string, Frame> {
    const frames = this.still().flatMap((entry) => [...entry.before]);
    return Object.fromEntries(frames.map(([id, frame]) => [id, { ...frame }]));
  }

  toggle(id: string): void {
    const board = this.canvas.current;
    const card = board?.cards.get(id);
    if (!board || !card) return;
    if (this.canvas.focus.isAway(id)) return this.canvas.focus.putBackCard(card);
    if (this.restore(board, id)) return;
    const members = this.members(board, id);
    if (wantsWorkbench(board, members)) this.enterWorkbench(board, members, id);
    else this.enter(board, members, id);
  }

  formatSelection(ids?: readonly string[], lead: string | null = null): void {
    const board = this.canvas.current;
    if (!board) return;
    const cards = this.onCanvas(board, ids ?? [...board.chosen.selection]);
    const [first] = cards;
    if (first === undefined) return;
    if (cards.length === 1) return this.toggle(first);
    const workbench = wantsWorkbench(board, cards);
    if (cards.length > maxCards && this.reading && !workbench) return this.reading(cards);
    if (this.restore(board, first, cards)) return;
    const named = lead !== null && cards.includes(lead) ? lead : null;
    if (workbench) this.enterWorkbench(board, cards, named);
    else this.enter(board, cards, named ?? (cards.length <= maxCards ? leadCard(board, cards) : null));
  }

  toggleGroup(group: string, select = true): void {
    const board = this.canvas.current;
    const members = board?.members(group) ?? [];
    const [first] = members;
    if (!board || first === undefined) return;
    if (select && board.chosen.selectedGroup !== group) {
      board.chosen.select(board.groupOnCanvas(group), group);
      this.canvas.planTerminals();
      this.canvas.hooks.changed();
    }
    const pinned = has('groupPin') ? pinnedCard(board.store.view.nodes, group) : null;
    if (members.length <= maxCards) this.formatSelection(members, pinned);
    else this.toggle(pinned !== null && members.includes(pinned) ? pinned : first);
  }

  /** The card alone, to be read, with the keyboard. Lifted or docked it is read where it is. */
  open(id: string): void {
    const board = this.canvas.current;
    const card = board?.cards.get(id);
    if (!board || !card) return;
    const { focus } = this.canvas;
    if (focus.liftedId && focus.liftedId !== id) focus.putBack(false);
    this.canvas.select([id]);
    this.clickSelection = null;
    if (!this.goBackTo(board, card) && !focus.isAway(id)) this.toggle(id);
    this.canvas.focusCard(card);
  }

  /** Shows a card where it stands to be read, if it does: the view of a workbench has room for only some of its cards. */
  goBackTo(board: Board, card: CardView): boolean {
    const [, entry] = board.standard.of(card.id) ?? [];
    if (!entry) return false;
    this.canvas.view.animate(entry.standard);
    if (!this.isSeen(board, card)) this.canvas.moves.bringIn(card.frame);
    return true;
  }

  /** Lays the mode on screen out again, for the free area of now. */
  refit(): void {
    const board = this.canvas.current;
    if (!board) return;
    const found = board.standard.still.find(([, entry]) => !entry.workbench && this.isInView(entry));
    if (!found) return;
    const [key, entry] = found;
    const { shown, zoom } = this.tiles(board, entry.before, entry.lead);
    this.apply(board, shown);
    const standard = this.cameraFor(shown, zoom);
    this.canvas.view.animate(standard);
    board.standard.set(key, { ...entry, shown, standard });
    this.canvas.hooks.changed();
  }

  private enter(board: Board, members: readonly string[], lead: string | null): void {
    const before = new Map<string, Frame>();
    for (const id of members) {
      const frame = frameOf(board, id);
      if (frame) before.set(id, { ...frame });
    }
    if (before.size === 0) return;
    const camera = this.absorb(board, before);
    const { shown, zoom } = this.tiles(board, before, lead);
    if (members.length > 1) this.selectMembers(board, members, lead);
    const goal = this.cameraFor(shown, zoom);
    this.go(board, lead ?? members[0]!, { before, shown, camera, standard: goal, lead, workbench: false });
  }

  private tiles(board: Board, before: ReadonlyMap<string, Frame>, lead: string | null) {
    const others = otherFrames(board, before);
    const { shown, zoom } = standardLayout(screenItems(board, before), lead ?? undefined, this.area, others);
    return { shown: roundedFrames(shown), zoom };
  }

  private enterWorkbench(board: Board, members: readonly string[], lead: string | null): void {
    const nodes = members.flatMap((id) => nodeOn(board, id) ?? []);
    if (nodes.length === 0) return;
    const before = new Map(nodes.map((node) => [node.id, { ...(frameOf(board, node.id) ?? node.frame) }]));
    const older = board.standard.within(before);
    for (const [, entry] of older) {
      for (const [id, frame] of entry.before) if (before.has(id)) before.set(id, frame);
    }
    const table = workbenchOf(board, nodes, before, lead, this.area);
    if (!table) return;
    const camera = older.at(-1)?.[1].camera ?? { ...this.canvas.view.goal };
    for (const [key] of older) board.standard.delete(key);
    const group = wholeGroup(board, members);
    if (group !== null) {
      board.chosen.select(members, group, table.principal);
      this.canvas.planTerminals();
    }
    const shown = roundedFrames(table.shown);
    const standard = screenCamera(table.camera);
    this.go(board, table.principal, { before, shown, camera, standard, lead: table.principal, workbench: true });
  }

  private go(board: Board, key: string, entry: StandardEntry): void {
    const moved = this.apply(board, entry.shown);
    this.canvas.view.animate(entry.standard);
    if (moved || !sameCam(entry.standard, entry.camera)) board.standard.set(key, entry);
    this.canvas.hooks.changed();
  }

  private restore(board: Board, id: string, members?: readonly string[]): boolean {
    const [key, entry] = board.standard.of(id, members) ?? [];
    if (!key || !entry) return false;
    const movedAway = standAt(board, entry.before) && !sameCam(this.canvas.view.goal, entry.standard);
    this.apply(board, entry.before);
    if (!standAt(board, entry.before)) return true; // the change was refused, so the way back stays
    board.standard.delete(key);
    if (movedAway) return false; // the mode had moved only the view, and the person has moved it since
    this.canvas.view.animate(entry.camera);
    this.goOnInView(board);
    this.canvas.hooks.changed();
    return true;
  }

  /** Whoever came from elsewhere to a card and leaves it goes on where they were: nobody types into what they do not see. */
  private goOnInView(board: Board): void {
    const used = board.cards.get(board.chosen.activeId ?? '');
    if (!used || this.isSeen(board, used)) return;
    const latest = [...board.usedAt].toSorted(([, one], [, other]) => other - one);
    const next = latest.flatMap(([id]) => board.cards.get(id) ?? []).find((card) => this.isSeen(board, card));
    if (next) this.canvas.focusCard(next);
  }

  private isSeen(board: Board, { frame, id }: CardView): boolean {
    const view = visibleRect(this.canvas.view.goal, this.canvas.areas.area);
    return board.away.isAway(id) || containsPoint(view, { x: midX(frame), y: midY(frame) });
  }

  /** Answers the camera to go back to: where the view is heading, since the first click may have sent it to the group. */
  private absorb(board: Board, before: Map<string, Frame>): Camera {
    let camera: Camera = { ...this.canvas.view.goal };
    for (const [key, entry] of board.standard.within(before)) {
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
      const now = frameOf(board, id);
      const card = board.cards.get(id);
      if (!now || !card || sameFrame(now, frame)) continue;
      moves.push({ node: id, frame });
      from.set(id, { ...card.frame });
    }
    if (moves.length === 0) return false;
    this.canvas.hooks.intent(board, { kind: 'moveNodes', moves });
    for (const [id, old] of from) {
      const card = board.cards.get(id);
      if (card && sameFrame(card.frame, frames.get(id)!)) arrive(card.el, old, card.frame);
    }
    board.drawOverlays();
    return true;
  }

  private still(): StandardEntry[] {
    const board = this.canvas.current;
    return board ? board.standard.still.map(([, entry]) => entry) : [];
  }

  private members(board: Board, id: string): readonly string[] {
    const clicked = this.clickSelection;
    const recent = clicked && performance.now() - clicked.time < DOUBLE_CLICK_MS ? clicked.ids : [];
    for (const ids of [recent, [...board.chosen.selection]]) {
      const cards = this.onCanvas(board, ids);
      if (cards.length > 1 && cards.includes(id)) return cards;
    }
    return [id];
  }

  private selectMembers(board: Board, members: readonly string[], lead: string | null): void {
    const group = wholeGroup(board, members);
    board.chosen.select(
      members,
      group !== null && group === board.chosen.selectedGroup ? group : null,
      lead ?? board.chosen.primary,
    );
    this.canvas.planTerminals();
  }

  private onCanvas(board: Board, ids: readonly string[]): string[] {
    return ids.filter((id) => board.cards.has(id) && nodeOn(board, id) && !this.canvas.focus.isAway(id));
  }

  private cameraFor(shown: ReadonlyMap<string, Frame>, zoom: number): Camera {
    return screenCamera(standardCamera(unionAll([...shown.values()])!, zoom, this.area));
  }
}

/** From the canvas point at the view's corner to the window's camera, on whole device pixels. */
function screenCamera(camera: Camera): Camera {
  const zoom = clampZoom(camera.zoom);
  return { x: onDevicePixels(-camera.x * zoom), y: onDevicePixels(-camera.y * zoom), zoom };
}
