// At each edge of the window stands one docked card, and each group has one pinned card. A card that comes to a place that
// is taken, by undo, out of the history or with its group, does without; only the person's own choice drives another away.

import { changeNodes, without, type Draft } from './draft.ts';
import type { Node } from './workspace.ts';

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
