/*
 * Checks `placeBeside` along one row, with each pair giving a left edge and a width.
 */
import { expect, test } from 'vitest';
import { placeBeside } from './placement.ts';

const frame = (x: number, w: number) => ({ x, y: 0, w, h: 400 });
const visible = { x: 0, y: 0, w: 1300, h: 800 };

/**
 * In the second case 1200 reaches both limits of 780, so the terminal shrinks to 800 and the tree
 * starts at 820. In the last, 700 is too narrow, so the tree steps by 400 from 720 to 1520.
 */
const cases: [
  what: string,
  terminal: [number, number],
  others: [number, number][],
  tree: [number, number],
  narrowed?: number,
][] = [
  ['beside it, when there is room in view', [0, 600], [], [620, 380]],
  ['a wide terminal gives up its right side', [0, 1200], [[1210, 300]], [820, 380], 800],
  ['a wide terminal whose right side is out of view', [0, 1000], [], [620, 380], 600],
  ['further right, past what stands there', [0, 700], [[800, 500]], [1520, 380]],
];

test.each(cases)('%s', (_, [x, w], others, tree, narrowed) => {
  const placed = placeBeside(
    frame(x, w),
    others.map(([left, width]) => frame(left, width)),
    visible,
  );
  expect(placed).toEqual({ tree: frame(...tree), ...(narrowed && { terminal: frame(x, narrowed) }) });
});
