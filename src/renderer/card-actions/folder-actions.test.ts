/*
 * Checks the two decisions behind folders as plain tables: what the folder button does with a
 * selection, and which card a new folder shows. Both functions only read what they are given, so
 * small hand-made workspaces and boards are enough.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { card, terminal, workspaceOf } from '../../../test/cards.ts';
import type { Folder } from '../../shared/workspace.ts';
import type { Attention } from '../canvas/board.ts';
import { cardToOpen, folderAction } from './folder-actions.ts';

const frame = { x: 0, y: 0, w: 100, h: 100 };
/**
 * The active tab goes last in the order: folder('f1', 'f2') has the order f2, f1.
 */
const folder = (active: string, ...others: string[]): Folder => ({ active, order: [...others, active], frame });
const workspace = workspaceOf(
  ['a', 'b', 'f1', 'f2', 'g1', 'g2', 'text'].map((id) => card(id, id === 'text' ? { kind: 'text' } : {})),
  { folders: { f: folder('f1', 'f2'), g: folder('g1', 'g2') } },
);

/**
 * "f1 text" spreads because the text does not count as a card, leaving two cards for two tabs. "f1
 * a" folds because f2 comes along with f1, making three cards against two tabs.
 */
const choices: [ids: string, action: string | null][] = [
  ['', null],
  ['a', null],
  ['a text', null],
  ['a b', 'fold'],
  ['f1', 'spread'],
  ['f1 text', 'spread'],
  ['f1 a', 'fold'],
  ['f1 g1', 'fold'],
];

for (const [ids, action] of choices) {
  test(`the folder button for "${ids}": ${action}`, () => {
    // Splitting an empty string gives one empty id, which the filter removes.
    assert.equal(folderAction(workspace, ids.split(' ').filter(Boolean)), action);
  });
}

/**
 * Listed against their order on the canvas, so that the first in the list is not the expected one
 * by chance. "high" and "low" share x = 100, and only y decides between them.
 */
const cards = [
  terminal('right', { at: [300, 0], pinned: true }),
  terminal('low', { at: [100, 50], pinned: true }),
  terminal('high', { at: [100, 0], pinned: true }),
];
const unpinned = cards.map(({ pinned: _pinned, ...node }) => node);
/**
 * The Maestro is the rightmost card, so position alone would not pick it.
 */
const maestro = unpinned.map((node) =>
  node.id === 'right' ? { ...node, terminal: { ...node.terminal!, maestro: true as const } } : node,
);
const signals = (kinds: Record<string, 'asking' | 'working' | 'done'>) =>
  ({ signal: (id: string) => (kinds[id] ? { kind: kinds[id] } : null) }) as unknown as Attention;
/**
 * A board that gives no hint at all; each row overrides just the fields it is about.
 */
const nothing = { usedAt: new Map<string, number>(), attention: null, chosen: { primary: null } };

/**
 * A row may hold hints of lower rank too: "high" is done and lies before "low", yet "low" wins
 * because done counts for nothing.
 */
const opened: [what: string, nodes: typeof cards, board: Partial<typeof nothing> | object, open: string | undefined][] =
  [
    [
      'the last used, whatever is pinned',
      cards,
      {
        usedAt: new Map([
          ['low', 5],
          ['right', 9],
        ]),
      },
      'right',
    ],
    ['the leftmost pinned, the upper one of two', cards, { attention: signals({ right: 'asking' }) }, 'high'],
    ['what asks, before what works', unpinned, { attention: signals({ high: 'working', right: 'asking' }) }, 'right'],
    ['what works, before the Maestro', maestro, { attention: signals({ low: 'working', high: 'done' }) }, 'low'],
    ['the Maestro', maestro, { chosen: { primary: 'low' } }, 'right'],
    ['the card chosen last', unpinned, { chosen: { primary: 'low' } }, 'low'],
    ['none: the engine decides', unpinned, { chosen: { primary: 'elsewhere' } }, undefined],
  ];

for (const [what, nodes, board, open] of opened) {
  test(`a new folder shows ${what}`, () => assert.equal(cardToOpen(nodes, { ...nothing, ...board }), open));
}
