/*
 * Checks how tabs share the room they get: layoutTabs for the row of folder tabs, as a table of
 * cases, and fitTab for the tab of one card. Letters have fixed widths here, 10 through `wide` and
 * 7 in fitTab, so the expected numbers can be worked out by hand.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { layoutTabs, type FolderTab } from './folder-tabs.ts';
import { fitTab } from './tab-width.ts';

const tab = (id: string, title: string, status: FolderTab['status'] = null): FolderTab => ({
  id,
  title,
  icon: '',
  status,
});
const wide = (title: string) => title.length * 10;

/**
 * In the first case the closed tab "Um" is 64 wide and 3 lies between tabs, so the open one starts
 * at 67 and plusX is 67 + 150 + 3 + 84 + 3 = 307.
 */
const rows: [what: string, tabs: FolderTab[], width: number, expected: number[]][] = [
  // openX, openWidth, then the widths of the closed tabs, plusX, row
  ["keeps the folder's order", [tab('a', 'Um'), tab('open', 'x'), tab('c', 'Dois')], 600, [67, 150, 64, 84, 307, 337]],
  ['leaves room for a dot', [tab('open', 'x'), tab('b', 'Um', 'working')], 600, [0, 150, 77, 233, 263]],
  [
    'cuts long titles to one width, short ones never',
    [tab('open', 'x'), tab('b', 'Um'), tab('c', 'Um título longo')],
    300,
    [0, 118.5, 64, 78.5, 270, 300],
  ],
  [
    'caps a row that has no room at all',
    [tab('open', 'x'), tab('b', 'Um'), tab('c', 'Um')],
    120,
    [0, 0, 42, 42, 93, 120],
  ],
];

for (const [what, tabs, width, expected] of rows) {
  test(`the row of folder tabs ${what}`, () => {
    const { openX, openWidth, others, plusX, row } = layoutTabs({ key: 'f', open: 'open', tabs }, width, 150, wide);
    assert.deepEqual([openX, openWidth, ...others.map((other) => other.width), plusX, row], expected);
  });
}

test('in a narrow tab the AI button goes first, then the last badges, never the whole title', () => {
  const content = { title: 'Dez letras', status: '', signal: '', unsaved: false, name: true, badges: [60, 60, 60] };
  // Frame 69.5, title 70 and three badges of 64 make 331.5. At 340 the button's 20 would pass 328;
  // at 250 two badges go, and with the title counted as 56 the rest needs 189.5, which even 190
  // holds.
  const fits = [500, 340, 250, 190].map((width) => fitTab(content, width)); // without a page a letter counts 7
  assert.deepEqual(
    fits.map(({ name, badges }) => [name, badges]),
    [
      [true, 3],
      [false, 3],
      [false, 1],
      [false, 1],
    ],
  );
});
