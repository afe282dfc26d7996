import { expect, test } from 'vitest';
import { paneTowards, type PaneDirection } from './directions.ts';

// a big pane at the left, two above one another at the right
const frames = new Map([
  ['big', { x: 0, y: 0, w: 600, h: 600 }],
  ['above', { x: 606, y: 0, w: 400, h: 297 }],
  ['below', { x: 606, y: 303, w: 400, h: 297 }],
]);

const moves: [from: string, direction: PaneDirection, to: string | null][] = [
  ['big', 'right', 'above'], // as near as the other one: the first wins
  ['big', 'left', null],
  ['below', 'left', 'big'],
  ['above', 'down', 'below'],
  ['above', 'right', null],
  ['below', 'up', 'above'],
  ['gone', 'up', null],
];

test.each(moves)('from %s %s is %s', (from, direction, to) => {
  expect(paneTowards(frames, from, direction)).toBe(to);
});
