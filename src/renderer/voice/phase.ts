// What the rest of the window can read of the voice.
import type { Frame } from '../../shared/frame.ts';
import type { VoiceTarget } from './target.ts';

/**
 * - `connecting`: the microphone and the speech service are being opened; what is said is already kept
 * - `listening`: phrases arrive and are written
 * - `closing`: the person paused, and the service finishes the last phrase
 * - `sending`: the person sent the text
 * - `polishing`, `ready`: a text is being polished, and was
 */
export type Phase = 'idle' | 'connecting' | 'listening' | 'closing' | 'sending' | 'polishing' | 'ready';

/** What started the voice: a card's microphone, the corner button, or another application. */
export type VoiceOrigin = 'card' | 'global' | 'anywhere';

/** A phrase that was just written; times are those of `performance.now`. */
export interface Delivery {
  readonly text: string;
  readonly at: number;
  /** Where in the window it landed. */
  readonly land: Frame;
}

export interface ShownVoice {
  readonly phase: Phase;
  readonly phaseStart: number;
  /** Of the last stretch of audio, from 0 to 1. */
  readonly level: number;
  readonly origin: VoiceOrigin;
  readonly target: VoiceTarget | null;
  readonly transcript: { readonly committed: string; readonly interim: string };
  readonly deliveries: readonly Delivery[];
  /** Where the text is being written. */
  readonly aim: Frame | null;
  /** The text being polished. */
  readonly polishRect: Frame | null;
}
