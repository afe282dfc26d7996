// Fuzzy search without regard to case or accents. Everything counts in graphemes, what a person takes for one letter: a
// match tells which of them to light, and one of them may fold into several letters to compare ("ß" into "ss").
import { graphemes } from './graphemes.ts';

export interface FuzzyResult {
  /** The higher the better; it may be negative. */
  readonly score: number;
  /** The graphemes to light, in rising order. */
  readonly positions: readonly number[];
}

interface Letter {
  readonly text: string;
  /** The grapheme that it comes from. */
  readonly origin: number;
}

const ASCII = /^[ -~]$/;

/** Below this code point stand the Latin, Greek and Cyrillic letters, which lose their marks. */
const LAST_WITH_MARKS = 0x510;
/** Letters of their own whose case would fold them into others: "ı" is no "i". */
const OWN_LETTER = /^[\u0131\u1C80-\u1C88]$/;
const MARK = /[\p{Grapheme_Extend}\p{Emoji_Modifier}]/gu;
const LOOSE_MARK = /[\u0300-\u036F\u0483-\u0489]/g;
const WORD = /^[\p{Alphabetic}\p{N}]/u;
const BLANK = /^\p{White_Space}/u;

/** One code point without its case. */
export function foldCase(character: string): string {
  const lower = character.toLowerCase();
  return OWN_LETTER.test(lower) ? lower : lower.toUpperCase().toLowerCase();
}

const losesMarks = (text: string): boolean => text.codePointAt(0)! < LAST_WITH_MARKS;

/** One grapheme without its case, and without the marks that a person leaves out when typing. */
export function foldCharacter(grapheme: string): string {
  if (ASCII.test(grapheme)) return grapheme.toLowerCase();
  const [base = '', ...marks] = grapheme.normalize('NFD');
  if (losesMarks(base)) {
    const kept = marks.join('').replace(MARK, '');
    return Array.from(base + kept, foldCase)
      .join('')
      .normalize('NFC');
  }
  const [first = '', ...others] = grapheme;
  const rest = others.join('');
  const folded = foldCase(first);
  if (folded === first) return (first + rest.replace(LOOSE_MARK, '')).normalize('NFC');
  return (folded + (losesMarks(folded) ? rest.replace(MARK, '') : rest)).normalize('NFC');
}

const foldedLetters = (folded: string): string[] => graphemes(folded).map((letter) => letter.normalize('NFC'));

function queryLetters(query: string): string[] {
  return foldedLetters(graphemes(query).map(foldCharacter).join('')).filter((letter) => !BLANK.test(letter));
}

function textLetters(text: string): Letter[] {
  return graphemes(text).flatMap((grapheme, origin) =>
    foldedLetters(foldCharacter(grapheme)).map((letter) => ({ text: letter, origin })),
  );
}

export function isWordStart(letters: readonly Letter[], index: number): boolean {
  return index <= 0 || !WORD.test(letters[index - 1]!.text);
}

/** The places of the query's letters, one after the other; null when one is missing. It never takes a choice back. */
function search(query: readonly string[], letters: readonly Letter[], wordStarts: boolean): number[] | null {
  const chosen: number[] = [];
  for (const wanted of query) {
    const start = (chosen.at(-1) ?? -1) + 1;
    const first = letters.findIndex(({ text }, index) => index >= start && text === wanted);
    if (first < 0) return null;
    const goesOn = chosen.length > 0 && first === start;
    const better =
      wordStarts && !goesOn
        ? letters.findIndex(({ text }, index) => index >= first && text === wanted && isWordStart(letters, index))
        : first;
    chosen.push(better < 0 ? first : better);
  }
  return chosen;
}

function scoreOf(chosen: readonly number[], query: readonly string[], letters: readonly Letter[]): number {
  let score = -Math.floor(Math.min(chosen[0]!, 10) / 2);
  for (const [order, index] of chosen.entries()) {
    score += isWordStart(letters, index) ? 9 : 1;
    if (order === 0) continue;
    const gap = index - chosen[order - 1]! - 1;
    score += gap === 0 ? 6 : -Math.min(gap, 5);
  }
  return query.every((letter, index) => letters[index]?.text === letter) ? score + 20 : score;
}

const lit = (chosen: readonly number[], letters: readonly Letter[]): number[] => [
  ...new Set(chosen.map((index) => letters[index]!.origin)),
];

/** Null when the text does not hold the query's letters in their order. A blank query matches every text. */
export function fuzzyMatch(query: string, text: string): FuzzyResult | null {
  const wanted = queryLetters(query);
  if (wanted.length === 0) return { score: 0, positions: [] };
  const letters = textLetters(text);
  const chosen = search(wanted, letters, true) ?? search(wanted, letters, false);
  return chosen && { score: scoreOf(chosen, wanted, letters), positions: lit(chosen, letters) };
}

/** Null when a word of the query does not stand in the text as it was typed; best at the beginning of a word. */
export function wordMatch(query: string, text: string): FuzzyResult | null {
  const words = query.split(/\s+/).flatMap((typed) => {
    const word = queryLetters(typed);
    return word.length > 0 ? [word] : [];
  });
  const letters = words.length > 0 ? textLetters(text) : [];
  const chosen: number[] = [];
  let score = 0;
  for (const word of words) {
    const stands = (start: number): boolean => word.every((letter, index) => letters[start + index]?.text === letter);
    const places = [...letters.keys()].filter(stands);
    const start = places.find((place) => isWordStart(letters, place)) ?? places[0];
    if (start === undefined) return null;
    const own = word.map((_, index) => start + index);
    chosen.push(...own);
    score += scoreOf(own, word, letters);
  }
  return { score, positions: lit(chosen, letters).toSorted((one, other) => one - other) };
}

/** Whether each piece of a match begins a word, as initials do: the others are letters that happen to be there. */
export function beginsWords(text: string, { positions }: FuzzyResult): boolean {
  const all = graphemes(text);
  return positions.every(
    (place, index) => place === 0 || positions[index - 1] === place - 1 || !WORD.test(all[place - 1]!),
  );
}
