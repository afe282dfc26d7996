// What the updater of the main process tells the window, and what the window may ask of it.
import type { Unsubscribe } from './bridge.ts';
import type { Said } from './said.ts';

/** Why the last installation did not happen. `deb`: the command installs it by hand. */
export type UpdateFailure =
  { kind: 'deb'; command: string } | { kind: 'folder'; folder: string } | { kind: 'other'; message: Said };

export type UpdateState =
  /** This copy never looks for updates. */
  | { state: 'off'; reason: string }
  | { state: 'idle'; checkedAt?: number; latest?: string }
  | { state: 'checking' }
  | { state: 'downloading'; version: string; percent: number; notes?: string }
  /** `onQuit`: it installs when the person quits. */
  | { state: 'ready'; version: string; notes?: string; onQuit: boolean; failed?: UpdateFailure }
  | { state: 'installing'; version: string; notes?: string }
  /** `refused`: a signature or a digest did not match. */
  | { state: 'error'; message: Said; refused: boolean };

export interface KestUpdate {
  state(): Promise<UpdateState>;
  /** Looks now; answers with what it found. */
  check(): Promise<UpdateState>;
  /** Changes to the version that is ready. */
  install(): Promise<boolean>;
  onState(listener: (state: UpdateState) => void): Unsubscribe;
}
