/*
 * Checks how chosen paths are split into tracked files to restore and new files to remove, one
 * test for each row of a table.
 */
import { expect, test } from 'vitest';
import { repository } from '../../../../test/file-trees.ts';
import { discarded } from './discarded.ts';

/**
 * "ab/c" is there to show that choosing "a" does not take in a folder whose name merely begins the
 * same.
 */
const { status } = repository(
  { 'a/new': 'untracked', 'a/b': 'modified', 'a/to': 'renamed', 'a/log': 'ignored', 'ab/c': 'deleted' },
  {},
  { renamedFrom: { 'a/to': 'from' } },
);

const cases: [what: string, items: [path: string, isFolder: boolean][], tracked: string[], added: string[]][] = [
  ['a renamed file goes, and its old name comes back', [['a/to', false]], ['from'], ['a/to']],
  ['a folder stands for what changed in it', [['a', true]], ['a/b', 'from'], ['a/new', 'a/to']],
  ['the top stands for everything', [['', true]], ['a/b', 'from', 'ab/c'], ['a/new', 'a/to']],
  [
    'a file in a chosen folder counts once',
    [
      ['a', true],
      ['a/b', false],
    ],
    ['a/b', 'from'],
    ['a/new', 'a/to'],
  ],
  [
    'what git ignores or did not change stays',
    [
      ['a/log', false],
      ['x', false],
    ],
    [],
    [],
  ],
];

for (const [what, items, tracked, added] of cases) {
  test(what, () => {
    const picked = items.map(([path, isFolder]) => ({ path, isFolder }));
    // The order of both lists counts in this comparison, and a path listed twice would fail it.
    expect(discarded(status, picked)).toEqual({ tracked, new: added });
  });
}
