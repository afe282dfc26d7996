import type { Node } from '../../shared/workspace.ts';
import { has } from '../features.ts';
import { cardKinds } from './card-kinds.ts';
import { CardView } from './card.ts';
import { TerminalCard } from './terminal.ts';

/** Tells the boards which kinds of cards this window shows. Called once, before the first board is made. */
export function installCards(): void {
  cardKinds.set('terminal', {
    shows: () => true,
    create: (node, board) => {
      const card = new TerminalCard(node, board.id);
      card.onTyped = () => board.onTouch?.(node.id);
      if (board.isEngineReady) card.setEngine(true);
      return card;
    },
  });
  // These load after the start: until then they show their tab.
  cardKinds.set('fileTree', { shows: () => has('files'), create: (node) => new CardView(node) });
  const isCloud = (node: Node): boolean => node.cloud !== undefined && has('cloud');
  cardKinds.set('cloud', { shows: isCloud, create: (node) => new CardView(node) });
}
