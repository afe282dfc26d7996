/*
 * Fills the table of card kinds from which the boards make their cards. Each kind has `shows`,
 * which decides from the node and the features whether it is shown, and `create`, which makes its
 * view. Cards that can be written in also get functions that turn their text into an intent and
 * hand it to the board. Features are asked for at each call, so a later change counts at the next
 * render.
 */
import type { Node, Size } from '../../shared/workspace.ts';
import { FileCard } from '../attachments/card.ts';
import { has } from '../base/features.ts';
import type { TextKeeper } from '../board-items/bare-card.ts';
import { DrawingCard } from '../board-items/drawing-card.ts';
import { TextCard } from '../board-items/text-card.ts';
import type { Board } from '../canvas/board.ts';
import { cardKinds } from '../canvas/card-kinds.ts';
import { CardView } from '../cards/card.ts';
import { NoteCard } from '../notes/card.ts';
import { TerminalCard } from '../terminals/card.ts';
import type { WrittenIntent } from '../workspaces/store.ts';

/** Tells the boards which kinds of cards this window shows. Called once, before the first board is made. */
export function installCards(): void {
  cardKinds.set('terminal', {
    shows: () => true,
    create: (node, board) => {
      const card = new TerminalCard(node, board.id);
      // `onTouch` is looked up at the moment of typing, so it may be set after the card is made.
      card.onTyped = () => board.onTouch?.(node.id);
      // A card made when the engine is already ready has to be told here.
      if (board.isEngineReady) card.setEngine(true);
      return card;
    },
  });
  // These load after the start: until then they show their tab.
  cardKinds.set('fileTree', { shows: () => has('files'), create: (node) => new CardView(node) });
  cardKinds.set('draw', { shows: () => has('draw'), create: (node) => new CardView(node) });
  // Needs both the node's own data and the feature; a node without `browser` data is not shown
  // even with portals on.
  const isPortal = (node: Node): boolean => node.browser !== undefined && has('portals');
  cardKinds.set('browser', { shows: isPortal, create: (node) => new CardView(node) });
  const isCloud = (node: Node): boolean => node.cloud !== undefined && has('cloud');
  cardKinds.set('cloud', { shows: isCloud, create: (node) => new CardView(node) });
  cardKinds.set('note', {
    shows: () => true,
    // `on` goes along with the text, so the board knows what the note was written on.
    create: (node, board) =>
      new NoteCard(node, (text, on) => board.keepWritten({ kind: 'setNoteText', node: node.id, text }, [on])),
  });
  cardKinds.set('file', {
    shows: (node) => node.file !== undefined && has('attachments'),
    create: (node, board) => new FileCard(node, board.id),
  });
  cardKinds.set('text', {
    shows: (node) => node.text !== undefined && has('board'),
    create: (node, board) =>
      new TextCard(
        node,
        keeperOn(board, (text, size) => {
          // The frame is taken from the card as it is now, since it may have moved after `create`
          // ran; `node` is only the fallback. The new size replaces just the fields that it
          // carries.
          const { frame } = board.cards.get(node.id) ?? node;
          return { kind: 'setText', node: node.id, text, frame: { ...frame, ...size } };
        }),
      ),
  });
  cardKinds.set('drawing', {
    shows: (node) => node.drawing !== undefined && has('board'),
    create: (node, board) =>
      new DrawingCard(
        node,
        keeperOn(board, (text) => ({ kind: 'setDrawing', nodes: [node.id], text })),
      ),
  });
}

/**
 * Joins a card's text to its board. It stands below its use, which works because it is called only
 * when a card is created, after the module has loaded.
 */
const keeperOn = (board: Board, intent: (text: string, size: Size) => WrittenIntent): TextKeeper => ({
  // A null text means that nothing is being written any more, so the board's pending intent is
  // cleared.
  writing: (text, size) => board.setWriting(text === null ? null : intent(text, size)),
  written: (text, size) => void board.keepWritten(intent(text, size)),
});
