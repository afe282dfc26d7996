/*
 * Checks placeNewTab() on a small workspace: one intent that gains a group, a neighbour and a new
 * origin, and three that must come back untouched.
 */
import assert from 'node:assert/strict';
import { afterAll, beforeAll, test } from 'vitest';
import { card, terminal, workspaceOf } from '../../../test/cards.ts';
import type { Intent } from '../../shared/intents.ts';
import { LOCAL } from '../../shared/target.ts';
import { setFeatures } from '../base/features.ts';
import { placeNewTab } from './placement.ts';

// Two terminals of the group “g” show as tabs, the second one open; a note has no group.

const frame = (x: number) => ({ x, y: 0, w: 400, h: 300 });
const shown = workspaceOf(
  [terminal('a', { group: 'g', frame: frame(0) }), terminal('b', { group: 'g', frame: frame(500) }), card('n')],
  { view: 'tabs', tabs: { group: 'g', groups: { g: { tabs: [{ card: 'a' }, { card: 'b' }], active: 'b' } } } },
);
/**
 * The same cards and tabs without the tabs view, so the view alone makes the difference.
 */
const canvas = { ...shown, view: undefined } as unknown as typeof shown;
const making: Intent = { kind: 'createTerminal', title: 'Shell', target: LOCAL, frame: { x: 9, y: 9, w: 600, h: 350 } };

// Without this feature placeNewTab() returns at once and the first test would fail.
beforeAll(() => setFeatures(['tabs']));
afterAll(() => setFeatures([]));

test('a new card gets its tab after the open one, and a free place beside the group that shows', () => {
  const placed = placeNewTab(making, shown);
  // The x of 940 lies 40 beyond the right edge of b (500 + 400). The size stays 600 × 350; only
  // the origin is replaced.
  assert.deepEqual(placed, { ...making, group: 'g', insertAfter: 'b', frame: { x: 940, y: 0, w: 600, h: 350 } });
});

/**
 * A group of null still counts as named, because the code asks whether the property exists.
 */
const left: [what: string, intent: Intent, workspace: typeof shown][] = [
  ['while the canvas shows', making, canvas],
  ['when it names its group', { ...making, group: null }, shown],
  ['when it makes no card', { kind: 'renameNode', node: 'a', title: 'Testes' }, shown],
];
for (const [when, intent, workspace] of left) {
  // Strict equality on objects means the very same intent comes back, not a copy.
  test(`an intent stays as it is ${when}`, () => assert.equal(placeNewTab(intent, workspace), intent));
}
