/*
 * Checks the drag strip against the real styles, because `app-region` comes from them and not from
 * the script.
 */
import '../styles/tokens.css';
import '../styles/canvas.css';
import '../styles/sidebar.css';
import { page } from '@vitest/browser/context';
import { expect, test } from 'vitest';
import { node, openStage, workspace } from '../../../test/pages/canvas-stage.ts';
import { point } from '../../../test/pages/hand.ts';
import { windowChrome } from './window-chrome.ts';

test('the window is moved by the empty canvas at its top, and the cards there stay cards', async () => {
  await page.viewport(800, 600);
  openStage(workspace([node('a', { x: 300, y: 10, w: 200, h: 200 })]));
  document.body.style.setProperty('--canvas-left', '0px');
  windowChrome();
  const moves = (x: number, y: number): boolean => {
    // The move comes first: its height sets the class that the styles may depend on.
    point('pointermove', x, y);
    return getComputedStyle(document.elementFromPoint(x, y)!).getPropertyValue('app-region') === 'drag';
  };
  // The card spans x 300 to 500, so 400 hits it; y 300 is below the strip.
  expect([moves(600, 30), moves(400, 30), moves(600, 300), moves(600, 30)]).toEqual([true, false, false, true]);
});
