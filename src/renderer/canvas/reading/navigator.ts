// Moves from card to card with the keyboard: in reading order, along the cables, or to the nearest card on one side.
import { isCard } from '../../../shared/folders.ts';
import type { Direction } from '../../../shared/keymap.ts';
import type { CardView } from '../../cards/card.ts';
import { toWorld } from '../../geometry/camera.ts';
import { nearest } from '../../geometry/nearest-card.ts';
import { readingOrder } from '../../geometry/reading-order.ts';
import { midX, midY, unique } from '../../geometry/rects.ts';
import type { Board } from '../board.ts';
import type { Canvas } from '../canvas.ts';

/** The active card when it is chosen, else the one added last to the selection. */
function principal(board: Board): CardView | undefined {
  const id =
    board.chosen.activeId && board.chosen.selection.has(board.chosen.activeId)
      ? board.chosen.activeId
      : [...board.chosen.selection].at(-1);
  return id === undefined ? undefined : board.cards.get(id);
}

const wrapped = <T>(items: readonly T[], index: number): T | undefined =>
  items[((index % items.length) + items.length) % items.length];

export class CardNavigator {
  private readonly canvas: Canvas;
  /** The last move along a cable: from the card it reached, the next one goes on through the neighbours of the first. */
  private lastWalk?: { from: string; to: string };

  constructor(canvas: Canvas) {
    this.canvas = canvas;
  }

  adjacent(step: 1 | -1): void {
    const board = this.canvas.current;
    if (!board) return;
    const cards = readingOrder([...board.cards.values()].filter(({ node }) => isCard(node)));
    const at = cards.findIndex((card) => card === principal(board));
    this.reveal(at < 0 ? cards.at(step > 0 ? 0 : -1) : wrapped(cards, at + step));
  }

  walk(step: 1 | -1): void {
    const board = this.canvas.current;
    const from = board && principal(board);
    if (!from) return;
    const ends = board.store.view.connections.flatMap((cable) =>
      cable.from === from.id ? [cable.to] : cable.to === from.id ? [cable.from] : [],
    );
    const neighbours = readingOrder(unique(ends).flatMap((id) => board.cards.get(id) ?? []));
    if (neighbours.length === 0) return;
    const back = this.lastWalk?.to === from.id ? neighbours.findIndex((card) => card.id === this.lastWalk?.from) : -1;
    const next = back < 0 ? neighbours.at(step > 0 ? 0 : -1)! : wrapped(neighbours, back + step)!;
    this.lastWalk = { from: from.id, to: next.id };
    this.reveal(next);
  }

  goTo(direction: Direction): void {
    const board = this.canvas.current;
    if (!board) return;
    const from = principal(board);
    const cards = [...board.cards.values()].filter(
      (card) => isCard(card.node) && card !== from && card.id !== board.away.liftedId,
    );
    const target = board.cards.get(nearest(from?.frame ?? this.viewCentre(), direction, cards) ?? '');
    if (!target) return;
    this.reveal(target);
  }

  focusSelected(): void {
    const card = this.canvas.current && principal(this.canvas.current);
    if (card) this.canvas.moves.focusOn(card);
  }

  zoomSelection(): void {
    const selection = this.canvas.current?.chosen.selection;
    if (selection?.size) this.canvas.moves.zoomToFit([...selection]);
  }

  private viewCentre() {
    const area = this.canvas.areas.canvasArea;
    return { ...toWorld(this.canvas.view.cam, midX(area), midY(area)), w: 0, h: 0 };
  }

  /** The keyboard goes along: what is typed next must neither reach the card that was left nor get lost. */
  private reveal(card: CardView | undefined): void {
    if (!card) return;
    const { canvas } = this;
    if (canvas.tabsMode) return canvas.focusCard(card);
    canvas.viewport.focus({ preventScroll: true }); // not every card can take it
    canvas.focusCard(card);
    canvas.moves.centerOnPoint(midX(card.frame), midY(card.frame));
  }
}
