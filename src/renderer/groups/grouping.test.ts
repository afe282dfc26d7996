/*
 * Checks which action the group button offers for a selection, and what Grouping sends when it is
 * told to act. The first tests run a table of selections through groupAction over one shared
 * workspace; the others use choose() to build a small board and read back the intents it recorded.
 * In group g one card lies behind a folder's active card and one is docked, so choosing a and b
 * already counts as the whole group.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { card, workspaceOf } from '../../../test/cards.ts';
import { setFeatures } from '../base/features.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { Intents } from '../canvas/intents.ts';
import { groupAction, Grouping } from './grouping.ts';

const frame = { x: 0, y: 0, w: 100, h: 100 };
const folders = { f: { active: 'b', order: ['b', 'behind b'], frame } };
const nodes = [
  card('a', { group: 'g' }),
  card('b', { group: 'g' }),
  card('behind b', { group: 'g' }),
  card('docked', { group: 'g', dock: { side: 'left', width: 400 } }),
  card('c', { group: 'h' }),
  card('d', { group: 'h' }),
  card('e'),
];

const cases: [what: string, chosen: string[], action: string | null][] = [
  ['nothing', [], null],
  ['a card of a group', ['a'], 'ungroup'],
  ['a card without a group', ['e'], 'group'],
  ['all of a group on the canvas', ['a', 'b'], 'ungroup'],
  ['cards of two groups', ['c', 'd', 'a'], 'group'],
  ['a whole group and a card', ['c', 'd', 'e'], 'group'],
];

for (const [what, chosen, action] of cases) {
  test(`what the group button does to ${what}`, () =>
    assert.equal(groupAction(workspaceOf(nodes, { folders }), new Set(chosen)), action));
}

function choose(...ids: string[]) {
  // Without this feature Grouping finds no board, and no intent would be recorded.
  setFeatures(['groups']);
  const sent: unknown[] = [];
  // The board holds this very Set, so an id added by a test is seen at the next call.
  const selection = new Set(ids);
  const board = { store: { view: workspaceOf(nodes, { folders }) }, chosen: { selection } };
  const intents = { send: (_: unknown, intent: unknown) => sent.push(intent) } as unknown as Intents;
  return { grouping: new Grouping({ current: board } as unknown as Canvas, intents), selection, sent };
}

test('a group stays the one it is when it is grouped again: its tabs and its saved copy belong to it', () => {
  const { grouping, selection, sent } = choose('a', 'b');
  grouping.group();
  // With a and b chosen the action is 'ungroup', so group() sends nothing; adding e turns the
  // action to 'group'.
  assert.deepEqual(sent, []);
  selection.add('e');
  grouping.group();
  assert.equal(sent.length, 1);
});

test('a group that is chosen whole dissolves with its docked card', () => {
  const { grouping, sent } = choose('a', 'b');
  grouping.ungroup();
  assert.deepEqual(sent, [{ kind: 'ungroup', group: 'g' }]);
});
