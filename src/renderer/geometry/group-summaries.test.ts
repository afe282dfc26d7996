/*
 * Plays runs of clicks on a group and checks what each opens, then tests the choice of the group
 * in view, reordering, and the fit and position of the bar. The click tests carry two pieces of
 * state from step to step, the cards already served and the selection, as a caller of barClick has
 * to.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Frame } from '../../shared/workspace.ts';
import {
  barClick,
  barFit,
  groupInView,
  groupsOffset,
  reorderingGroup,
  runSoFar,
  type GroupCards,
} from './group-summaries.ts';

const group = (cards: Partial<GroupCards>): GroupCards => ({
  members: ['a', 'b', 'c'],
  pinned: null,
  waiting: [],
  working: new Set(),
  maestros: new Set(),
  ...cards,
});

/** What clicks in a row open. Before a click the person may choose another card: "[b] …". */
const runs: [what: string, cards: Partial<GroupCards>, opened: string[]][] = [
  ['nothing to open: the whole group', {}, ['whole', 'whole']],
  ['alerts by age, then the whole group', { waiting: ['b', 'a'] }, ['alert b', 'alert a', 'whole']],
  ['alerts, then the pinned card', { waiting: ['b', 'a'], pinned: 'c' }, ['alert b', 'alert a', 'pinned c', 'whole']],
  ['a pinned card before working ones', { pinned: 'c', working: new Set(['a']) }, ['pinned c', 'whole']],
  ['the first working card', { working: new Set(['b', 'c']) }, ['working b', 'whole']],
  [
    'the one Maestro among working cards',
    { working: new Set(['a', 'c']), maestros: new Set(['c']) },
    ['working c', 'whole'],
  ],
  ['two Maestros lead nobody', { working: new Set(['a', 'c']), maestros: new Set(['b', 'c']) }, ['working a', 'whole']],
  ['alerts again after another card was chosen', { waiting: ['b', 'a'] }, ['alert b', '[c] alert b', 'alert a']],
  ['alerts and pins of other groups do not count', { waiting: ['x'], pinned: 'y' }, ['whole']],
];

for (const [what, cards, opened] of runs) {
  test(`clicks on a group open ${what}`, () => {
    const { members } = group(cards);
    let served: readonly string[] = [];
    let selection = new Set<string>();
    for (const step of opened) {
      // "[c] alert b" splits into the chosen card c and the expected result "alert b"; without
      // brackets chosen is undefined and the selection stays.
      const [, chosen, expected] = /^(?:\[(.)\] )?(.*)$/.exec(step)!;
      if (chosen) selection = new Set([chosen]);
      // A card chosen in between is not the last one served, so the run starts over and the first
      // alert opens again.
      const before = runSoFar(served, selection, members);
      const click = barClick(group(cards), before);
      assert.equal('card' in click ? `${click.kind} ${click.card}` : click.kind, expected);
      // Opening the whole group ends the run, so a further click would begin anew.
      served = 'card' in click ? [...before, click.card] : [];
      if ('card' in click) selection = new Set([click.card]);
    }
  });
}

const at = (id: string, box: Frame, areas?: Frame[]) => ({ id, name: id, members: [], box, ...(areas && { areas }) });
const view = { x: 0, y: 0, w: 800, h: 400 }; // reach: 100 from the point (400, 200)

// Both first groups hold the middle at distance 0, so area decides. The far box, widened by 12,
// starts at 508: 108 from the middle and out of reach. The loose area is taken as it is and starts
// at 490, only 90 away.
test('the view is on the group nearest to its middle, of two around it the smaller one', () => {
  const around = at('around', { x: 0, y: 0, w: 800, h: 400 });
  const inner = at('inner', { x: 300, y: 100, w: 200, h: 200 });
  const far = at('far', { x: 520, y: 0, w: 200, h: 400 });
  assert.equal(groupInView([around, inner], view), 'inner');
  assert.equal(groupInView([far], view), null);
  assert.equal(groupInView([far, at('loose', far.box, [{ x: 490, y: 150, w: 50, h: 50 }])], view), 'loose');
  assert.equal(groupInView([around], { ...view, w: 0 }), null);
});

// The moved id is taken out before the target is looked up, and a target that is not found counts
// as the end.
test('a moved group stands before the one it was dropped on, else last', () => {
  assert.deepEqual(reorderingGroup(['a', 'b', 'c'], 'c', 'a'), ['c', 'a', 'b']);
  assert.deepEqual(reorderingGroup(['a', 'b', 'c'], 'a', null), ['b', 'c', 'a']);
  assert.deepEqual(reorderingGroup(['a', 'b', 'c'], 'a', 'gone'), ['b', 'c', 'a']);
});

test('items that do not fit leave room for the button of the rest', () => {
  const more = () => 50;
  // Three items and two dividers take exactly 308, and no button is needed. One pixel less leaves
  // two items, at 204 + 50 = 254, which is why 253 holds only one.
  assert.equal(barFit([100, 100, 100], 308, 4, more), 3);
  assert.equal(barFit([100, 100, 100], 307, 4, more), 2);
  assert.equal(barFit([100, 100, 100], 253, 4, more), 1);
  assert.equal(barFit([100, 100], 90, 4, more), 0);
});

test('the bar stands in the middle of the window unless a corner is in its way', () => {
  // Half the inset, -125, lies between the limits -334 and 150 and is used as it is.
  assert.equal(groupsOffset(1000, 250, 300, 16, 200), -125);
  // Here the left corner allows no less than 16 - 50 = -34.
  assert.equal(groupsOffset(1000, 250, 900, 16, 60), -34);
  // The left corner asks for at least 101 and the right for at most -150; the upper limit is
  // applied last.
  assert.equal(groupsOffset(1000, 0, 900, 151, 200), -150); // both corners are in its way: the right one wins
});
