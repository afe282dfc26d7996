import type { Frame, Point } from '../../../shared/frame.ts';

/** Kept free between the outermost ring and the window's right edge. */
const RIGHT = 18;
const BOTTOM = 64;
/** Radius of the outermost ring, at scale 1. */
const ROOM = 236;

/** Where the figure hovers. */
export interface VoiceLayout {
  readonly width: number;
  readonly height: number;
  readonly scale: number;
  readonly center: Point;
}

export function voiceLayout(width: number, height: number, bottom = BOTTOM): VoiceLayout {
  const scale = Math.min(0.58, Math.max(0.42, Math.min(width, height) / 1500));
  const room = ROOM * scale;
  const center = { x: Math.max(room, width - room - RIGHT), y: Math.max(room, height - room - bottom) };
  return { width, height, scale, center };
}

/** What the overlay measured for this frame, in window pixels. */
export interface VoiceScene {
  /** The card that the voice writes into. */
  readonly card?: Frame | null;
  /** The microphone that the figure flies out of. */
  readonly mic?: Frame | null;
  /** The voice's button in the corner. */
  readonly button?: Frame | null;
  /** Where the text being written ends. */
  readonly land?: Point | null;
  /** The text being polished. */
  readonly ink?: Frame | null;
  readonly deliveries: readonly { readonly text: string; readonly at: number; readonly land: Point }[];
}
