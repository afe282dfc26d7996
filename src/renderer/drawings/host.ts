// What the cards with drawings ask of the window.
import type { Intent } from '../../shared/intents.ts';
import type { EngineApi } from '../base/engine-api.ts';
import type { Toast } from '../ui/toasts.ts';

export interface DrawHost extends EngineApi {
  intent(intent: Intent): void;
  readonly toast: Toast;
  /** The person used the card. */
  touched(id: string): void;
  /** The card lets go of the keyboard. */
  released(id: string): void;
  zoom(id: string, deltaY: number, deltaMode: number, x: number, y: number): void;
  wheelZooms(): boolean;
  theme(): 'dark' | 'light';
}
