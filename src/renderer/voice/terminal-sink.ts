// Dictation into a terminal: phrases are typed as keys, each on one line, and never with an Enter. What the voice typed
// last is taken back with the Delete key, but only while the person has pressed no key of their own since.
import type { TerminalCard } from '../terminals/card.ts';
import type { DictatedText, DictationSink, KeyFilter } from './target.ts';
import { charBeforeCursor, cursorRect, VoiceGhost } from './terminal-surface.ts';

const DEL = '\x7f';

export const oneLine = (text: string): string => text.replace(/\s*[\r\n]\s*/g, ' ').trim();

const lengthOf = (text: string): number => [...text].length;

/** The keys that put one text in the place of another right before the cursor. */
export const retype = (before: string, text: string): string => DEL.repeat(lengthOf(before)) + text;

/** A text in the place of another: it begins with the blank that the other one began with. */
export const inPlaceOf = (before: string, text: string): string => (before.startsWith(' ') ? ' ' : '') + oneLine(text);

export class TerminalSink implements DictationSink {
  private readonly find: () => TerminalCard | null;
  private readonly offer: (typed: string) => void;
  private readonly ghost = new VoiceGhost();
  /** Since the person's last key. */
  private typed = '';
  /** The card whose keys go to the dictation; it may stop taking text before the dictation ends. */
  private watched: TerminalCard | null = null;

  /** `find` answers the card while it can be typed into; `offer` gets what the voice typed, once it has ended. */
  constructor(find: () => TerminalCard | null, offer: (typed: string) => void) {
    this.find = find;
    this.offer = offer;
  }

  interim(text: string): void {
    const card = this.find();
    if (card) this.ghost.show(card, text && this.lead(card) + text);
  }

  commit(text: string): DictatedText | null {
    const card = this.find();
    const line = oneLine(text);
    if (!card || line === '') return null;
    const piece = this.lead(card) + line;
    card.input.type(piece);
    this.typed += piece;
    return { text: piece };
  }

  replace({ text: before }: DictatedText, text: string): boolean {
    const card = this.find();
    if (!card || before === '' || !this.typed.endsWith(before)) return false;
    const line = inPlaceOf(before, text);
    if (line === before) return true;
    card.input.type(retype(before, line));
    this.typed = this.typed.slice(0, -before.length) + line;
    return true;
  }

  caret() {
    const card = this.find();
    return card && cursorRect(card);
  }

  interimEnd() {
    return this.ghost.end ?? this.caret();
  }

  watchKeys(filter: KeyFilter): void {
    this.watched = this.find();
    if (!this.watched) return;
    this.watched.voiceKeyFilter = (event) => {
      const taken = filter(event);
      if (!taken && event.type !== 'mousedown') this.typed = '';
      return taken;
    };
  }

  finished(): void {
    const { typed } = this;
    if (/[\p{L}\p{N}]/u.test(typed)) setTimeout(() => this.offer(typed));
  }

  end(): void {
    this.ghost.remove();
    if (this.watched) this.watched.voiceKeyFilter = null;
  }

  /** What the voice typed itself may not be on the screen yet: the program echoes it when it comes to it. */
  private lead(card: TerminalCard): string {
    const before = this.typed.at(-1) ?? charBeforeCursor(card);
    return before === null || before.trim() === '' ? '' : ' ';
  }
}
