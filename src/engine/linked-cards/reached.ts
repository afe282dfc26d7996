// The cards that an agent reaches, and how it names them.
import { codingAgent, TRAITS } from '../../shared/coding-agents.ts';
import { isCard, nodeOf } from '../../shared/folders.ts';
import type { Target } from '../../shared/target.ts';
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
  const names = cards.map((card) => `  ${card.id.slice(0, 8)}  ${factsOf(card).name}  ${titleOf(card)}`);
  throw new Error(`none of the cards that you can use has the id "${id}":\n${names.join('\n')}`);
}

export const placeOf = (target: Target, path: string): string =>
  target.kind === 'host' ? `${target.alias}:${path}` : path;

/** As the person tells the card from others: a note without a name shows its first line. */
export const titleOf = ({ title, note }: Node): string =>
  JSON.stringify(title || (note?.text.trim().split('\n')[0] ?? '').slice(0, 60));

/** What the card is, and where it stands or how it is used. */
export function factsOf({ kind, terminal, fileTree, file, browser }: Node): { name: string; about: string } {
  if (terminal) {
    const agent = codingAgent(terminal.agent);
    return { name: agent ? TRAITS[agent].label : 'shell', about: placeOf(terminal.target, terminal.directory ?? '~') };
  }
  if (fileTree) return { name: 'folder', about: placeOf(fileTree.target, fileTree.root) };
  if (file) return { name: 'file', about: '' };
  if (browser) return { name: 'page', about: 'see "kest portal"' };
  if (kind === 'cloud') return { name: 'cloud account', about: 'your gcloud and aws use it' };
  return { name: kind, about: '' };
}
