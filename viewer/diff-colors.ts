// The colours of a diff's lines. A hunk may begin in the middle of a comment, so both sides are read whole: the text as it
// is now, and as it was.
import type { Language } from '@codemirror/language';
import { highlightTree } from '@lezer/highlight';
import type { FileDiff } from '../src/shared/git.ts';
import { colors } from './colors.ts';
import { textBefore, type DiffRow } from './diff-rows.ts';

/** Reading longer texts at once would be felt. */
const LONGEST = 400_000;

export interface Colored {
  /** Of the row, from 0. */
  readonly row: number;
  readonly from: number;
  readonly to: number;
  readonly classes: string;
}

export function colorsOf(rows: readonly DiffRow[], diff: FileDiff, text: string, { parser }: Language): Colored[] {
  if (text.length > LONGEST) return [];
  const now = text.split('\n');
  const found: Colored[] = [];
  const read = (lines: readonly string[], numberOf: (row: DiffRow) => number | undefined): void => {
    const starts: number[] = [];
    let length = 0;
    for (const line of lines) {
      starts.push(length);
      length += line.length + 1;
    }
    const tree = parser.parse(lines.join('\n'));
    rows.forEach((row, index) => {
      const number = numberOf(row);
      const start = number === undefined ? undefined : starts[number - 1];
      if (start === undefined || lines[number! - 1] !== row.t) return; // the file changed since the diff was made
      highlightTree(
        tree,
        colors,
        (from, to, classes) => {
          const begins = Math.max(0, from - start);
          const ends = Math.min(row.t.length, to - start);
          if (begins < ends) found.push({ row: index, from: begins, to: ends, classes });
        },
        start,
        start + row.t.length,
      );
    });
  };
  read(now, ({ k, n }) => (k === 'r' ? undefined : n));
  if (diff.removed > 0) read(textBefore(now, diff.hunks), ({ k, o }) => (k === 'r' ? o : undefined));
  return found.toSorted((one, other) => one.row - other.row || one.from - other.from);
}
