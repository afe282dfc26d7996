import { currentSheet } from '../ui/sheet.ts';
import type { Parts } from './parts.ts';

/** Where the keyboard goes when whoever had it has gone: to the card in use, else to the canvas. */
export function keyboardHome({ canvas }: Parts<'canvas'>): void {
  const { current: board, viewport } = canvas;
  const card = board?.cards.get(board.chosen.activeId ?? '');
  if (card) canvas.focusCard(card);
  else viewport.focus({ preventScroll: true });
}

/**
 * After a start the keyboard is in the card where it was, or in the only terminal, unless the person was quicker. They have
 * not used the card yet: what it has to say stays unread.
 */
export function goOn({ canvas, lastView }: Parts<'canvas' | 'lastView'>): void {
  const { current: board } = canvas;
  const { activeElement, body } = document;
  if (!board || board.chosen.activeId !== null || activeElement !== body || currentSheet()) return;
  const { terminals } = board;
  const card = board.cards.get(lastView.card ?? '') ?? (terminals.length === 1 ? terminals[0] : undefined);
  if (!card) return;
  if (canvas.tabsMode) return canvas.focusCard(card);
  canvas.select([card.id]);
  board.chosen.activate(card.id);
  canvas.resume();
}
