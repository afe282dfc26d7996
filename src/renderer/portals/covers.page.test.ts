/*
 * Checks coversOf against real layout, on which its answer depends.
 */
import { expect, test } from 'vitest';
import { coversOf } from './covers.ts';

test('a notice covers a page, also from within a box that has no place of its own', () => {
  document.body.innerHTML = `
    <div style="position: absolute; inset: 0"><p id="page" style="height: 100px; margin: 0"></p></div>
    <div style="display: contents">
      <div style="position: absolute; z-index: 2; top: 80px; width: 50px; height: 40px; background: red"></div>
      <div style="position: absolute; top: 200px; width: 50px; height: 40px; background: red"></div>
      <div style="display: none; background: red"></div>
    </div>`;
  // The page reaches from 0 to 100 px. The first box, from 80 to 120, overlaps it; the second
  // starts at 200, and the third is not displayed.
  expect(coversOf(document.getElementById('page')!).map(({ top, height }) => [top, height])).toEqual([[80, 40]]);
});
