import { cardKinds } from './card-kinds.ts';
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
}
