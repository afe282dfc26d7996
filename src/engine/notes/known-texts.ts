// What the files of notes have said lately. A program that writes a whole file anew has read it some time before: while the
// person goes on writing in the note, its text does not know their newest words, and did not mean to delete them.

import { originOf } from '../../shared/text-changes.ts';

/** Who has written nothing for so long is not writing now. */
const WRITING_MS = 10_000;
/** An agent reads, thinks and writes within this. */
const LONGEST_MS = 120_000;
/** In letters, for each note. */
const MOST = 4_000_000;

interface Known {
  readonly text: string;
  readonly at: number;
}

export class KnownTexts {
  /** The newest last. */
  private readonly notes = new Map<string, readonly Known[]>();

  last(id: string): string | undefined {
    return this.notes.get(id)?.at(-1)?.text;
  }

  /** The card's text was written into the file. */
  wrote(id: string, text: string): void {
    const at = performance.now();
    let room = MOST - text.length;
    const recent = (this.notes.get(id) ?? []).filter((known) => at - known.at < LONGEST_MS && known.text !== text);
    const first = recent.findLastIndex((known) => (room -= known.text.length) < 0) + 1;
    this.notes.set(id, [...recent.slice(first), { text, at }]);
  }

  /** Another program has written the file: whatever it said before is settled, unless the function is called that this returns. */
  found(id: string, text: string): () => void {
    const before = this.notes.get(id);
    this.notes.set(id, [{ text, at: performance.now() }]);
    return () => (before ? this.notes.set(id, before) : this.notes.delete(id));
  }

  /** The text that another program has made this one from. */
  origin(id: string, text: string): string | undefined {
    const known = this.notes.get(id) ?? [];
    const last = known.at(-1);
    if (!last || performance.now() - last.at > WRITING_MS) return last?.text;
    return originOf(
      text,
      known.map((one) => one.text),
    );
  }

  forget(id: string): void {
    this.notes.delete(id);
  }
}
