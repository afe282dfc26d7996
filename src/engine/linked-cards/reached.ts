// The cards that an agent reaches, and how it names them.
import { codingAgent, TRAITS } from '../../shared/coding-agents.ts';
import { isCard, nodeOf } from '../../shared/folders.ts';
import { sameTarget, type Target } from '../../shared/target.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import { joinedCards } from '../workspaces/index.ts';

/**
 * All that the agent of a card can use: what a cable joins to it, and for a Maestro its whole workspace. One on a server needs
 * cables too: whoever runs that server could read everything otherwise.
 */
export const reachedFrom = (workspace: Workspace, card: string): readonly Node[] =>
  isLocalMaestro(nodeOf(workspace, card))
    ? workspace.nodes.filter((node) => node.id !== card && isCard(node))
    : joinedCards(workspace, card);

const isLocalMaestro = (node: Node | undefined): boolean =>
  node?.terminal?.maestro === true && node.terminal.target.kind === 'local';

export const NOTHING = 'no card is joined to yours: the person can pull a cable from another card to this one';

export function found(cards: readonly Node[], id = ''): Node {
  if (cards.length === 0) throw new Error(NOTHING);
  const named = cards.filter((card) => id.length >= 4 && card.id.startsWith(id));
  if (named.length === 1) return named[0]!;
  const names = cards.map((card) => `  ${card.id.slice(0, 8)}  ${kindOf(card)}  ${titleOf(card)}`);
  throw new Error(`none of the cards that you can use has the id "${id}":\n${names.join('\n')}`);
}

/** A path elsewhere than on the reader's own machine names that one too. */
export const pathFor = (reader: Node, target: Target, path: string): string => {
  if (sameTarget(reader.terminal!.target, target)) return path;
  return `${target.kind === 'host' ? target.alias : 'local'}:${path}`;
};

/** As the person tells the card from others: a note without a name shows its first line. */
export const titleOf = ({ title, note }: Node): string =>
  JSON.stringify(title || (note?.text.trim().split('\n')[0] ?? '').slice(0, 60));

export function kindOf({ kind, terminal, fileTree, browser }: Node): string {
  const agent = codingAgent(terminal?.agent);
  if (terminal) return agent ? TRAITS[agent].label : 'shell';
  if (fileTree) return 'folder';
  if (browser) return 'page';
  return kind === 'cloud' ? 'cloud account' : kind;
}

/** Where the card stands, or how it is used. */
export function aboutFor(reader: Node, { kind, terminal, fileTree, browser }: Node): string {
  if (terminal) return pathFor(reader, terminal.target, terminal.directory ?? '~');
  if (fileTree) return pathFor(reader, fileTree.target, fileTree.root);
  if (browser) return 'see "kest portal"';
  return kind === 'cloud' ? 'your gcloud and aws use it' : '';
}
