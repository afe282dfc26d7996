// What standard mode reads of a board: its cards, where they rest, and which of them belong together.

import { isFoldedAway, shownFrame } from '../../../shared/folders.ts';
import type { Frame, Node, Workspace } from '../../../shared/workspace.ts';
import { screenKind } from '../../geometry/card-reading.ts';
import type { ScreenItem } from '../../geometry/screen-tiles.ts';
import type { Board } from '../board.ts';

/** The action bar asks on every frame, so the index is made once for each state of the workspace. */
const indexes = new WeakMap<Workspace, ReadonlyMap<string, Node>>();

export function nodeOn({ store: { view } }: Board, id: string): Node | undefined {
  let nodes = indexes.get(view);
  if (!nodes) indexes.set(view, (nodes = new Map(view.nodes.map((node) => [node.id, node]))));
  return nodes.get(id);
}

export function frameOf(board: Board, id: string): Frame | undefined {
  return nodeOn(board, id) && shownFrame(board.store.view, id);
}

/** The cards as the tiles take them. */
export function screenItems(board: Board, frames: ReadonlyMap<string, Frame>): ScreenItem[] {
  return [...frames].flatMap(([id, frame]) => {
    const node = nodeOn(board, id);
    return node ? [{ id, kind: screenKind(node), frame }] : [];
  });
}

/** What the block must keep clear of. Docked cards count with their places on the canvas. */
export function otherFrames(board: Board, skip: ReadonlyMap<string, unknown>): Frame[] {
  const { view } = board.store;
  return view.nodes
    .filter((node) => !skip.has(node.id) && node.id !== board.away.liftedId && !isFoldedAway(view, node.id))
    .map((node) => shownFrame(view, node.id) ?? node.frame);
}

/** The group that these cards are, when they are all of it. */
export function wholeGroup(board: Board, cards: readonly string[]): string | null {
  const group = nodeOn(board, cards[0] ?? '')?.group ?? null;
  if (group === null) return null;
  const members = board.groupOnCanvas(group);
  return members.length === cards.length && members.every((id) => cards.includes(id)) ? group : null;
}

/** The card that the others are laid out around. */
export function leadCard(board: Board, cards: readonly string[]): string | null {
  const nodes = cards.flatMap((id) => nodeOn(board, id) ?? []);
  const lead =
    nodes.find((node) => node.kind === 'terminal' && node.pinned) ??
    nodes.find((node) => node.terminal?.maestro) ??
    nodes.find((node) => node.terminal?.chat);
  if (lead) return lead.id;
  return board.chosen.primary !== null && cards.includes(board.chosen.primary) ? board.chosen.primary : null;
}
