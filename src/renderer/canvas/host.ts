import type { Intent } from '../../shared/intents.ts';
import type { Frame, Point, Size } from '../../shared/workspace.ts';
import type { CardView } from '../cards/card.ts';
import type { TerminalCard } from '../terminals/card.ts';
import type { Board } from './board.ts';
import type { CardTool } from './gestures/card-tools.ts';

export interface DeletionResult {
  /** Cards whose deletion was asked; 1 for a cable. */
  deleted: number;
  /** Selected placeholder cards: the window does not know what they hold, so it leaves them alone. */
  kept: number;
}

/** What the canvas asks of the window around it. Points are window points; without an optional member nothing happens. */
export interface CanvasHost {
  /** The intent reaches the board's store, which renders the board at once. */
  intent(board: Board, intent: Intent): void;
  /** The view, the selection or the tool changed. Runs on every frame of a camera move, so it must be cheap. */
  changed(): void;
  deleted(result: DeletionResult): void;
  notice(text: string): void;
  /** `tab`: the card was pointed at by its tab in a folder, so what is deleted is it alone. */
  cardMenu?(card: CardView, at: Point, tab: boolean): void;
  groupMenu?(group: string, at: Point): void;
  newTabMenu?(card: CardView, anchor: DOMRect): void;
  emptyMenu?(at: Point): void;
  /** A card tool drew a rectangle, or clicked a place. Without this no card tool is available. */
  drawCard?(tool: CardTool, frame: Frame): void;
  clickSize?(tool: CardTool): Size;
  /** Whether the window makes cards of that tool; without this it makes all. */
  makesCard?(tool: CardTool): boolean;
  undo?(): void;
  redo?(): void;
  copyNodes?(board: Board, ids: readonly string[]): void;
  paste?(): void;
  /** Copies cards in place; answers the copies in the order of the cards, or fewer when that failed. */
  duplicate?(board: Board, ids: readonly string[]): Promise<readonly string[]>;
  quickLook?(board: Board, ids: readonly string[]): void;
  pastePrimary?(card: TerminalCard): void;
  /** A real click at that point of the window, for a page inside a card. */
  clickThrough?(x: number, y: number): void;
  /** In tabs mode, in place of a camera move to the card. */
  showTab?(id: string, focus: boolean): void;
  /** In tabs mode: the card stands in a pane right of the other one. */
  splitTab?(id: string, beside: string): void;
}
