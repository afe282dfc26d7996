import type { Frame, Size } from '../../shared/frame.ts';
import type { EngineApi } from '../base/api.ts';
import type { Board } from '../canvas/board.ts';
import type { Toast } from '../ui/toasts.ts';

/** What the cloud accounts need of the window around them. */
export interface CloudHost {
  readonly api: EngineApi;
  readonly parent: HTMLElement;
  readonly toast: Toast;
  /** The workspace on screen. */
  current(): Board | null;
  freeFrame(board: Board, size: Size): Frame;
  /** Brings the card into view and selects it, when its board is on screen. */
  show(board: Board, card: string): void;
  /** Takes the card off without a question: its account stays. */
  remove(board: Board, card: string): void;
  /** The accounts have come or gone, or their panel has. */
  changed(): void;
  /** One side panel is open at a time. */
  closeOthers(): void;
}
