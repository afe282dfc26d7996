// At each edge of the window stands one docked card, and each group has one pinned card. A card that comes to a place that
// is taken, by undo, out of the history or with its group, does without; only the person's own choice drives another away.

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

/** A copy, and a card that goes elsewhere, leave them behind. */
export const withoutPlaces = (node: Node): Node => without(without(node, 'dock'), 'pinned');

const PLACES = {
  dock: ({ dock }: Node) => dock?.side ?? null,
  pinned: ({ pinned, group }: Node) => (pinned ? group : null),
} as const;

/** `before`: the cards as they were, of which those keep their places that had them already. */
export function keepSinglePlaces(draft: Draft, before: readonly Node[]): void {
  for (const field of ['dock', 'pinned'] as const) {
    const placeOf = PLACES[field];
    const claims = new Map(draft.nodes.flatMap((node) => (placeOf(node) === null ? [] : [[node.id, placeOf(node)]])));
    if (claims.size < 2) continue;
    const holders = new Map<string | null, string>();
    const stayed = before.filter((node) => claims.get(node.id) === placeOf(node)).map((node) => node.id);
    for (const id of [...stayed, ...claims.keys()]) {
      const place = claims.get(id)!;
      if (!holders.has(place)) holders.set(place, id);
    }
    const isLate = ({ id }: Node) => claims.has(id) && holders.get(claims.get(id)!) !== id;
    changeNodes(draft, isLate, (node) => without(node, field));
  }
}
