import type { Board } from '../canvas/board.ts';
import type { CardView } from '../cards/card.ts';
import { currentSheet } from '../ui/sheet.ts';
import type { Parts } from './parts.ts';

/** Where the keyboard goes when whoever had it has gone: to the card in use, else to the canvas. */
export function keyboardHome({ canvas }: Parts<'canvas'>): void {
  const { current: board, viewport } = canvas;
  const card = board?.cards.get(board.chosen.activeId ?? '');
  if (card) canvas.focusCard(card);
  else viewport.focus({ preventScroll: true });
}

/** Where the person was when the page before this one closed, or the only terminal. */
export function lastCard(board: Board, { lastView }: Parts<'lastView'>): CardView | undefined {
  const { terminals } = board;
  return board.cards.get(lastView.card(board.id) ?? '') ?? (terminals.length === 1 ? terminals[0] : undefined);
}

/** After a start the keyboard is in the tab where it was, unless the person was quicker. The canvas sees to it itself. */
export function goOn(app: Parts<'canvas' | 'lastView'>): void {
  const { canvas } = app;
  const { current: board } = canvas;
  const { activeElement, body } = document;
  if (!board || !canvas.tabsMode || activeElement !== body || currentSheet()) return;
  const card = board.chosen.activeId === null && lastCard(board, app);
  if (card) canvas.focusCard(card);
}
