// Dictation into a terminal: phrases are typed as keys, each on one line, and never with an Enter. What the voice typed
// last is taken back with the Delete key, but only while the person has pressed no key of their own since.
import { goingOn, oneLine } from '../../shared/voice/phrase.ts';
import { SILENT_KEYS } from '../../shared/voice/silent-keys.ts';
import { letters } from '../../shared/voice/text.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { stopBy } from './keys.ts';
import type { DictatedText, DictationSink, KeyFilter } from './target.ts';
import { charBeforeCursor, cursorRect, VoiceGhost } from './terminal-surface.ts';

const DEL = '\x7f';

/**
 * The keys that put one text in the place of another right before the cursor. Null where programs differ in how many keys
 * delete a letter: too many would take what the voice did not write.
 */
export function retype(before: string, text: string): string | null {
  const keys = [...before].length;
  return letters(before) === keys && !/\p{M}/u.test(before) ? DEL.repeat(keys) + text : null;
}

export class TerminalSink implements DictationSink {
  private readonly find: () => TerminalCard | null;
  private readonly offer: (typed: string) => void;
  private readonly ghost = new VoiceGhost();
  /** Since the person's last key. */
  private typed = '';
  /** The letter before it. */
  private before = '';
  /** The card whose keys go to the dictation; it may stop taking text before the dictation ends. */
  private watched: TerminalCard | null = null;

  /** `find` answers the card while it can be typed into; `offer` gets what the voice typed, once it has ended. */
  constructor(find: () => TerminalCard | null, offer: (typed: string) => void) {
    this.find = find;
    this.offer = offer;
  }

  isOpen(): boolean {
    return this.find() !== null;
  }

  interim(text: string): void {
    const card = this.find();
    if (card) this.ghost.show(card, goingOn(this.standing(card), oneLine(text)));
  }

  commit(text: string): DictatedText | null {
    const card = this.find();
    if (!card) return null;
    const piece = goingOn(this.standing(card), oneLine(text));
    if (piece === '') return null;
    card.input.type(piece);
    this.typed += piece;
    return { text: piece };
  }

  replace({ text: before }: DictatedText, text: string): boolean {
    const card = this.find();
    if (!card || before === '' || !this.typed.endsWith(before)) return false;
    const kept = this.typed.slice(0, -before.length);
    const line = goingOn(this.before + kept, oneLine(text));
    if (line === before) return true;
    const keys = retype(before, line);
    if (line === '' || keys === null) return false;
    card.input.type(keys);
    this.typed = kept + line;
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
    const card = (this.watched = this.find());
    if (!card) return;
    card.voiceKeyFilter = (event) => {
      const taken = filter(event);
      const writes = event instanceof KeyboardEvent ? !SILENT_KEYS.has(event.key) : event.type !== 'mousedown';
      if (!taken && writes) this.typed = '';
      return taken || (stopBy(event, 'shell') === 'send' && card.input.enterAfterText());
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

  /** What stands before the cursor. What the voice typed may not show yet: the program echoes it when it comes to it. */
  private standing(card: TerminalCard): string {
    if (this.typed === '') this.before = charBeforeCursor(card) ?? '';
    return this.before + this.typed;
  }
}
