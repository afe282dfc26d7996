import type { Frame } from '../../shared/frame.ts';

/** An agent's chat, an agent's prompt in a terminal, a plain terminal, a note, or a text field of another application. */
export type TargetKind = 'chat' | 'agentTerminal' | 'shell' | 'note' | 'textField';

/** Where a dictation writes. Card and workspace are empty for another application. */
export interface VoiceTarget {
  readonly node: string;
  readonly workspace: string;
  readonly kind: TargetKind;
  readonly title: string;
}

/** What was written for one phrase, exactly as it entered the target. */
export interface DictatedText {
  readonly text: string;
  /** Where it begins in a note. */
  readonly at?: number;
}

/** For keys, presses and pastes. Answers whether the event is taken: the target does not see it then. */
export type KeyFilter = (event: Event) => boolean;

/** Where the text of one dictation lands. */
export interface DictationSink {
  /** The target can still take text. */
  isOpen(): boolean;
  /** Shows the phrase still being heard, in place of the one before. An empty text removes it. */
  interim(text: string): void;
  /** Writes a finished phrase; null when nothing could be written. */
  commit(text: string): DictatedText | null;
  /** Puts another text in place of a phrase. False when the target no longer holds it as it was written. */
  replace(written: DictatedText, text: string): boolean;
  caret(): Frame | null;
  interimEnd(): Frame | null;
  /** Until the end, keys and presses in the target go to this filter first. */
  watchKeys(filter: KeyFilter): void;
  /** Called just before `end`, unless the text was sent. */
  finished?(): void;
  /** Called once. */
  end(): void;
}
