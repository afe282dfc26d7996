// Polishing what is selected in a note.
import { report } from '../../../shared/report.ts';
import type { NoteCard } from '../../notes/card.ts';
import type { PolishHost } from './host.ts';

/** The white space around a text that the polished one gets too. */
function around(text: string): [before: string, after: string] {
  return [/^\s*/.exec(text)![0], /\s*$/.exec(text)![0]];
}

export class NotePolish {
  private readonly host: PolishHost;
  /** The note whose selection the chip offers. */
  private note: NoteCard | null = null;

  constructor(host: PolishHost) {
    this.host = host;
  }

  /** Offers the chip for what is selected now. */
  update(): void {
    const { voice, cards, chip } = this.host;
    const note = cards.noteWithKeyboard();
    const chosen = note?.editable ? note.editor?.dictation.chosen() : null;
    const offers = note && chosen && chosen.text.trim() !== '' && !voice.isListening;
    this.note = offers ? note : null;
    if (offers) chip.offer(chosen.rect, note.area.getBoundingClientRect().top);
    else chip.hide();
  }

  /** `spoken`: nobody selected it, so it does not stay selected either. What is said next would take its place. */
  polish(note = this.note, spoken = false): void {
    const { voice, cards, chip, toast } = this.host;
    const dictation = note?.editor?.dictation;
    const chosen = dictation?.chosen();
    const target = note && cards.resolve(note.id);
    if (!note?.editable || !dictation || !chosen || !target) return;
    chip.work();
    voice.polishSelection(target, chosen.text, chosen.rect, (outcome) => {
      chip.hide();
      if (spoken) note.editor?.select(note.editor.selection.to);
      if ('error' in outcome) {
        toast(outcome.error);
        return;
      }
      const [before, after] = around(chosen.text);
      const text = before + outcome.text.trim() + after;
      if (!dictation.replaceDictated(chosen.from, chosen.text, text)) return;
      void note.flush().catch(report);
      dictation.markPolished(chosen.from, chosen.from + text.length, outcome.added);
    });
  }

  /** What was said is selected where it stands last, and polished. The person may have changed it meanwhile. */
  polishSpoken(note: NoteCard, spoken: string): void {
    const { editor } = note;
    const at = editor?.text.lastIndexOf(spoken) ?? -1;
    if (!editor || at < 0) return;
    editor.select(at, at + spoken.length);
    this.polish(note, true);
  }
}
