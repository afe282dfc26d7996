// Which words a polish kept, took away and put in.
import { stepsBetween, type Step } from '../steps-between.ts';
import { SPACES } from './text.ts';

export interface DiffWord {
  text: string;
  kind: Step;
}

/** The table of both texts' words grows with their product: beyond this no word is marked as new. */
const MOST_CELLS = 4_000_000;

const wordsOf = (text: string): string[] => text.split(SPACES).filter(Boolean);

/** Two words are the same whatever their accents, case and punctuation; what is only punctuation is like nothing else. */
const keyOf = (word: string): string | symbol =>
  word
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '') || Symbol();

/** A kept word shows as it stands in the revised text. */
export function wordDiff(first: string, revised: string): DiffWord[] {
  const old = wordsOf(first);
  const now = wordsOf(revised);
  if (old.length * now.length > MOST_CELLS) return now.map((text) => ({ text, kind: 'kept' }));
  let [i, j] = [0, 0];
  return stepsBetween(old.map(keyOf), now.map(keyOf)).map((kind) => {
    if (kind === 'kept') i++;
    return { text: kind === 'removed' ? old[i++]! : now[j++]!, kind };
  });
}
