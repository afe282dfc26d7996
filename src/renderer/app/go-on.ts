import type { App } from '../app.ts';
import { currentSheet } from '../ui/sheet.ts';

/** After a start the keyboard is in the card where it was, or in the only terminal, unless the person was quicker. */
export function goOn({ canvas, lastView }: App): void {
  const { current: board } = canvas;
  const { activeElement, body } = document;
  if (!board || board.activeId !== null || activeElement !== body || currentSheet()) return;
  const { terminals } = board;
  const card = board.cards.get(lastView.card ?? '') ?? (terminals.length === 1 ? terminals[0] : undefined);
  if (card) canvas.focusCard(card);
}
