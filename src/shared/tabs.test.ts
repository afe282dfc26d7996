/*
 * Exercises the tab rules from pane trees up to whole workspaces: reconciling saved tabs,
 * splitting, grouping, moving between groups and finding places on the canvas. The tests build
 * plain workspaces with small helpers, change them through a draft where a rule writes, and read
 * the outcome back mostly through `resolvedTabs`. Expected numbers follow from the gaps and least
 * sizes in the placement code, so changing one of those constants changes results here. Two tables
 * of cases, for the card that opens next and for divider drags, produce one test for each entry.
 */
import { expect, test } from 'vitest';
import { card, workspaceOf } from '../../test/cards.ts';
import { draftOf } from './draft.ts';
import {
  activateTab,
  dropping,
  groupCards,
  keeping,
  moveCardsToGroup,
  resolvedTabs,
  setSplitFractions,
  setWorkspaceView,
  single,
  split,
  splitTab,
  splitTabMoving,
  tabsGroupForNumber,
  tabStripShown,
  unsplit,
} from './tabs.ts';
import { arrangePanes, dragDivider, dropSide, dropTarget, freePlace, placeWithoutCanvas } from './tabs-placement.ts';
import type { TabPane, WorkspaceTabs } from './workspace.ts';
import { LOOSE_ID } from './groups.ts';

const row = (...cards: string[]) => split('row', cards.map(single));
/**
 * Cards stand 200 apart in one line, so their reading order is the order of the arguments.
 */
const cards = (...ids: string[]) => ids.map((id, index) => card(id, { at: [index * 200, 0] }));
/**
 * The arrangement is stored under the key `none`, which is where the cards without a group are
 * looked up.
 */
const saved = (tabs: TabPane[], active?: string): { tabs: WorkspaceTabs } => ({
  tabs: { groups: { none: { tabs, ...(active && { active }) } } },
});
const newGroup = () => 'new';

test('pane trees stay tidy', () => {
  // The inner shares 1 and 3 come to a quarter and three quarters of the outer half, hence 0.125
  // and 0.375 once the two rows are merged into one.
  const nested = split('row', [single('a'), split('row', [single('b'), single('c')], [1, 3])], [0.5, 0.5]);
  expect(keeping(nested, () => true)).toEqual(split('row', ['a', 'b', 'c'].map(single), [0.5, 0.125, 0.375]));
  expect(keeping(row('a', 'b'), (id) => id === 'b')).toEqual(single('b'));
  // With a gone the shares left are both 0 and cannot be scaled up, so the room is divided evenly.
  const hidden = split('row', ['a', 'b', 'c'].map(single), [1, 0, 0]);
  expect(keeping(hidden, (id) => id !== 'a')?.fractions).toEqual([0.5, 0.5]);
});

test('dropping a card beside another', () => {
  const pair = split('row', [single('a'), single('b')], [0.5, 0.5]);
  // The newcomer takes half of its neighbour's share: the 0.5 of b becomes 0.25 for each, and a
  // keeps its own.
  expect(dropping(pair, 'c', 'b', 'right')).toEqual(split('row', ['a', 'b', 'c'].map(single), [0.5, 0.25, 0.25]));
  // Already standing left of b, a would not move, and that is reported as no result instead of an
  // equal tree.
  expect(dropping(pair, 'a', 'b', 'left')).toBeUndefined();
  expect(dropping(pair, 'a', 'b', 'top')).toEqual(split('column', [single('a'), single('b')], [0.5, 0.5]));
});

test('a saved arrangement is reconciled with the cards that are there', () => {
  // The second mention of a is ignored, which leaves b alone in that tab, and the unsaved card
  // gets a tab at the end. The open card has gone, so its neighbour a opens.
  const workspace = workspaceOf(cards('a', 'b', 'new'), saved([row('gone', 'a'), row('a', 'b')], 'gone'));
  expect(resolvedTabs(workspace, null)).toEqual({ tabs: ['a', 'b', 'new'].map(single), active: 'a' });
});

/**
 * Tabs before the gone card are tried from the nearest backwards, but each is read from its front.
 * In the last case this opens b, not c.
 */
const nearest: [what: string, tabs: TabPane[], expected: string][] = [
  ['before it in its split', [row('a', 'gone', 'b')], 'a'],
  ['after it, when it was the first', [row('gone', 'b'), single('a')], 'b'],
  ['in the next tab', [single('a'), single('gone'), row('b', 'c')], 'b'],
  ['in the tab before, when it was the last', [single('a'), row('b', 'c'), single('gone')], 'b'],
];
for (const [where, tabs, expected] of nearest) {
  test(`when the open card has gone, the one ${where} opens`, () => {
    expect(resolvedTabs(workspaceOf(cards('a', 'b', 'c'), saved(tabs, 'gone')), null).active).toBe(expected);
  });
}

