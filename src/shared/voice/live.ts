// A live transcription as the pages see it: what they ask for, what comes back, and why it ends.
import type { Said } from '../said.ts';

/** The service's refusals in its own words, and the way to it failing. They mean the same in every call to it. */
export type ServiceFailure =
  { kind: 'invalidKey' | 'quota' | 'rejected'; message: string } | { kind: 'network'; message: Said };

export type LiveEvent =
  /** The service takes audio from now on. */
  | { kind: 'setupComplete' }
  /** The phrase being spoken, as far as it is understood. */
  | { kind: 'interim'; text: string }
  /** A phrase that no longer changes. */
  | { kind: 'final'; text: string }
  /** The service has answered everything that it heard so far. */
  | { kind: 'generationComplete' }
  | { kind: 'activityStart' }
  | { kind: 'activityEnd' }
  /** The service will close the connection soon. */
  | { kind: 'goAway' }
  | { kind: 'serverError'; message: string };

export type CloseReason = { kind: 'normal' } | ServiceFailure;

export interface LiveOptions {
  model: string;
  /** Empty lets the service find out. */
  languages: readonly string[];
  vocabulary: readonly string[];
  smart: boolean;
}

export interface LiveSession {
  onEvent: ((event: LiveEvent) => void) | null;
  /** Called exactly once. */
  onClose: ((reason: CloseReason) => void) | null;
  /** The service has confirmed the setup. Audio may be sent before: it is kept until then. */
  readonly isReady: boolean;
  readonly isClosed: boolean;
  /** Every outcome comes through the handlers. */
  start(): void;
  /** 16-bit little-endian samples of one channel at 16 kHz. */
  sendAudio(pcm: Uint8Array): void;
  /**
   * Ends the audio, waits for the last phrase when one may still come, and closes. It never fails.
   * `expectFinal`: something was said since the last final text.
   */
  finish(expectFinal: boolean, timeoutMs?: number): Promise<void>;
  /** Ends at once: `onClose` has been called when this returns. */
  close(): void;
}
