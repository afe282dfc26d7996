/*
 * Plays one second of display frames through `frameDue`, handing each answer back as the next
 * deadline, and counts the frames that would be painted.
 */
import { expect, test } from 'vitest';
import { frameDue } from './overlay.ts';

test.each([
  [60, 60, 61],
  [120, 60, 61],
  [144, 60, 73],
  [240, 60, 61],
  [30, 30, 30],
])('at %d Hz between %d and %d frames a second are painted', (rate, least, most) => {
  let painted = 0;
  let deadline = -Infinity;
  for (let frame = 0; frame < rate; frame++) {
    const next = frameDue((frame * 1000) / rate, deadline);
    if (next === null) continue;
    painted++;
    deadline = next;
  }
  expect(painted).toBeGreaterThanOrEqual(least);
  expect(painted).toBeLessThanOrEqual(most);
});
