/*
 * Checks the outline geometry as plain numbers and path strings, without a DOM. Tables of cases
 * feed snapping, line widths and card outlines; the status band has a test of its own. Path
 * strings are compared exactly, so a change in the order of corners or in number formatting fails
 * here even if the shape looks the same.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Frame } from '../../shared/workspace.ts';
import { bandPath, lineWidths, outlinePath, snapRect } from './outline.ts';
import type { PixelGrid } from './outline.ts';

/**
 * Expected values are written with at most four decimals, so thirds can't match exactly.
 */
const close = (actual: number, expected: number) =>
  assert.ok(Math.abs(actual - expected) < 0.001, `${actual} is not ${expected}`);

const grid = (x: number, y: number, zoom: number, dpr: number): PixelGrid => ({ x, y, zoom, dpr });
const frame = (x: number, y: number, w: number, h: number): Frame => ({ x, y, w, h });

/**
 * In the moved view a unit is 0.75 × 2 = 1.5 device pixels: the left edge falls on (12.5 + 75.75)
 * × 2 = 176.5, rounds to 177, and x grows by 0.5 / 1.5.
 */
const snapped: [what: string, frame: Frame, grid: PixelGrid, expected: Frame][] = [
  ['each edge by itself', frame(0.2, 10.5, 100.3, 50), grid(0, 0, 1, 1), frame(0, 11, 101, 50)],
  [
    'on the grid of a moved view',
    frame(101, 37, 640, 400),
    grid(12.5, -3.5, 0.75, 2),
    frame(101.3333, 37.3333, 640, 400),
  ],
  ['halves upward below zero too', frame(-2.5, 2.5, 10, 10), grid(0, 0, 1, 1), frame(-2, 3, 10, 10)],
  ['not at all without a zoom', frame(0.2, 0.2, 1.5, 1.5), grid(0, 0, 0, 1), frame(0.2, 0.2, 1.5, 1.5)],
];

for (const [what, given, at, expected] of snapped) {
  test(`a frame snaps to device pixels: ${what}`, () => {
    const actual = snapRect(given, at);
    for (const side of ['x', 'y', 'w', 'h'] as const) close(actual[side], expected[side]);
  });
}

// zoom × ratio, then line, ring, ringOutset, edge, edgeOutset, band, cableFloor in canvas units
const widths: number[][] = [
  [0.5, 2, 4, 6, 4, 0, 4, 4],
  [1, 1, 2, 4, 2, 0, 3, 2],
  [1.25, 0.8, 2.4, 4.4, 2.4, 0.4, 3.2, 1.6],
  [1.5, 1.3333, 2, 4.3333, 2, 0.3333, 3.3333, 1.3333],
  [2, 1, 2, 4, 2, 0.5, 3, 1],
  [3, 1, 2, 4, 2, 0.3333, 3, 0.6666],
];

test('lines are whole device pixels and never vanish', () => {
  for (const [scale, ...expected] of widths) {
    // Only the product of zoom and ratio matters, so the ratio stays 1. At 1.25 a ring of 2 units
    // is 2.5 pixels, rounded to 3, which gives 2.4 units.
    const { line, ring, ringOutset, edge, edgeOutset, band, cableFloor } = lineWidths(scale!, 1);
    [line, ring, ringOutset, edge, edgeOutset, band, cableFloor].forEach((width, i) => close(width, expected[i]!));
  }
});

const step =
  'M0 10A10 10 0 0 1 10 0L140 0A10 10 0 0 1 150 10L150 34L388 34A12 12 0 0 1 400 46L400 288A12 12 0 0 1 388 300L12 300A12 12 0 0 1 0 288Z';
/**
 * With an outset of 4 the radii grow too, 10 to 14 and 12 to 16, which keeps the ring parallel to
 * the card's edge.
 */
const ring =
  'M-4 10A14 14 0 0 1 10 -4L140 -4A14 14 0 0 1 154 10L154 30L388 30A16 16 0 0 1 404 46L404 288A16 16 0 0 1 388 304L12 304A16 16 0 0 1 -4 288Z';
const whole = 'M0 10A10 10 0 0 1 10 0L390 0A10 10 0 0 1 400 10L400 288A12 12 0 0 1 388 300L12 300A12 12 0 0 1 0 288Z';
const second =
  'M0 34L60 34L60 10A10 10 0 0 1 70 0L200 0A10 10 0 0 1 210 10L210 34L388 34A12 12 0 0 1 400 46L400 288A12 12 0 0 1 388 300L12 300A12 12 0 0 1 0 288Z';

const outlines: [what: string, actual: string, expected: string][] = [
  ['steps down beside its tab', outlinePath(400, 300, 150, 34, false, 0), step],
  ['grows into a ring', outlinePath(400, 300, 150, 34, false, 4), ring],
  ['has no step under a tab as wide as the card', outlinePath(400, 300, 500, 34, false, 0), whole],
  ['steps on both sides of a tab in the middle', outlinePath(400, 300, 150, 34, false, 0, 12, 10, 60), second],
];

for (const [what, actual, expected] of outlines) {
  test(`a card outline ${what}`, () => assert.equal(actual, expected));
}

test('the status band follows the tab, with square inner corners when it is as thick as their radius', () => {
  const band =
    'M0 13L0 10A10 10 0 0 1 10 0L140 0A10 10 0 0 1 150 10L150 13L147 13L147 10A7 7 0 0 0 140 3L10 3A7 7 0 0 0 3 10L3 13Z';
  assert.equal(bandPath(150, 34, 3), band);
  // A width of 12 exceeds the radius of 10, so the inner radius is clamped to 0 and straight lines
  // replace both inner arcs.
  assert.match(bandPath(150, 34, 12), /L138 12L10 12L12 12L12 13Z$/);
});