test('splitting and taking apart', () => {
  const draft = draftOf(workspaceOf(cards('a', 'b', 'c')));
  splitTab(draft, 'b', 'a', 'right');
  splitTab(draft, 'c', 'b', 'right');
  expect(resolvedTabs(draft, null).tabs).toHaveLength(1);
  activateTab(draft, 'a');
  // Since a is first in its split, the card after it becomes the open one, and a gets the tab
  // right behind the rest.
  unsplit(draft, 'a');
  const { tabs, active } = resolvedTabs(draft, null);
  expect(tabs[1]).toEqual(single('a'));
  expect(active).toBe('b');
});

test('shares of a split have a floor and a matching count', () => {
  const draft = draftOf(workspaceOf(cards('a', 'b'), saved([row('a', 'b')])));
  // 0.01 is raised to the floor of 0.05, and with 0.95 the sum is exactly 1, so scaling changes
  // nothing.
  setSplitFractions(draft, [0.01, 0.95], [], 'a');
  expect(resolvedTabs(draft, null).tabs[0]!.fractions).toEqual([0.05, 0.95]);
  // Neither call may change the tab: the first has three shares for two panes, the second has a
  // sum of 0 because its floor is 0 as well.
  setSplitFractions(draft, [1, 1, 1], [], 'a');
  setSplitFractions(draft, [0, 0], [], 'a', 0);
  expect(resolvedTabs(draft, null).tabs[0]!.fractions).toEqual([0.05, 0.95]);
});

test('a card of another group moves beside its new neighbour', () => {
  const far = card('far', { at: [5000, 0], group: 'g' });
  const draft = draftOf(workspaceOf([...cards('a'), far], { groups: { g: 'G' } }));
  splitTabMoving(draft, 'a', 'far', 'left', newGroup);
  // The loose card joins the one group at hand, so the id from `newGroup` is not used.
  expect(draft.nodes.map((node) => node.group)).toEqual(['g', 'g']);
  expect(draft.nodes[0]!.frame).toMatchObject({ x: 5140, y: 0 });
  expect(draft.tabs?.group).toBe('g');
});

test('cards of a folder move to another group together, with their folder', () => {
  const far = card('far', { at: [5000, 0], group: 'g' });
  const frame = { x: 300, y: 900, w: 100, h: 100 };
  const folders = { f: { active: 'a', order: ['a', 'b'], frame } };
  const draft = draftOf(workspaceOf([...cards('a', 'b'), far], { groups: { g: 'G' }, folders }));
  // Moving a takes b along, so b is skipped when its turn comes and the folder is placed only
  // once.
  moveCardsToGroup(draft, ['a', 'b'], 'g', newGroup);
  expect(draft.nodes.map((node) => node.group)).toEqual(['g', 'g', 'g']);
  expect(draft.folders!.f!.frame).toMatchObject({ x: 5140, y: 0 });
});

test('moving to a group that has lost its last card makes a new one', () => {
  const draft = draftOf(workspaceOf(cards('a', 'b')));
  moveCardsToGroup(draft, ['a', 'b'], 'gone', newGroup);
  expect(draft.nodes.map((node) => node.group)).toEqual(['new', 'new']);
});

test('grouping keeps a group that is chosen whole: the named one, then the larger', () => {
  const grouped = (id: string, group: string | null) => card(id, { group });
  const nodes = [grouped('a', 'x'), grouped('b', 'x'), grouped('c', 'y'), grouped('d', null), grouped('e', 'z')];
  const groupOfAll = (ids: string[], groups: Record<string, string>) =>
    groupCards(draftOf(workspaceOf(nodes, { groups })), ids, newGroup);
  // One group plus a loose card is enough to join that group, although b of the same group was not
  // chosen.
  expect(groupOfAll(['a', 'd'], {})).toBe('x');
  // A name counts before size: y has one card and wins over x with two. When both are named, size
  // decides.
  expect(groupOfAll(['a', 'b', 'c'], { y: 'Y' })).toBe('y');
  expect(groupOfAll(['a', 'b', 'c'], { x: 'X', y: 'Y' })).toBe('x');
  // Both groups are unnamed and hold one card, so the greater id wins the tie.
  expect(groupOfAll(['c', 'e'], {})).toBe('z');
  // Without b the group x is not chosen whole and drops out despite its name.
  expect(groupOfAll(['a', 'c', 'd'], { x: 'X' })).toBe('y');
});

