import type { CodingAgent } from '../../shared/coding-agents.ts';
import type { Intent } from '../../shared/intents.ts';
import type { Node } from '../../shared/workspace.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { CardView } from '../cards/card.ts';
import type { NewTab } from '../cards/kinds.ts';
import type { MenuAnchor } from '../ui/menu-place.ts';
import type { PaneItem } from './pane-button.ts';

/** What tabs, pane headers and the list of tabs show about a card beside its name. */
export type CardStatus = 'asking' | 'done' | 'working' | 'unsaved';

/** What the "+" panel makes; "terminal" asks for the program. */
export type NewTabKind = 'terminal' | 'shell' | CodingAgent | NewTab['make'];

export type View = 'canvas' | 'tabs';

/** What the tabs screen and the workspace corners ask of the window around them. Each call reads the state of now. */
export interface TabsHost {
  readonly canvas: Canvas;
  /** The intent reaches the board's store, whose view changes at once. */
  intent(board: Board, intent: Intent): void;
  status(card: string): CardStatus | null;
  /** The card's icon as a drawing of that size, in the colour of its state. */
  cardIcon(node: Node, card: CardView | null, size: number): string;
  /** The machine of a card that works on another one; null for this computer, and for cards that have no machine. */
  serverName(node: Node): string | null;
  /** Where the card works, for its pane's header. */
  placeText(node: Node): string | null;
  paneItems(board: Board, card: CardView): readonly PaneItem[];
  tabMenu(board: Board, card: string, at: MenuAnchor): void;
  newTab(kind: NewTabKind, anchor: HTMLElement | null): void;
  /** Closes the cards into the workspace's history. */
  closeCards(board: Board, cards: readonly string[]): void;
  /** The person is in this card now: it counts as used, and its alert is cleared. */
  used(card: string): void;
  /** The person typed in this card. */
  typed(card: string): void;
  sidebarHidden(): boolean;
  /** The right edge of the buttons that float at the top left while the sidebar is hidden. */
  floatingRight(): number;
  /** Where the free area begins, right of the sidebar. */
  leftInset(): number;
  togglePalette(): void;
  setView(view: View): void;
  /** Whether the workspace in front shows as tabs. */
  showsTabs(): boolean;
}
