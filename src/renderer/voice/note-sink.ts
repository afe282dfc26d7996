// Dictation into a note, at the cursor of its editor.
import { report } from '../../shared/report.ts';
import { goingOn } from '../../shared/voice/phrase.ts';
import type { NoteCard } from '../notes/card.ts';
import { listen } from '../ui/element.ts';
import { whenWhole } from '../ui/half-typed.ts';
import type { DictatedText, DictationSink, KeyFilter } from './target.ts';

/**
 * Keeps no card between calls but asks `find` each time, so a card that can no longer be written
 * into is noticed at the next call.
 */
export class NoteSink implements DictationSink {
  private readonly find: () => NoteCard | null;
  private unwatch: (() => void) | null = null;

  /** `find` answers the card while it can be written into. */
  constructor(find: () => NoteCard | null) {
    this.find = find;
  }

  private get dictation() {
    return this.find()?.editor?.dictation ?? null;
  }

  isOpen(): boolean {
    return this.find() !== null;
  }

  interim(text: string): void {
    this.dictation?.showInterim(text);
  }

  commit(text: string): DictatedText | null {
    const card = this.find();
    if (!card) return null;
    // Stands when the card takes the text without an editor, or when the callback has not run by
    // the return. It has no `at`, so `replace` later refuses such a phrase.
    let written: DictatedText | null = { text };
    whenWhole(() => {
      const { editor } = card;
      if (!editor) return card.insert(text); // it still loads
      written = editor.dictation.insertAtCursor(text);
      // Saving is not waited for: a failure is reported, and the phrase still counts as written.
      if (written) void card.flush().catch(report);
    });
    return written;
  }

  replace({ text: before, at }: DictatedText, text: string): boolean {
    const card = this.find();
    const editor = card?.editor;
    if (at === undefined || !editor) return false;
    let replaced = true;
    whenWhole(() => {
      // Worked out inside the callback, so that it sees the text before the phrase as it is at
      // that moment.
      const piece = goingOn(editor.text.slice(0, at), text);
      replaced = editor.dictation.replaceDictated(at, before, piece);
      if (replaced) void card.flush().catch(report);
    });
    return replaced;
  }

  caret() {
    return this.dictation?.caretRect() ?? null;
  }

  interimEnd() {
    return this.dictation?.interimEnd() ?? null;
  }

  watchKeys(filter: KeyFilter): void {
    const area = this.find()?.area;
    if (!area) return;
    const hear = (event: Event) => {
      // Keys and clicks that the filter does not claim go on to the editor untouched.
      if (!filter(event)) return;
      event.preventDefault();
      event.stopPropagation();
    };
    const stops = (['keydown', 'mousedown'] as const).map((type) => listen(area, type, hear, true));
    this.unwatch = () => stops.forEach((stop) => stop());
  }

  /**
   * May be called again: the listeners are let go once, and the interim text is merely cleared
   * anew.
   */
  end(): void {
    this.interim('');
    this.unwatch?.();
    this.unwatch = null;
  }
}
