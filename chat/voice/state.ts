// What dictation and polishing know of the message box. The phrase being heard stands in the box itself, at `start`.
export interface Span {
  readonly start: number;
  readonly text: string;
}

export const voice = {
  /** The window offers dictation and polishing. */
  offered: false,
  /** A dictation writes into the box. */
  on: false,
  /** Where the phrase being heard begins: right after the last one that was written. */
  start: 0,
  /** As it stands in the box, with the blank before it. */
  interim: '',
  /** The phrase written last: a better text of the service may still take its place. */
  lastCommit: null as Span | null,
  /** The phrase that has just turned from heard to written. */
  landing: null as { start: number; end: number; at: number } | null,
  /** Words that a polish put in, for a moment. */
  marks: null as { ranges: readonly (readonly [from: number, to: number])[]; until: number } | null,
  /** The mouse button went down in the box and has not come up. */
  pressed: false,
};

/** The text of the box without the phrase that is still being heard. */
export const withoutHeard = (text: string): string =>
  text.slice(0, voice.start) + text.slice(voice.start + voice.interim.length);
