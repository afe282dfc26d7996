// How the voice measures and trims text. People count what they see as one letter, whatever it is made of.
import { graphemes } from '../graphemes.ts';

const LABEL = { whole: 26, kept: 25 } as const;

/** White space here is also U+0085, an old line break that other trimming leaves. */
export const SPACES = /[\s\u0085]+/u;

const isSpace = (letter: string): boolean => letter === '\u0085' || letter.trim() === '';

export function trim(text: string): string {
  let start = 0;
  let end = text.length;
  while (start < end && isSpace(text[start]!)) start++;
  while (end > start && isSpace(text[end - 1]!)) end--;
  return text.slice(start, end);
}

export const letters = (text: string): number => graphemes(text).length;

/** What the mascot carries of a phrase: its first line, short enough to read in passing. */
export function packetSnippet(text: string): string {
  const line = text.split('\n', 1)[0]!;
  if (letters(line) <= LABEL.whole) return line;
  const kept = [...line].slice(0, LABEL.kept).join('');
  return `${kept.replace(/[ \t]+$/, '')}…`;
}
