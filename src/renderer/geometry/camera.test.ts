/*
 * Checks the camera arithmetic with worked numbers: zooming about a point, fitting a card, reading
 * the engine's camera, and the visible rectangle. It also pins the wheel factors and the easing
 * text of card flights. The table's results are computed while the module loads, so a throw there
 * fails the whole file and not one test.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Camera } from '../../shared/workspace.ts';
import { FLIGHT } from '../canvas/motion.ts';
import { focusCamera, fromEngineCamera, visibleRect, wheelZoomFactor, zoomAt, zoomCentered } from './camera.ts';

const cam = (x: number, y: number, zoom: number): Camera => ({ x, y, zoom });
const area = { x: 240, y: 62, w: 1000, h: 700 };
const view = { left: 240, top: 0, w: 1000, h: 800 };

/**
 * For the small card the fit would be 920 / 400 = 2.3, held at 1. For the huge one it is about
 * 0.1, raised to 0.2, so the card overflows the area but keeps its centre.
 */
const cameras: [what: string, actual: Camera, expected: Camera][] = [
  ['zooming keeps the point under the pointer', zoomAt(cam(0, 0, 1), 100, 50, 2), cam(-100, -50, 2)],
  ['zooming in stops at 200 %', zoomAt(cam(7, 9, 2), 100, 50, 1.5), cam(7, 9, 2)],
  ['zooming about the middle', zoomCentered(cam(0, 0, 1), 0.5, view), cam(370, 200, 0.5)],
  ['a small card shows at its own size', focusCamera({ x: 0, y: 0, w: 400, h: 300 }, area), cam(540, 262, 1)],
  ['a huge one is centred all the same', focusCamera({ x: 0, y: 0, w: 9000, h: 9000 }, area), cam(-160, -488, 0.2)],
  ['the engine tells the point at the corner', fromEngineCamera(cam(-40, -40, 1), 252), cam(292, 40, 1)],
  ['its zoom is kept within ours', fromEngineCamera(cam(100, 10, 5), 0), cam(-200, -20, 2)],
];

for (const [what, actual, expected] of cameras) {
  test(`camera: ${what}`, () => assert.deepEqual(actual, expected));
}

test('the part of the canvas in view is told in whole units', () => {
  assert.deepEqual(visibleRect(cam(0.4, -30, 0.75), view), { x: 319, y: 40, w: 1333, h: 1067 });
});

test('a wheel event that comes alone is a notch when it is large', () => {
  const factors = [
    [-100, 0],
    [100, 0],
    [30, 0],
    [3, 1],
  ].map(([delta, mode]) => wheelZoomFactor(delta!, mode!).toFixed(4));
  // 30 pixels give exp(-0.3). Three lines make 48 pixels, just under the 50 of a notch, so they
  // give exp(-0.48).
  assert.deepEqual(factors, ['1.1200', '0.8929', '0.7408', '0.6188']);
});

test('the spring of card flights comes to rest', () => {
  assert.equal(FLIGHT.duration, 572);
  assert.equal(FLIGHT.easing.split(',').length, 33);
  assert.match(FLIGHT.easing, /^linear\(0\.0000 0\.00%, .*, 1\.0000 100\.00%\)$/);
});
