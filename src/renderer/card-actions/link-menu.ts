import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import { decideLink } from '../canvas/gestures/links.ts';
import type { Intents } from '../canvas/intents.ts';
import { placeText } from '../cards/beside-name.ts';
import { cardTraits } from '../cards/kinds.ts';
import { CardIcon, cardIcon } from '../ui/icons/card-icons.ts';
import type { MenuEntry, MenuItem } from '../ui/menu.ts';

/** Cards that this menu links to. (A file tree has cables too, but only of its own making.) */
const isOffered = ({ kind }: Node): boolean => cardTraits(kind).cables === true && kind !== 'fileTree';

/** Cards of the same name, such as the shells of many servers, are told apart by their places. */
function named(node: Node | undefined, nodes: readonly Node[]) {
  const isAlone = nodes.every((other) => other === node || other.title !== node?.title);
  return { label: node?.title || t('Sem título'), hint: (!isAlone && node && placeText(node)) || undefined };
}

/** What the card may be linked to, and what it is linked to. */
export interface CardLinks {
  readonly connect: readonly MenuItem[];
  readonly disconnect: readonly MenuItem[];
  disconnectAll(): void;
}

export function cardLinks(board: Board, node: Node, intents: Intents): CardLinks {
  const { nodes, connections } = board.store.view;
  const cables = connections.filter(({ from, to }) => from === node.id || to === node.id);
  const candidates = nodes.filter((other) => isOffered(other) && decideLink(node, other, connections).ok);
  const connect = (to: Node) => {
    const decision = decideLink(node, to, board.store.view.connections); // the cable may have come meanwhile
    if (!decision.ok) return;
    intents.send(board, { kind: 'connectNodes', from: node.id, to: to.id, connectionKind: decision.kind });
  };
  const disconnect = (ids: string[]) => intents.send(board, { kind: 'disconnect', connections: ids });
  return {
    connect: candidates.map((other) => ({ ...named(other, nodes), run: () => connect(other) })),
    disconnect: cables.map(({ id, from, to }) => {
      const other = nodes.find((one) => one.id === (from === node.id ? to : from));
      return { ...named(other, nodes), run: () => disconnect([id]) };
    }),
    disconnectAll: () => disconnect(cables.map(({ id }) => id)),
  };
}

/** Linking a card to another one without pulling a cable, and taking its cables off. */
export function linkEntries(board: Board, node: Node, intents: Intents): MenuEntry[] {
  if (!cardTraits(node.kind).cables) return [];
  const { connect, disconnect, disconnectAll } = cardLinks(board, node, intents);
  const linkTo: MenuEntry = {
    label: t('Ligar a'),
    icon: cardIcon(CardIcon.link),
    name: 'link-to',
    disabled: connect.length === 0,
    submenu: () => connect,
  };
  if (disconnect.length === 0) return ['separator', linkTo];
  const unlinkFrom: MenuEntry = {
    label: t('Desligar de'),
    icon: cardIcon(CardIcon.unlink),
    name: 'unlink-from',
    submenu: () => [...disconnect, 'separator', { label: t('Todas'), run: disconnectAll }],
  };
  return ['separator', linkTo, unlinkFrom];
}
