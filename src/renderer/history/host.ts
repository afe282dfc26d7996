import type { Summary } from '../../shared/answers.ts';
import type { Frame, Size } from '../../shared/frame.ts';
import type { Intent } from '../../shared/intents.ts';
import type { Target } from '../../shared/target.ts';
import type { Workspace } from '../../shared/workspace.ts';
import type { EngineApi } from '../base/api.ts';
import type { Board } from '../canvas/board.ts';
import type { Toast } from '../ui/toasts.ts';

/** What the history needs of the window around it. */
export interface HistoryHost {
  readonly api: EngineApi;
  readonly parent: HTMLElement;
  /** Holds the notices at the foot of the canvas. */
  readonly notices: HTMLElement;
  readonly toast: Toast;
  /** What is known of a card's agent beyond what its terminal shows. */
  signal(card: string): { readonly working: boolean; readonly asking: boolean };
  /** The workspace on screen. */
  current(): string | null;
  board(workspace: string): Board | null;
  /** Also of a workspace that the window has not opened; null when it cannot be read. */
  view(workspace: string): Promise<Workspace | null>;
  workspaces(): readonly Summary[];
  /** Puts the workspace on screen. */
  open(workspace: string): Promise<Board | null>;
  /** Brings the card into view and gives it the keyboard, when its board is on screen. */
  focus(board: Board, card: string): void;
  /** Asks no question before a deletion. Answers false when it could not be sent, which the person then knows. */
  intent(board: Board, intent: Intent): boolean;
  visible(board: Board): Frame;
  /** A free place near the middle of the view. */
  freeFrame(board: Board, size: Size): Frame;
  placeName(target: Target): string;
  online(target: Target): boolean;
  chatAvailable(): boolean;
  copy(text: string): void;
  /** The sidebar shows counts, and the archived workspaces. */
  changed(): void;
  /** One side panel is open at a time. */
  closeOthers(): void;
  /** Lets the person choose where the saved groups of a deleted workspace go; null when it has none. */
  savedGroupsPicker(workspace: string): { readonly el: HTMLElement; value(): string } | null;
}
