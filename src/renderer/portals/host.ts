import type { HostKey } from '../../shared/machine-records.ts';
import type { Target } from '../../shared/target.ts';
import type { EngineApi } from '../base/engine-api.ts';
import type { Choice } from '../ui/forms.ts';
import type { Toast } from '../ui/toasts.ts';
import type { PortalCard } from './card.ts';
import type { PortalProfiles } from './profiles.ts';

/** What a change of the page makes of the card's record. */
export interface PortalFields {
  url?: string | null;
  device?: string | null;
  target?: Target;
  title?: string;
  profile?: string | null;
  /** Agents may use the messenger on this page. */
  whatsapp?: boolean;
  agentSend?: 'free' | 'ask' | 'blocked';
}

/** What the portals of one workspace ask of the window. */
export interface PortalHost {
  readonly request: EngineApi['request'];
  readonly toast: Toast;
  readonly profiles: PortalProfiles;
  /** The engine is there and takes changes. */
  ready(): boolean;
  set(id: string, fields: PortalFields): void;
  machineName(target: Target): string;
  machines(): readonly Choice[];
  /** The server's key, as long as it waits for the person's word. */
  waitingKey(target: Target): HostKey | undefined;
  /** Asks the person; true when they trust it. */
  trustKey(key: HostKey): Promise<boolean>;
  /** The person wants the machine tried again, also right after it could not be reached. */
  reach(target: Target): Promise<void>;
  /** The person used the card by other ways than the canvas. */
  touched(id: string): void;
  isShown(id: string): boolean;
  /** The press that selected a card has gone on to its page. */
  forwarded(): void;
  /** The page shows a notification. */
  notify(card: PortalCard, notice: { title: string; body: string; id: string }): void;
}
