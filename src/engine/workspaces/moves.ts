// Cards that go to another workspace: with the whole of their folders, the cables among them, and their running sessions.
// A move can be taken back until it is finished or somebody has changed the cards in their new place. What the engine itself
// notes of them meanwhile, as a shell's folder, comes back with them.

import { randomUUID } from 'node:crypto';
import type { MoveResult } from '../../shared/answers.ts';
import { relayoutArrows } from '../../shared/arrows.ts';
import { draftOf } from '../../shared/draft.ts';
import { nodeOf, setFolders, shownFrame, withFolderMates } from '../../shared/folders.ts';
import { unionAll } from '../../shared/rects.ts';
import { removeNodes } from '../../shared/remove-nodes.ts';
import { withoutPlaces } from '../../shared/single-places.ts';
import { bringTabs, resolvedTabs, savedEntry } from '../../shared/tabs.ts';
import { placeWithoutCanvas } from '../../shared/tabs-placement.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import { told } from '../method.ts';
import { carriedNode, carryOver } from './carry-over.ts';
import type { Ledger } from './ledger.ts';
import { topmost } from './new-nodes.ts';

/** In a workspace that nobody has looked at yet: the window's bars would cover what stands higher. */
const FIRST_PLACE = { x: 0, y: 80 };

/**
 * One workspace before and after a move. Undo hands the pair to carryOver in reverse, together
 * with the workspace as it stands by then.
 */
interface Side {
  readonly before: Workspace;
  readonly after: Workspace;
}

/**
 * `from` is the workspace that the cards left, `to` the one they went to.
 */
interface OpenMove {
  readonly from: Side;
  readonly to: Side;
  /** As they stand in their new place. */
  readonly nodes: readonly Node[];
}

/**
 * Each open move has a random id, which the answer of `move` carries and which `undo` and `finish`
 * take. Open moves are held in memory and not stored.
 */
export class Moves {
  private readonly ledger: Ledger;
  /** A workspace without what is only laid out to be read. */
  private readonly atRest: (id: string) => Workspace;
  private readonly open = new Map<string, OpenMove>();

  constructor(ledger: Ledger, atRest: (id: string) => Workspace) {
    this.ledger = ledger;
    this.atRest = atRest;
    // Neither intent nor step marks the engine's own notes, but also the commits of moves. A
    // move's own commit finds no entry of its own here: `move` adds it after the commit, and
    // `undo` deletes it before.
    ledger.changed.on(({ after, before, intent, step }) => {
      if (intent === null && step === null) this.noted(before, after);
    });
  }

  move(from: string, to: string, ids: readonly string[]): MoveResult {
    const source = this.ledger.get(from).workspace;
    const goal = this.ledger.get(to).workspace;
    // Folder mates join first, so a folder is not torn apart; then ids that the source does not
    // hold drop out.
    const moving = new Set(withFolderMates(source, ids).filter((id) => nodeOf(source, id)));
    // Comparing the objects is enough, since the ledger holds one per workspace and answers with
    // the same one for the same id.
    if (source === goal || moving.size === 0) throw told('refused', 'Não há cartões para mover.');

    const left = draftOf(source);
    removeNodes(left, moving);
    // The cards come from the workspace at rest, so that a layout made for reading does not become
    // their place in the goal.
    const joined = withNodesOf(this.atRest(from), goal, moving);
    const revisions = this.relocate(left, joined);

    const move = randomUUID();
    // These must be the very objects that were committed: `undo` and `noted` compare by identity,
    // and a copy would count as a changed card.
    const nodes = joined.nodes.filter((node) => moving.has(node.id));
    this.open.set(move, { from: { before: source, after: left }, to: { before: goal, after: joined }, nodes });
    // `cut` counts the cables with just one end among the moving cards. With cables A–B and B–C,
    // moving A and B takes the first along and cuts the second, so it is 1.
    return {
      move,
      from: revisions[0]!,
      to: revisions[1]!,
      cards: nodes.length,
      cut: source.connections.filter((cable) => moving.has(cable.from) !== moving.has(cable.to)).length,
      title: nodes.length === 1 ? nodes[0]!.title : '',
      workspace: goal.name,
    };
  }

  /**
   * Refuses as soon as one card is missing from the goal or is another object there than the one
   * remembered. Other cards of the goal may have changed.
   */
  undo(id: string): void {
    const move = this.open.get(id);
    // `find` rather than `get`, so that a workspace that is gone leads to the refusal below and
    // not to the error for a missing one.
    const source = move && this.ledger.find(move.from.before.id)?.workspace;
    const goal = move && this.ledger.find(move.to.before.id)?.workspace;
    const untouched = goal && move.nodes.every((node) => nodeOf(goal, node.id) === node);
    if (!source || !untouched) throw told('refused', 'Os cartões mudaram desde então.');
    this.open.delete(id);
    this.relocate(carryOver(goal, move.to.after, move.to.before), carryOver(source, move.from.after, move.from.before));
  }

