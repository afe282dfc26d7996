import type { Node, Workspace } from '../../shared/workspace.ts';

/** The cards at the other ends of a card's cables. */
export function joinedCards({ connections, nodes }: Workspace, card: string): Node[] {
  const ends = new Set(connections.flatMap(({ from, to }) => (from === card ? to : to === card ? from : [])));
  return nodes.filter(({ id }) => ends.has(id));
}
