/*
 * Plays wheel samples through the classifier, checking the device guessed after each one, and
 * through the canvas's wheel, checking the camera left at the end. Each row gets a new object,
 * since both carry a gesture from one sample to the next. Time stamps matter: a gap over 150 ms
 * begins another gesture.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Camera } from '../../../shared/workspace.ts';
import { CanvasWheel, WheelClassifier, type WheelSample, type WheelSource } from './wheel.ts';

// Samples as the devices send them: [milliseconds, deltaX, deltaY], more fields where they matter.
type Recorded = [time: number, deltaX: number, deltaY: number, more?: Partial<WheelSample>];

const sample = ([time, deltaX, deltaY, more]: Recorded): WheelSample => ({
  ...{ time, deltaX, deltaY, deltaMode: 0, wheelDeltaY: 0, dpr: 1, x: 400, y: 300 },
  ...{ ctrl: false, alt: false, meta: false, shift: false, overContent: false },
  ...more,
});

/**
 * A notch of 100 px gets a legacy delta of -120, which counts as one notch; 300 px gets -360,
 * which counts as three.
 */
const notch = (time: number, deltaY: number): Recorded => [time, 0, deltaY, { wheelDeltaY: -deltaY * 1.2 }];
/**
 * 125 px fits no notch as it stands, but 125 / 1.25 = 100 does.
 */
const scaled = { dpr: 1.25 };
const lines = { deltaMode: 1 };
const pinch = { ctrl: true };

/**
 * The guess may change within a row. 68 px fits no notch or step, so it passes for a touchpad
 * until its repeat 40 ms later shows a wheel. 15 px is a step and takes the device of a gesture
 * less than a second old: touchpad after 300 ms, but mouse after 1300 ms.
 */
const gestures: [what: string, samples: Recorded[], sources: WheelSource[]][] = [
  ['notches of 100 px', [notch(0, 100), notch(60, 100), notch(110, 100)], ['mouse', 'mouse', 'mouse']],
  [
    'notches seen through a screen scaled to 125 %',
    [
      [0, 0, 125, scaled],
      [90, 0, 125, scaled],
    ],
    ['mouse', 'mouse'],
  ],
  [
    'whole lines',
    [
      [0, 0, 3, lines],
      [40, 0, 3, lines],
    ],
    ['mouse', 'mouse'],
  ],
  [
    'two fingers',
    [
      [0, 0, 1],
      [8, 0, 4],
      [16, 0, 9],
      [24, 1, 17],
    ],
    ['touchpad', 'touchpad', 'touchpad', 'touchpad'],
  ],
  [
    'two fingers with a fling that passes a notch',
    [
      [0, 0, 41],
      [16, 0, 100],
      [32, 0, 87],
    ],
    ['touchpad', 'touchpad', 'touchpad'],
  ],
  [
    'a pinch',
    [
      [0, 0, -1.4, pinch],
      [16, 0, -2.6, pinch],
    ],
    ['touchpad', 'touchpad'],
  ],
  [
    'an unknown wheel that repeats its step',
    [
      [0, 0, 68],
      [40, 0, 68],
      [80, 0, 68],
    ],
    ['touchpad', 'mouse', 'mouse'],
  ],
  [
    'a touchpad that began with a notch',
    [
      [0, 0, 100],
      [16, 0, 37],
      [32, 0, 100],
    ],
    ['mouse', 'touchpad', 'touchpad'],
  ],
  [
    'a touchpad, sure once it moves sideways too',
    [
      [0, 0, 100],
      [16, 3, 90],
    ],
    ['mouse', 'touchpad'],
  ],
  [
    'small steps after a touchpad',
    [
      [0, 0, 41],
      [300, 0, 15],
    ],
    ['touchpad', 'touchpad'],
  ],
  [
    'small steps after a long pause',
    [
      [0, 0, 41],
      [1300, 0, 15],
    ],
    ['touchpad', 'mouse'],
  ],
];

for (const [what, samples, sources] of gestures) {
  test(`the wheel's device is told by ${what}`, () => {
    const classifier = new WheelClassifier();
    assert.deepEqual(
      samples.map((one) => classifier.classify(sample(one))),
      sources,
    );
  });
}

const start: Camera = { x: 10, y: 20, zoom: 1 };

function run(samples: Recorded[], zooms = true): Camera {
  const wheel = new CanvasWheel();
  wheel.mouseWheelZooms = zooms;
  return samples.reduce((cam, one) => {
    const action = wheel.handle(sample(one), cam);
    // After a changed guess the answer covers the whole gesture, so it replaces the camera;
    // 'content' and 'none' leave it as it was.
    return action.kind === 'camera' ? action.camera : cam;
  }, start);
}

/**
 * Where no shift is given, the point under the pointer is checked instead. Three notches in and
 * five out, capped at three, cancel to zoom 1. After the wrong guess, 100 and 37 px are replayed
 * as a pan of -137. A gesture begun over the content stays there, though its second sample is not.
 */
const results: [
  what: string,
  samples: Recorded[],
  zoom: number,
  moved: [x: number, y: number] | null,
  zooms?: boolean,
][] = [
  ['a notch zooms', [notch(0, -100)], 1.12, null],
  ['three notches at once zoom as three, five too', [notch(0, -300), notch(400, 500)], 1, null],
  ['with the other setting a notch pans', [notch(0, 100)], 1, [0, -100], false],
  ['Shift turns a notch sideways', [[0, 0, 100, { shift: true }]], 1, [-100, 0]],
  [
    'two fingers pan',
    [
      [0, 0, 4],
      [8, 2, 9],
    ],
    1,
    [-2, -13],
  ],
  [
    'a pinch zooms smoothly',
    [
      [0, 0, -10, pinch],
      [16, 0, -10.5, pinch],
    ],
    Math.exp(0.205),
    null,
  ],
  [
    'a wrong guess leaves nothing behind',
    [
      [0, 0, 100],
      [16, 0, 37],
    ],
    1,
    [0, -137],
  ],
  [
    'over the content of the active card nothing moves',
    [
      [0, 0, 40, { overContent: true }],
      [9, 0, 41],
    ],
    1,
    [0, 0],
  ],
  ['at the limit the view stays', Array.from({ length: 30 }, (_, i) => notch(i * 200, -100)), 2, null],
];

for (const [what, samples, zoom, moved, zooms] of results) {
  test(`on the canvas ${what}`, () => {
    const cam = run(samples, zooms);
    assert.ok(Math.abs(cam.zoom - zoom) < 1e-9, `zoom ${cam.zoom}`);
    if (moved) assert.deepEqual([cam.x - start.x, cam.y - start.y], moved);
    const under = { x: (400 - cam.x) / cam.zoom, y: (300 - cam.y) / cam.zoom }; // the pointer keeps what is under it
    // At the start the pointer is over (400 - 10) / 1 = 390 and (300 - 20) / 1 = 280.
    if (!moved) assert.deepEqual([Math.round(under.x), Math.round(under.y)], [390, 280]);
  });
}
