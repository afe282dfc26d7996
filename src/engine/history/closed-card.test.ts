/*
 * Checks that closed cards come back with what they leaned on: folder, group, tab, cables, arrows
 * and window edge. Most tests start from one shared workspace, record cards with `closedCard`,
 * remove them, sometimes change what is left, and then call `putBack` or `putInto`. The record has
 * to be taken before the removal, since it is read from the workspace that still holds the card.
 */
import { expect, test } from 'vitest';
import { card, workspaceOf } from '../../../test/cards.ts';
import { parseDrawingInfo } from '../../shared/card-specs.ts';
import { draftOf } from '../../shared/draft.ts';
import { removeNodes } from '../../shared/remove-nodes.ts';
import type { Workspace } from '../../shared/workspace.ts';
import { closedCard, putBack, putInto } from './closed-card.ts';

/**
 * Away from the cards' own positions, so a card standing here can be recognised as left over from
 * the folder.
 */
const frame = { x: 500, y: 500, w: 300, h: 200 };
const folder = { active: 'b', order: ['a', 'b', 'c'], frame };
const corner = (at: number) => ({ x: at, y: at });
const cable = { id: 'k', from: 'a', to: 'd', kind: 'context' };
const drawing = parseDrawingInfo({
  shape: 'arrow',
  points: [corner(0), corner(1)],
  start: { node: 'a', anchor: corner(0) },
});
/**
 * The tabs stand in another order than the folder, c before b and a, so neither can be rebuilt
 * from the other. The cable and the arrow both hang on a.
 */
const before = workspaceOf(
  [
    card('a', { group: 'g', dock: { side: 'left', width: 300 } }),
    card('b', { at: [200, 0], group: 'g' }),
    card('c', { at: [400, 0], group: 'g' }),
    card('d', { at: [0, 300] }),
    card('arrow', { kind: 'drawing', at: [-200, -200], drawing }),
  ],
  {
    ...{ groups: { g: 'Loja' }, folders: { f: folder }, connections: [cable] },
    tabs: { groups: { g: { tabs: [{ card: 'c' }, { axis: 'column', children: [{ card: 'b' }, { card: 'a' }] }] } } },
  },
);

/** Closes the cards one after the other, and answers them with what is left. */
function closed(...ids: string[]) {
  const draft = draftOf(before);
  const cards = ids.map((id) => {
    // Each record sees what the earlier closings have left: in `closed('a', 'b')`, b is recorded
    // after a has gone.
    const kept = closedCard(
      draft,
      draft.nodes.find((node) => node.id === id)!,
    );
    removeNodes(draft, new Set([id]));
    return kept;
  });
  return { draft, cards };
}

/**
 * Whole workspaces would not compare equal, because `putBack` appends cards to the end of `nodes`.
 */
const leaning = ({ folders, groups, connections, tabs, nodes }: Workspace) => {
  const { start } = nodes.find(({ id }) => id === 'arrow')!.drawing!;
  return { folders, groups, connections, tabs: tabs!.groups.g!.tabs, start };
};

// The last case closes every card of the folder and the group, so both must be rebuilt from the
// records alone.
test.each([['a'], ['b'], ['a', 'b'], ['c', 'b', 'a']])(
  '%s: back in the folder, group and tab, with the cable, the arrow and the edge of the window',
  (...ids) => {
    const { draft, cards } = closed(...ids);
    // The card closed last returns first, undoing the closings step by step.
    putBack(draft, cards.toReversed());
    expect(leaning(draft)).toEqual(leaning(before));
    expect(draft.nodes.find((node) => node.id === 'a')!.dock).toEqual(before.nodes[0]!.dock);
  },
);

test('the open card of a docked folder takes its edge back from the one that stood in for it', () => {
  const dock = { side: 'right', width: 400 } as const;
  const cards = [card('a'), card('b', { dock })];
  const draft = draftOf(workspaceOf(cards, { folders: { f: { active: 'b', order: ['a', 'b'], frame } } }));
  const docks = () => draft.nodes.map((node) => [node.id, node.dock]);
  const kept = closedCard(draft, cards[1]!);
  removeNodes(draft, new Set(['b']));
  // With b gone, a holds the edge. `putBack` has to clear it from a before b is added, since a
  // card already at an edge keeps it.
  expect(docks()).toEqual([['a', dock]]);
  putBack(draft, [kept]);
  expect(docks()).toEqual([
    ['a', undefined],
    ['b', dock],
  ]);
});

