/*
 * Checks the magnet that offers a dragged card a place beside its neighbours, with plain frames
 * and no canvas. A table of cases feeds `tileTarget` one dragged frame each and compares the whole
 * resulting frame, or null. The remaining tests cover what a single call cannot show: keeping an
 * earlier choice, grouping cards into rows, and landing several cards at once. The expected
 * numbers rest on a gap of 20 between tiles.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Frame } from '../../shared/workspace.ts';
import { tileLanding, tileRows, tileTarget, type TileOptions } from './tile-snap.ts';

const frame = (x: number, y: number, w: number, h: number): Frame => ({ x, y, w, h });
const card = frame(0, 0, 400, 300);

/**
 * Widths follow from the gap: between the card's edge at 400 and a next card at 800, the tile runs
 * from 420 to 780, so 360. A next card at 619 leaves only 179, which is refused.
 */
const tiles: [what: string, moving: Frame, others: Frame[], options: TileOptions, expected: Frame | null][] = [
  ['beside a card, as high as it', frame(430, 20, 300, 200), [card], {}, frame(420, 0, 300, 300)],
  ['left of it', frame(-330, 20, 300, 200), [card], {}, frame(-320, 0, 300, 300)],
  ['below it, as wide as it', frame(30, 330, 300, 200), [card], {}, frame(0, 320, 400, 200)],
  ['above it', frame(30, -230, 300, 200), [card], {}, frame(0, -220, 400, 200)],
  ['nothing when no card is near', frame(900, 900, 300, 200), [card], {}, null],
  ['nothing beside a card that stands higher', frame(430, 400, 300, 200), [card], {}, null],
  ['up to the next card', frame(430, 20, 300, 200), [card, frame(800, 0, 400, 300)], {}, frame(420, 0, 360, 300)],
  [
    'at its own size when it may not change',
    frame(30, -230, 300, 200),
    [card],
    { resizable: false },
    frame(0, -220, 300, 200),
  ],
  ['not where it would get too narrow', frame(430, 20, 300, 200), [card, frame(619, 0, 400, 300)], {}, null],
  [
    'beside a whole row, as long as it',
    frame(100, 330, 600, 200),
    [card, frame(420, 0, 400, 300)],
    { focus: { x: 410, y: 420 } },
    frame(0, 320, 820, 200),
  ],
];

for (const [what, moving, others, options, expected] of tiles) {
  test(`the magnet offers a tile: ${what}`, () => assert.deepEqual(tileTarget(moving, others, 40, options), expected));
}

test('the chosen tile stays while it is nearly as good', () => {
  // The reach of 100 gives the current tile a lead of 50. At 505 the distances are 85 and 75, so
  // it stays; at 540 they are 120 and 40, so it loses.
  const others = [card, frame(900, 0, 400, 300)];
  const current = frame(420, 0, 300, 300);
  const moving = (x: number) => tileTarget(frame(x, 0, 300, 300), others, 100, { resizable: false, current });
  assert.equal(moving(505)?.x, 420); // the other tile, at 580, is 10 nearer
  assert.equal(moving(540)?.x, 580);
});

test('cards in line make a row, but for a gap or a step', () => {
  // The tops differ by 40, so only the bottom edges can line up, with a tolerance of 1. The gap
  // may be at most 30, one and a half tile gaps.
  const beside = (x: number, bottom: number) => tileRows([card, frame(x, 40, 200, bottom - 40)]).length;
  assert.deepEqual([beside(420, 300.8), beside(420, 301.5), beside(430, 300), beside(431, 300)], [1, 0, 1, 0]);
});

test('several cards keep their sizes on a tile', () => {
  const frames = new Map([
    ['a', frame(10, 10, 100, 100)],
    ['b', frame(130, 30, 100, 100)],
  ]);
  assert.deepEqual(
    [...tileLanding(frames, frame(400, 0, 999, 999)).values()],
    [frame(400, 0, 100, 100), frame(520, 20, 100, 100)],
  );
});
