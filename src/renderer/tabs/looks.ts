/*
 * Turns the stored tabs of a group into what the tab strip draws, reading names from the board's
 * store and states from the host.
 */
import { paneCards } from '../../shared/panes.ts';
import type { TabsEntry } from '../../shared/workspace.ts';
import type { Board } from '../canvas/board.ts';
import type { TabLook } from './chip.ts';
import type { TabsHost } from './host.ts';

/** How the tabs of a group look now, in their order. */
export function tabLooks(host: TabsHost, board: Board, { active, tabs }: TabsEntry): TabLook[] {
  const nodes = new Map(board.store.view.nodes.map((node) => [node.id, node]));
  return tabs.flatMap((tab) => {
    const cards = paneCards(tab);
    const open = active !== undefined && cards.includes(active);
    // A tab is drawn as its active card, else as its first. With tabs [a, b] and [c] and b active,
    // the looks are b with count 2, open, and c with count 1.
    const card = open ? active : cards[0]!;
    const node = nodes.get(card);
    // A tab whose card has no node is left out, so positions here may differ from those in `tabs`.
    if (!node) return [];
    const icon = host.cardIcon(node, board.cards.get(card) ?? null, 15);
    const [status, server] = [host.status(card), host.serverName(node)];
    return [{ card, node, count: cards.length, open, icon, status, server }];
  });
}