test('what others have taken meanwhile stays theirs, and a folder that was moved is left alone', () => {
  const { draft, cards } = closed('a', 'b');
  // At x 900, c no longer matches the folder's recorded frame at x 500, so it counts as moved and
  // is not drawn back in.
  draft.nodes = draft.nodes.map((node) => ({ ...node, frame: { ...node.frame, x: 900 } }));
  // Takes the left edge, which a had when it was closed.
  draft.nodes.push(card('e', { dock: { side: 'left', width: 200 } }));
  putBack(draft, cards);
  expect(draft.nodes.filter((node) => node.dock).map((node) => node.id)).toEqual(['e']);
  expect(draft.folders?.f?.order).not.toContain('c');
});

test('a card joins its folder in the group where that is now', () => {
  const { draft, cards } = closed('a');
  draft.nodes = draft.nodes.map((node) => (node.id === 'd' ? node : { ...node, group: 'h' }));
  draft.groups = { h: 'Site' };
  // The old name `Loja` is added again for a moment, until a joins h with its mates and
  // `dropGroupNames` clears the empty group.
  putBack(draft, cards);
  expect(draft.folders).toEqual(before.folders);
  expect(draft.nodes.find((node) => node.id === 'a')!.group).toBe('h');
  expect(draft.groups).toEqual({ h: 'Site' });
});

test('cards that were closed at once leave the one that has stayed open, and in its new group', () => {
  const draft = draftOf({ ...before, folders: { f: { ...folder, active: 'c' } } });
  // Unlike in `closed`, both records are taken before either card goes, so both hold the full
  // folder.
  const cards = draft.nodes.slice(0, 2).map((node) => closedCard(draft, node));
  removeNodes(draft, new Set(['a', 'b']));
  draft.nodes = draft.nodes.map((node) => (node.id === 'c' ? { ...node, group: 'h' } : node));
  draft.groups = { h: 'Site' };
  // When a joins, its mates are b and c. Only c has stayed, so it gives the open card and group h;
  // going by b would bring back g.
  putBack(draft, cards);
  expect(draft.folders!.f).toMatchObject({ active: 'c', order: folder.order });
  expect(draft.groups).toEqual({ h: 'Site' });
});

test('an arrow comes back without the card that has gone meanwhile', () => {
  const start = { node: 'b', anchor: { x: 1, y: 1 } };
  const drawing = parseDrawingInfo({ shape: 'arrow', start });
  const kept = closedCard(before, card('arrow', { kind: 'drawing', drawing }));
  const { draft } = closed('b');
  putBack(draft, [kept]);
  // The last node is the arrow just put back. The draft already holds another with the same id, so
  // a search by id would find that one first.
  expect(draft.nodes.at(-1)!.drawing!.start).toBeNull();
});

test('into another workspace, cards come to free room in the view, together', () => {
  const { cards } = closed('a', 'd');
  const draft = draftOf(workspaceOf([card('x', { at: [450, 350] })]));
  // Card x lies in the middle of the view, so the pair must make way for it. The two move by one
  // shared offset, which keeps d 300 below a.
  putInto(draft, cards, { x: 0, y: 0, w: 1000, h: 800 });
  const [x, a, d] = draft.nodes.map((node) => node.frame);
  expect({ dx: d!.x - a!.x, dy: d!.y - a!.y }).toEqual({ dx: 0, dy: 300 });
  expect(Math.abs(a!.x - x!.x)).toBeGreaterThanOrEqual(100);
  // The cable returns because both its ends came along; the group g does not cross over.
  expect(draft.connections).toEqual([cable]);
  expect(draft.nodes.map((node) => node.group)).toEqual([null, null, null]);
});
