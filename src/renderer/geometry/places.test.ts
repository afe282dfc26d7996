/*
 * Checks where frames end up when cards are resized, snapped, newly placed or opened beside
 * another, and which ones count as nearest in view. Most cases are rows of one table that pair a
 * computed frame with the expected one. Opening many cards in a row and ranking by distance have
 * tests of their own.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { spotBeside } from '../../shared/beside.ts';
import type { Frame } from '../../shared/workspace.ts';
import { freeSpot, nextSpot } from './free-spot.ts';
import { intersects, unionAll } from './rects.ts';
import { nearestVisible } from './reading-order.ts';
import { resizeFrame, roundFrame, snapEdges, snapResized } from './resize.ts';

const frame = (x: number, y: number, w: number, h: number): Frame => ({ x, y, w, h });
/**
 * Its right edge is at 400 and its bottom at 300, from which the expected frames below follow.
 */
const start = frame(100, 100, 300, 200);
const min = { w: 200, h: 120 };
const cam = { x: 0, y: 0, zoom: 1 };
const view = { left: 200, top: 0, w: 1000, h: 800 };
const size = { w: 300, h: 200 };
const middle = frame(560, 300, 300, 200);

/**
 * The calls run while the table is built, before any test is registered. In the first row the
 * pointer's 500 would leave a negative width, so the minimum of 200 holds and x becomes 400 - 200.
 * In the snap to a neighbour, 435 less the gap of 20 is 415, within reach of the edge at 400.
 */
const places: [what: string, actual: Frame, expected: Frame][] = [
  ['a resize to the left keeps the right edge', resizeFrame(start, 'w', 500, 0, min), frame(200, 100, 200, 200)],
  ['a resize of a corner moves both sides', resizeFrame(start, 'ne', 30, -40, min), frame(100, 60, 330, 240)],
  ['its end goes to the step, halves upward', snapResized(frame(100, 100, 305, 200), 'e'), frame(100, 100, 310, 200)],
  ['and keeps the edge that did not move', snapResized(frame(97, 100, 303, 200), 'w'), frame(100, 100, 300, 200)],
  [
    'an edge is pulled one gap away from a neighbour',
    snapEdges(start, [frame(435, 0, 200, 600)], 24, ['right']),
    frame(100, 100, 315, 200),
  ],
  [
    'the first of two equally near edges pulls',
    snapEdges(start, [frame(90, 350, 90, 90), frame(110, 350, 90, 90)], 24, ['left']),
    frame(90, 100, 310, 200),
  ],
  ['halves round upward, never to a negative zero', roundFrame(frame(-0.5, -2.5, 1.5, 2)), frame(0, -2, 2, 2)],
  ['a new card comes to the middle of the view', freeSpot(cam, view, size, []), middle],
  ['a taken middle makes it look above left first', freeSpot(cam, view, size, [middle]), frame(220, 60, 300, 200)],
  ['a companion stands right of its card', spotBeside(start, size, []), frame(440, 100, 300, 200)],
  ['or as near to that place as can be', spotBeside(start, size, [frame(440, 0, 800, 400)]), frame(440, 440, 300, 200)],
  [
    'where the person sees it',
    spotBeside(start, size, [frame(440, 0, 800, 400)], [], 40, frame(0, 0, 800, 600)),
    frame(100, 340, 300, 200),
  ],
];

// The strict deepEqual tells -0 from 0, which the row about negative zero depends on.
for (const [what, actual, expected] of places) test(`places: ${what}`, () => assert.deepEqual(actual, expected));

test('terminals that are opened one after the other, the view on each, become a block', () => {
  const cards: Frame[] = [];
  for (let count = 0; count < 12; count++) {
    const { x, y, w, h } = cards.at(-1) ?? middle;
    // Moves the camera so that the last card's centre falls on 700, 400, the centre of the view.
    // Before the first card, middle takes that role.
    const onLast = { x: 700 - (x + w / 2), y: 400 - (y + h / 2), zoom: 1 };
    const next = nextSpot(onLast, view, size, cards);
    // Checked before the push, as a card would intersect itself.
    assert.ok(cards.every((card) => !intersects(card, next)));
    cards.push(next);
  }
  const { w, h } = unionAll(cards)!;
  // Room for four by four cards of 300 by 200, each with a gap of 40; twelve in one long row would
  // fail.
  assert.ok(w <= 4 * 340 && h <= 4 * 240, `${w} × ${h}`);
});

test('the cards nearest the middle of the view come first, those outside never', () => {
  const rects = [frame(0, 0, 100, 100), frame(450, 350, 100, 100), frame(300, 300, 100, 100), frame(1000, 0, 100, 100)];
  // The view's centre is 500, 400: the second rectangle is centred on it, the third is about 158
  // away, and the first, about 570 away, falls to the limit of two.
  assert.deepEqual(nearestVisible(rects, frame(0, 0, 1000, 800), 2), [1, 2]);
});
