/*
 * Checks the rules of folders on small drafts: folding, spreading, adding, taking out and pruning.
 * The operations change the draft in place, so each test builds its own and then looks at its
 * nodes and folders. Several tests chain operations, and there a later expectation rests on what
 * the earlier calls left behind.
 */
import { expect, test } from 'vitest';
import { card, workspaceOf } from '../../test/cards.ts';
import { draftOf, type Draft } from './draft.ts';
import { addToFolder, fold, nodeOf, openTab, pruneFolders, spread, tabs, takeOutOfFolder } from './folders.ts';

const frame = { x: 500, y: 500, w: 100, h: 100 };

/** Cards side by side, 200 apart. */
const row = (...ids: string[]): Draft =>
  draftOf(workspaceOf(ids.map((id, index) => card(id, { at: [index * 200, 0] }))));

/**
 * The key is `f` plus the first id, so folding `a` and others gives `fa`. With no open card named,
 * `fold` takes the highest `z`, the earlier node on a tie.
 */
const folded = (draft: Draft, ...ids: string[]): Draft => {
  fold(draft, ids, undefined, `f${ids[0]}`);
  return draft;
};

test('folds in reading order under the highest card, and leaves board items out', () => {
  const draft = draftOf(
    workspaceOf([
      card('low', { at: [0, 100], z: 2 }),
      card('right', { at: [300, 0], z: 2, group: 'g' }),
      card('left', { at: [100, 40], group: 'other' }),
      card('text', { kind: 'text' }),
    ]),
  );
  expect(fold(draft, ['low', 'right', 'left', 'text'], undefined, 'f')).toBe('f');
  // `left` and `right` differ by 40 in height, which still counts as one row, so x decides; `low`
  // is 60 below `left` and comes last. `low` and `right` tie at `z` 2, and the earlier node opens.
  expect(draft.folders?.f).toMatchObject({ active: 'low', order: ['left', 'right', 'low'], anchor: { x: 0, y: 100 } });
  expect(draft.nodes.map((node) => node.group)).toEqual([null, null, null, null]);
});

test('a card alone is not folded, but its folder is opened for it', () => {
  const draft = row('a', 'b');
  expect(fold(draft, ['a'], undefined, 'f')).toBeNull();
  folded(draft, 'a', 'b');
  // `b` brings `a` along as its folder mate; `fa` is spread first, then both are folded under the
  // new key.
  expect(fold(draft, ['b'], 'b', 'again')).toBe('again');
  expect(Object.keys(draft.folders!)).toEqual(['again']);
});

test('spreading moves the cards as the folder has moved, and out of the way of each other', () => {
  const draft = folded(row('a', 'b', 'c'), 'a', 'b', 'c');
  // The folder has moved by 100 and 50 from its anchor. That takes `b` to x 300, or 290 with its
  // margin, while `a` now ends at 295; so `b` goes to 295 + 40 = 335.
  draft.folders = { fa: { ...draft.folders!.fa!, frame: { x: 100, y: 50, w: 195, h: 100 } } };
  spread(draft, 'fa');
  expect(draft.nodes.map((node) => node.frame)).toEqual([
    { x: 100, y: 50, w: 195, h: 100 },
    { x: 335, y: 50, w: 100, h: 100 }, // it would come closer than 10 to the first
    { x: 500, y: 50, w: 100, h: 100 },
  ]);
  expect(draft).not.toHaveProperty('folders');
});

test('a card brings its folder along, ahead of it, into the group of the card it is dropped on', () => {
  const draft = folded(row('a', 'b', 'target'), 'a', 'b');
  draft.nodes = draft.nodes.map((node) => (node.id === 'target' ? { ...node, group: 'g' } : node));
  draft.groups = { g: 'Nome' };
  // `b` is collected before `a`, so the dragged card ends last and open. Folding first puts all
  // three into the group of `a`, which is none, and drops the name of `g`; both must be restored
  // afterwards.
  expect(addToFolder(draft, ['a'], 'target', 'new')).toBe('new');
  expect(draft.folders).toEqual({
    new: { active: 'a', order: ['target', 'b', 'a'], frame: nodeOf(draft, 'target')!.frame, anchor: { x: 400, y: 0 } },
  });
  expect(draft.groups).toEqual({ g: 'Nome' });
  expect(draft.nodes.every((node) => node.group === 'g')).toBe(true);
  // Both cards are already in the target's folder, so nothing is added.
  expect(addToFolder(draft, ['a', 'b'], 'target', 'again')).toBeNull();
});

test('a folder of two dissolves when one leaves or goes', () => {
  const left = folded(row('a', 'b'), 'a', 'b');
  takeOutOfFolder(left, 'a', frame);
  expect(left).not.toHaveProperty('folders');
  // `b` takes the frame of the dissolved folder, not its own place at x 200.
  expect(left.nodes.map((node) => node.frame)).toEqual([frame, { x: 0, y: 0, w: 100, h: 100 }]);

  const gone = folded(row('a', 'b'), 'a', 'b');
  gone.nodes = gone.nodes.filter((node) => node.id !== 'a');
  pruneFolders(gone);
  expect(gone).not.toHaveProperty('folders');
});

test('the first card left opens when the open one leaves', () => {
  const draft = folded(row('a', 'b', 'c'), 'a', 'b', 'c');
  openTab(draft, 'b');
  takeOutOfFolder(draft, 'b', frame);
  expect(draft.folders!.fa).toMatchObject({ active: 'a', order: ['a', 'c'] });
  expect(tabs(draft, 'fa')).toEqual(['a', 'c']);
});
