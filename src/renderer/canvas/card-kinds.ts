import type { Node } from '../../shared/workspace.ts';
import type { CardView } from '../cards/card.ts';
import type { Board } from './board.ts';

/** What a board needs to know of a kind of card. */
export interface CardKind {
  /** Whether this window can show the node now: its spec is there, and the engine has the feature. */
  shows(node: Node): boolean;
  create(node: Node, board: Board): CardView;
}

/** By node kind. A node whose kind is not here, or cannot be shown, gets a placeholder until it can. */
export const cardKinds = new Map<string, CardKind>();

export function cardKindOf(node: Node): CardKind | null {
  const kind = cardKinds.get(node.kind);
  return kind?.shows(node) ? kind : null;
}
