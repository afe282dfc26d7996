import type { Canvas } from '../canvas.ts';

/** The two ways to read cards up close, for whatever is chosen. */
export class ReadingModes {
  private readonly canvas: Canvas;

  constructor(canvas: Canvas) {
    this.canvas = canvas;
  }

  /** Lays the selection out to be read, or the active card; again, and they go back. */
  standard(): void {
    const board = this.canvas.current;
    if (!board) return;
    if (board.chosen.selection.size > 0) this.canvas.standard.formatSelection();
    else if (board.chosen.activeId !== null) this.canvas.standard.toggle(board.chosen.activeId);
  }

  /** The same for the cards of a bar's button, which must not keep the keyboard. */
  format(ids?: readonly string[]): void {
    this.canvas.viewport.focus({ preventScroll: true });
    if (ids) this.canvas.standard.formatSelection(ids);
    else this.standard();
  }

  /** Lifts the one selected card, or the active one, above the canvas; a lifted card goes back first. */
  focus(): void {
    const board = this.canvas.current;
    if (!board) return;
    if (this.canvas.focus.liftedId !== null) return this.canvas.focus.putBack();
    const [only] = board.chosen.selection;
    const card = board.cards.get((board.chosen.selection.size === 1 ? only : board.chosen.activeId) ?? '');
    if (card) this.canvas.focus.toggle(card);
  }
}
