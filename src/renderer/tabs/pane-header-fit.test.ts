/*
 * Pins the widths at which `fitHeader` drops a button, one pixel on either side.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { fitHeader } from './pane-header-fit.ts';

/**
 * Without a split, no buttons need 146 px and each adds 36, so three need 254. A split starts at
 * 218, so three need 326.
 */
const cases: [width: number, split: boolean, shown: number, unsplit: boolean][] = [
  [254, false, 3, false],
  [253, false, 2, false],
  [100, false, 0, false],
  [326, true, 3, true],
  [325, true, 2, true],
  [254, true, 1, true],
  [218, true, 0, true],
  [217, true, 0, false],
];

for (const [width, split, shown, unsplit] of cases) {
  test(`three buttons in ${width} px${split ? ' of a split' : ''}: ${shown} stay`, () => {
    assert.deepEqual(fitHeader({ width, buttons: [28, 28, 28], split, voice: false }), { shown, unsplit });
  });
}
