/*
 * Checks that undoing hunks in a file's present lines gives back the former ones.
 */
import { expect, test } from 'vitest';
import type { DiffHunk, DiffLine } from '../src/shared/git.ts';
import { textBefore } from './diff-rows.ts';

const hunk = (...lines: DiffLine[]): DiffHunk => ({ header: '@@', lines });

// Each letter is a line. In the last case `c` has only its old number, 3, so two lines are copied
// before it is put back.
test.each<[string, string, string, DiffHunk[]]>([
  ['nothing', 'a b c', 'a b c', []],
  [
    'several places',
    'a B c d e',
    'a b c e f',
    [
      hunk({ k: 'r', t: 'b', o: 2 }, { k: 'a', t: 'B', n: 2 }, { k: 'c', t: 'c', o: 3, n: 3 }),
      hunk({ k: 'a', t: 'd', n: 4 }, { k: 'c', t: 'e', o: 4, n: 5 }, { k: 'r', t: 'f', o: 5 }),
    ],
  ],
  ['a place that only lost lines', 'a b d', 'a b c d', [hunk({ k: 'r', t: 'c', o: 3 })]],
])('the text as it was before changes in %s', (_, now, before, hunks) => {
  expect(textBefore(now.split(' '), hunks)).toEqual(before.split(' '));
});
