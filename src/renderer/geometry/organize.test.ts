/*
 * Checks the reading layout of organize on small sets of cards, and the grid and distribution of
 * tile-arrange at the end. The card helper builds items of 200 by 100, and corners reduces a plan
 * to the top-left corner of each card. Since toEqual compares the whole object, a card missing
 * from the plan, or one too many, fails as well.
 */
import { expect, test } from 'vitest';
import { organize, type ArrangeItem } from './organize.ts';
import { align, grid } from './tile-arrange.ts';

const view = { w: 1000, h: 600 };
const card = (id: string, x: number, y: number, rest: Partial<ArrangeItem> = {}): ArrangeItem => ({
  id,
  frame: { x, y, w: 200, h: 100 },
  role: 'fixed',
  ...rest,
});
const corners = (frames: ReadonlyMap<string, { x: number; y: number }>) =>
  Object.fromEntries([...frames].map(([id, { x, y }]) => [id, [x, y]]));

test('a Maestro stands centred over rows of at most four recruits; a recruit without its Maestro is an ordinary card', () => {
  // Five recruits overflow a row of four, so r4 gets a second row of its own.
  const team = Array.from({ length: 5 }, (_, index) =>
    card(`r${index}`, index * 300, 500, { slot: { slot: 'recruit', of: 'm' } }),
  );
  const stray = card('stray', 0, 900, { slot: { slot: 'recruit', of: 'gone' } });
  const { frames, size } = organize([card('m', 0, 0, { slot: { slot: 'maestro' } }), ...team, stray], view);
  // Four cards and three gaps of 20 make the team 860 wide, so the Maestro starts at (860 - 200) /
  // 2 = 330. The first row is at 100 + 60 = 160, and the stray follows the last row, which ends at
  // 420, after a section gap of 60.
  expect(corners(frames)).toEqual({
    m: [330, 0],
    r0: [0, 160],
    r1: [220, 160],
    r2: [440, 160],
    r3: [660, 160],
    r4: [330, 320],
    stray: [0, 480],
  });
  expect(size).toEqual({ w: 860, h: 580 });
});

test('titles head the row beside or below them; an unchosen title without a row stays where it is', () => {
  const title = (id: string, x: number, y: number, selected: boolean) =>
    card(id, x, y, { isTitle: true, selected, frame: { x, y, w: 80, h: 30 } });
  const { frames } = organize(
    [
      title('near', -180, 20, false),
      title('far', 5000, 5000, false),
      title('alone', 0, 3000, true),
      card('a', 0, 0),
      card('b', 300, 0),
    ],
    view,
  );
  // The title is 30 high and its gap 12, hence 42 for the row; that row ends at 142, and 60 more
  // gives 202. An absent key means the card keeps its place.
  expect(corners(frames)).toEqual({ near: [0, 0], a: [0, 42], b: [220, 42], alone: [0, 202] });
});

test('notes stand at the left and attachments at the right, also without anything between them', () => {
  const note = card('n', 0, 0, { slot: { slot: 'note' } });
  const picture = card('p', 0, 0, { slot: { slot: 'attachment' } });
  expect(corners(organize([note, picture, card('a', 0, 0)], view).frames)).toEqual({
    a: [280, 0],
    n: [0, 0],
    p: [560, 0],
  });
  // With no middle block, only one column gap of 80 separates the two columns.
  expect(corners(organize([note, picture], view).frames)).toEqual({ n: [0, 0], p: [280, 0] });
});

test('the grid stretches cards to their cells; distribution keeps the outer cards', () => {
  const items = [
    [7, 3, 100, 50],
    [150, 0, 60, 80],
    [300, 10, 40, 20],
  ].map(([x, y, w, h], index) => ({
    id: `${index}`,
    frame: { x: x!, y: y!, w: w!, h: h! },
    stretches: index < 2,
  }));
  expect(Object.fromEntries(grid(items))).toEqual({
    0: { x: 0, y: 0, w: 100, h: 80 },
    1: { x: 120, y: 0, w: 60, h: 80 },
    2: { x: 200, y: 0, w: 40, h: 20 },
  });
  const frames = new Map(items.map(({ id, frame }) => [id, frame]));
  // The span of 333 less 200 of card widths leaves two gaps of 66.5, so the second card starts at
  // 7 + 100 + 66.5.
  expect([...align(frames, 'distributeX').values()].map(({ x }) => x)).toEqual([7, 173.5, 300]);
});
