// Which words a polish kept, took away and put in.
import { SPACES } from './text.ts';

export interface DiffWord {
  text: string;
  kind: 'kept' | 'removed' | 'added';
}

/** The table of both texts' words grows with their product: beyond this no word is marked as new. */
const MOST_CELLS = 4_000_000;

const wordsOf = (text: string): string[] => text.split(SPACES).filter(Boolean);

/** Two words are the same whatever their accents, case and punctuation. */
const keyOf = (word: string): string =>
  word
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

/** A kept word shows as it stands in the revised text. */
export function wordDiff(first: string, revised: string): DiffWord[] {
  const old = wordsOf(first);
  const now = wordsOf(revised);
  if (old.length * now.length > MOST_CELLS) return now.map((text) => ({ text, kind: 'kept' }));
  const [oldKeys, nowKeys] = [old.map(keyOf), now.map(keyOf)];
  const same = (i: number, j: number): boolean => oldKeys[i] !== '' && oldKeys[i] === nowKeys[j];
  const width = now.length + 1;
  /** At `i * width + j`: how many words the rest from `i` and the rest from `j` share, in order. */
  const shared = new Uint16Array((old.length + 1) * width);
  const below = (i: number, j: number): number => shared[(i + 1) * width + j]!;
  const right = (i: number, j: number): number => shared[i * width + j + 1]!;
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = now.length - 1; j >= 0; j--) {
      shared[i * width + j] = same(i, j) ? below(i, j + 1) + 1 : Math.max(below(i, j), right(i, j));
    }
  }
  const words: DiffWord[] = [];
  for (let i = 0, j = 0; i < old.length || j < now.length;) {
    if (i < old.length && j < now.length && same(i, j)) {
      words.push({ text: now[j]!, kind: 'kept' });
      i++;
      j++;
    } else if (i < old.length && (j === now.length || below(i, j) >= right(i, j))) {
      words.push({ text: old[i++]!, kind: 'removed' });
    } else {
      words.push({ text: now[j++]!, kind: 'added' });
    }
  }
  return words;
}
