// A text to polish, and what comes back.
import type { ServiceFailure } from './live.ts';
import type { Intensity } from './settings.ts';

/** Where the polished text will stand. */
export const DESTINATIONS = ['agentChat', 'agentTerminal', 'shell', 'note', 'textField'] as const;
export type Destination = (typeof DESTINATIONS)[number];

export interface PolishRequest {
  text: string;
  destination: Destination;
  vocabulary: readonly string[];
  intensity: Intensity;
  /** The person's own. */
  instructions: string;
}

export interface PolishResult {
  text: string;
  /** The one that wrote it. */
  model: string;
  /** With the models that failed before it. */
  seconds: number;
}

/** `empty`: the model gave nothing that can be used. */
export type GeminiError = ServiceFailure | { kind: 'empty' };

export interface TextModel {
  id: string;
  name: string;
}
