// Places that one card at a time can hold: an edge of the window, and the pin of its group.
import { changeNode, changeNodes, without, type Draft } from './draft.ts';
import { nodeOf } from './folders.ts';
import type { IntentOf } from './intents.ts';
import type { Node } from './workspace.ts';

/** Whoever held the edge gives it up. */
export function setDock(draft: Draft, { node: id, dock }: IntentOf<'setDock'>): void {
  changeNodes(
    draft,
    (node) => node.id === id || (dock !== null && node.dock?.side === dock.side),
    (node) => (node.id === id && dock ? { ...node, dock } : without(node, 'dock')),
  );
}

/** Only a terminal in a group is pinned; the group's others give the pin up. */
export function setPinned(draft: Draft, { node: id, pinned }: IntentOf<'setPinned'>): void {
  const node = nodeOf(draft, id);
  if (!pinned) return changeNode(draft, id, (held) => without(held, 'pinned'));
  if (node?.kind !== 'terminal' || node.group === null) return;
  changeNodes(
    draft,
    (other) => other.group === node.group,
    (other) => (other.id === id ? { ...other, pinned: true } : without(other, 'pinned')),
  );
}

/** A card that comes back keeps the places that nobody there has taken meanwhile. */
export function withFreePlaces(node: Node, there: readonly Node[]): Node {
  const { dock, pinned, group } = node;
  const docked = dock && there.some((other) => other.dock?.side === dock.side) ? without(node, 'dock') : node;
  return pinned && there.some((other) => other.pinned && other.group === group) ? without(docked, 'pinned') : docked;
}

/** A copy, and a card that goes elsewhere, leave them behind. */
export const withoutPlaces = (node: Node): Node => without(without(node, 'dock'), 'pinned');
