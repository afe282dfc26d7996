// What the files of notes have said lately. A program that writes a whole file anew has read it some time before: while the
// person goes on writing in the note, its text does not know their newest words, and did not mean to delete them.

import { changesBetween } from '../../shared/text-changes.ts';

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

function distance(one: string, other: string): number {
  return changesBetween(one, other).reduce((sum, { from, to, insert }) => sum + to - from + insert.length, 0);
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

  /** Another program has written the file: whatever it said before is settled. */
  found(id: string, text: string): void {
    this.notes.set(id, [{ text, at: performance.now() }]);
  }

  /** The text that another program has made this one from. */
  origin(id: string, text: string): string | undefined {
    const known = this.notes.get(id) ?? [];
    const last = known.at(-1);
    if (!last || performance.now() - last.at > WRITING_MS) return last?.text;
    const far = known.map((one) => distance(one.text, text));
    return known[far.lastIndexOf(Math.min(...far))]!.text;
  }

  forget(id: string): void {
    this.notes.delete(id);
  }
}