  /**
   * Drops the way back; the cards stay where they are.
   */
  finish(id: string): void {
    this.open.delete(id);
  }

  finishAll(): void {
    this.open.clear();
  }

  /**
   * Takes the engine's notes into the open moves. When a shell's folder changes, the card becomes
   * a new object; remembering that one keeps the identity check in `undo` true, and the change is
   * carried to the card as it stood in the source.
   */
  private noted(before: Workspace, after: Workspace): void {
    for (const [id, { from, nodes, to }] of this.open) {
      if (to.before.id !== after.id) continue;
      const news = new Map<string, readonly [Node, Node]>();
      for (const node of nodes) {
        const next = nodeOf(after, node.id);
        // The card must have been the remembered one until this change. One that somebody altered
        // earlier is not taken up, so its move stays refused.
        if (next && next !== node && nodeOf(before, node.id) === node) news.set(node.id, [node, next]);
      }
      if (news.size === 0) continue;
      // The source's card has its own frame, height and group, so the difference between the two
      // objects is carried over, not the goal's card itself.
      const source = from.before.nodes.map((node) => {
        const change = news.get(node.id);
        return change ? carriedNode(node, ...change) : node;
      });
      // Setting a key that the map has already keeps its position, so the loop does not meet this
      // entry again.
      this.open.set(id, {
        from: { ...from, before: { ...from.before, nodes: source } },
        nodes: nodes.map((node) => news.get(node.id)?.[1] ?? node),
        to,
      });
    }
  }

  /**
   * Both workspaces go into one commit: they are stored together or not at all, and the ledger
   * sees that the cards still stand somewhere and does not report them as gone. The order of the
   * arguments is the order of the revisions.
   */
  private relocate(from: Workspace, to: Workspace): number[] {
    const edits = [from, to].map((after) => ({ id: after.id, after }));
    return this.ledger.commit(edits);
  }
}

/** The goal with the moving cards on a free place; a group that moves as a whole stays one. */
function withNodesOf(source: Workspace, goal: Workspace, moving: ReadonlySet<string>): Workspace {
  const joined = draftOf(goal);
  const nodes = source.nodes.filter((node) => moving.has(node.id));
  // Folder cards count with the frame they are shown in. There is at least one card, as `move`
  // refuses an empty set.
  const box = unionAll(nodes.map((node) => shownFrame(source, node.id)!))!;
  const place = goal.nodes.length === 0 ? FIRST_PLACE : placeWithoutCanvas(goal, box, null);
  // One shift for all, so distances stay. With the box at 500, 300 and the place at 0, 80, a card
  // at 520, 340 lands at 20, 120.
  const shifted = <T extends { x: number; y: number }>(at: T): T => ({
    ...at,
    x: at.x + place.x - box.x,
    y: at.y + place.y - box.y,
  });
  // Groups that leave a card behind. Their moving cards lose the group, or it would exist in both
  // workspaces.
  const split = new Set(source.nodes.filter((node) => !moving.has(node.id)).map((node) => node.group));
  // Keeps the stacking among the cards: heights 4 and 7 above a base of 10 become 10 and 13.
  const [base, lowest] = [topmost(joined), Math.min(...nodes.map((node) => node.z))];
  for (const node of nodes) {
    const group = split.has(node.group) ? null : node.group;
    const pinned = group !== null && node.pinned && { pinned: node.pinned }; // the whole group comes along
    const frame = shifted(node.frame);
    joined.nodes.push({ ...withoutPlaces(node), ...pinned, group, frame, z: base + node.z - lowest });
    if (group !== null && source.groups[group]) joined.groups = { ...joined.groups, [group]: source.groups[group] };
  }
  for (const group of new Set(nodes.map((node) => node.group))) {
    if (group === null || split.has(group) || !savedEntry(source, group)) continue;
    bringTabs(joined, group, resolvedTabs(source, group));
  }
  const cables = source.connections.filter((cable) => moving.has(cable.from) && moving.has(cable.to));
  if (cables.length > 0) joined.connections = [...joined.connections, ...cables];
  // Looking at the open card is enough, because the mates of a folder move together.
  const folders = Object.entries(source.folders ?? {}).flatMap(([key, folder]) => {
    if (!moving.has(folder.active)) return [];
    const { frame, anchor } = folder;
    return [[key, { ...folder, frame: shifted(frame), ...(anchor && { anchor: shifted(anchor) }) }] as const];
  });
  if (folders.length > 0) setFolders(joined, { ...joined.folders, ...Object.fromEntries(folders) });
  // Last, once cards, cables and folders have their places, since arrows follow the cards they are
  // bound to.
  relayoutArrows(joined);
  return joined;
}
