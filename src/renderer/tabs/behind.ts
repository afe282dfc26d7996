import { isFoldedAway } from '../../shared/folders.ts';
import { paneCards } from '../../shared/panes.ts';
import { showsTabs } from '../../shared/tabs-reading.ts';
import type { TabPane } from '../../shared/workspace.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { afterPaint } from '../ui/after-paint.ts';

/** What the canvas and its board do behind the tabs: the cards that the panes show are the board's own. */
export class BehindTabs {
  private readonly canvas: Canvas;
  /**
   * Boards that went to the back as tabs. Their terminals keep their size, and so their place in what was scrolled: they
   * will most likely come back as they went.
   */
  private readonly resting = new WeakSet<Board>();
  /** The panes for which the terminals last got their renderers. */
  private planned = '';

  constructor(canvas: Canvas) {
    this.canvas = canvas;
  }

  enter(board: Board): void {
    this.resting.delete(board);
    this.canvas.focus.putBack(false);
    board.chosen.select([]);
    this.switchMode(board, true);
  }

  leave(board: Board): void {
    this.planned = '';
    this.resting.add(board);
    if (this.canvas.current === board || !showsTabs(board.store.view)) this.handBack(board);
    this.switchMode(board, false);
  }

  /** The cards of a board that no longer shows as tabs stand on the canvas again. */
  handBack(board: Board): void {
    if (!this.resting.delete(board)) return;
    for (const card of board.cards.values()) if (card.paneParked) card.setTabPane(null);
    if (board.paneExtras.size === 0) return;
    board.paneExtras.clear();
    if (this.canvas.boards.get(board.id) === board) board.render();
  }

  private switchMode(board: Board, on: boolean): void {
    const { viewport } = this.canvas;
    this.canvas.tabsMode = on;
    // Nobody leaves the keyboard to a canvas that does not show.
    if (on) viewport.removeAttribute('tabindex');
    else viewport.tabIndex = -1;
    board.el.classList.toggle('tabs-mode', on);
    document.body.classList.toggle('tabs-mode', on);
    this.canvas.view.apply(true);
  }

  /**
   * Closed tabs of the canvas's folders have no card there. Those shown here get one, and keep it as long as the mode lasts:
   * what runs in it stays attached.
   */
  showFolded(board: Board, openTab: TabPane | null): void {
    const { view } = board.store;
    const extras = board.paneExtras;
    const wanted = [...extras, ...(openTab ? paneCards(openTab) : [])];
    const folded = new Set(wanted.filter((card) => isFoldedAway(view, card)));
    if (folded.size === extras.size && [...folded].every((card) => extras.has(card))) return;
    extras.clear();
    for (const card of folded) extras.add(card);
    board.render();
  }

  /** The canvas's selection follows the person through the tabs. */
  select(board: Board, card: string | null): void {
    if (card === null || !board.cards.has(card)) return;
    if (board.chosen.selection.size !== 1 || !board.chosen.selection.has(card)) board.chosen.select([card]);
    board.chosen.activate(card);
  }

  /** Changing a terminal's renderer is slow: the panes show first. */
  planTerminals(board: Board): void {
    const panes = board.terminals.filter((card) => card.tabPane);
    const plan = JSON.stringify(panes.map((card) => [card.id, card.tabPane?.screen, card.showsChat]));
    if (plan === this.planned) return;
    this.planned = plan;
    afterPaint(() => this.canvas.planTerminals());
  }
}
