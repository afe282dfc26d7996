import type { Summary } from '../../shared/answers.ts';
import type { Frame } from '../../shared/frame.ts';
import type { EngineApi } from '../base/api.ts';
import type { Board } from '../canvas/board.ts';
import type { CardsToast } from '../ui/cards-toast.ts';
import type { Toast } from '../ui/toasts.ts';
import type { PlaceName } from './card-line.ts';

/** What the saved groups need of the window around them. */
export interface SavedGroupsHost {
  readonly api: EngineApi;
  readonly parent: HTMLElement;
  readonly toast: Toast;
  readonly cardsToast: Pick<CardsToast, 'show'>;
  readonly placeName: PlaceName;
  /** What is unsaved in those cards. False: they must stay as they are. */
  settle(cards: readonly string[]): Promise<boolean>;
  /** The workspace on screen. */
  current(): string | null;
  board(workspace: string): Board | null;
  workspaces(): readonly Summary[];
  /** Also of a workspace that is archived. */
  workspaceName(id: string): string;
  /** Puts the workspace on screen; null when it cannot be. */
  open(workspace: string): Promise<Board | null>;
  visible(board: Board): Frame;
  /** Brings the cards into view and selects them, when their board is on screen. */
  show(board: Board, cards: readonly string[]): void;
  /** The sidebar shows how many there are. */
  changed(): void;
  /** One side panel is open at a time. */
  closeOthers(): void;
}