test('entering the tabs view shows what was in view', () => {
  const workspace = workspaceOf([card('a', { group: 'g' }), card('b'), card('text', { kind: 'text', group: 'h' })]);
  const shown = (selected: string | null, inView: string | null) => {
    const draft = draftOf(workspace);
    setWorkspaceView(draft, 'tabs', selected, inView);
    return draft.tabs && (draft.tabs.group ?? null);
  };
  expect(shown('a', null)).toBe('g');
  expect(shown(null, LOOSE_ID.toLowerCase())).toBeNull();
  // The only node of h is a text, which is no card, so h has no tabs and nothing is stored.
  expect(shown(null, 'h')).toBeUndefined();
  // A selected node rules out the group in view, even when it is not a card and cannot be opened.
  expect(shown('text', 'g')).toBeUndefined();
  expect(tabsGroupForNumber(workspace, 2)).toBeNull();
});

test('the tab strip shows whole chips, the open one among them', () => {
  // All three chips need 302. With 40 set aside, 210.5 is left, which holds two chips at 201, so
  // chip 1 makes way for the open chip 2.
  expect(tabStripShown([100, 100, 100], 1, 250, 40, 2)).toEqual([0, 2]);
  expect(tabStripShown([100, 100, 100], 1, 302, 40, 2)).toEqual([0, 1, 2]);
  // Not even one chip fits, yet the first is shown so that the strip is not empty.
  expect(tabStripShown([100], 1, 20, 40, null)).toEqual([0]);
});

test('panes fill their room to the last pixel', () => {
  const { panes, gaps } = arrangePanes(row('a', 'b', 'c'), { x: 0, y: 0, w: 1000, h: 10 });
  // Two gaps of 6 leave 988, a third of which rounds to 329. The last pane runs to the edge and
  // takes the odd pixel.
  expect(panes.map((pane) => [pane.rect.x, pane.rect.w])).toEqual([
    [0, 329],
    [335, 329],
    [670, 330],
  ]);
  expect(gaps.map((gap) => gap.rect.x)).toEqual([329, 664]);
});

test('aiming at a side of a pane', () => {
  const bounds = { x: 0, y: 0, w: 100, h: 100 };
  // The centre is equally far from all sides, and the first one listed wins.
  expect(dropSide({ x: 50, y: 50 }, bounds)).toBe('left');
  expect(dropSide({ x: 100, y: 50 }, bounds)).toBeNull();
  const { panes } = arrangePanes(row('a', 'b'), bounds);
  expect(dropTarget(row('a', 'b'), panes, bounds, 'b', { x: 40, y: 50 })).toBeNull(); // it stands there already
  // Pane a is 47 wide, so x 40 is nearest its right side, where b stands already, and x 3 is
  // nearest its left.
  expect(dropTarget(row('a', 'b'), panes, bounds, 'b', { x: 3, y: 50 })).toMatchObject({ target: 'a', side: 'left' });
});

/**
 * The least share is 180 / 1200 = 0.15 in the first case. In the others a quarter of the pair's
 * sum is smaller and applies: 0.25 and 0.05.
 */
const drags: [room: number, shares: [number, number], first: number][] = [
  [1200, [0.5, 0.5], 0.15],
  [600, [0.5, 0.5], 0.25],
  [1200, [0.1, 0.1], 0.05],
];
for (const [room, shares, first] of drags) {
  test(`dragging a divider in a room of ${room} stops at ${first}`, () => {
    const gap = { row: true, split: { x: 0, y: 0, w: room + 6, h: 10 }, count: 2 };
    expect(dragDivider(shares, 0, gap, -500)?.[0]).toBeCloseTo(first);
  });
}

test('new places keep clear of cards and of other groups', () => {
  expect(placeWithoutCanvas(workspaceOf([]), { w: 10, h: 10 }, null)).toEqual({ x: 0, y: 0 });
  const box = { x: 3, y: 3, w: 100, h: 100 };
  const alone = workspaceOf([card('a', { at: [103, 3] })]);
  // The box ends at 103 where the card begins, and touching edges do not count as overlapping.
  expect(freePlace(alone, box)).toEqual({ x: 3, y: 3 });
  const beside = workspaceOf([card('a', { at: [50, 0], group: 'g' })]);
  // The outline starts at 34. Less 30 and the box's width of 100 that gives -96, which snaps to
  // -100.
  expect(freePlace(beside, box)).toEqual({ x: -100, y: 0 }); // 16 for the outline, 30 between, on the grid
});

test('a folder keeps its room where it has moved to', () => {
  const frame = { x: 900, y: 0, w: 400, h: 100 };
  const folders = { f: { active: 'a', order: ['a', 'b'], frame, anchor: { x: 0, y: 0 } } };
  const workspace = workspaceOf(cards('a', 'b'), { folders });
  expect(freePlace(workspace, { x: 1000, y: 0, w: 100, h: 100 })).not.toEqual({ x: 1000, y: 0 });
  // The folder's right edge at 1300 plus 80 to other cards. The cards' own frames at 0 and 200
  // play no part.
  expect(placeWithoutCanvas(workspace, { w: 100, h: 100 }, null)).toEqual({ x: 1380, y: 0 });
});
