/*
 * Checks the zoom, the canvas size and the tiles that plan gives for one to five cards in areas of
 * different shapes, and the inputs for which it gives no plan. The table covers single cards, even
 * splits and a panel; five terminals and the refusals are tested apart.
 */
import { expect, test } from 'vitest';
import { plan, type ScreenItem, type ScreenKind } from './screen-tiles.ts';

/**
 * Cards stand 700 apart in one line, so their order from left to right is the order of their
 * indexes.
 */
const item = (kind: ScreenKind, index: number, w = 640, h = 420): ScreenItem => ({
  id: `${index}`,
  kind,
  frame: { x: index * 700, y: 0, w, h },
});
const terminals = (count: number) => Array.from({ length: count }, (_, index) => item('terminal', index));
const area = { w: 1600, h: 900 };

type Expected = { zoom: number; size: [number, number]; tiles: [x: number, y: number, w: number, h: number][] };
/**
 * Size is in canvas units and zoom fits it to the room: 360 high in an area of 300 gives 0.833,
 * and 700 wide in 240 gives 0.343. Two columns with a gap of 20 are (1600 - 20) / 2 = 790 wide,
 * two rows (900 - 20) / 2 = 440 high. Beside the panel's 560, the terminal gets 1600 - 20 - 560 =
 * 1020.
 */
const cases: [what: string, items: ScreenItem[], room: { w: number; h: number }, whole: boolean, expected: Expected][] =
  [
    ['one terminal', terminals(1), area, false, { zoom: 1, size: [1000, 900], tiles: [[0, 0, 1000, 900]] }],
    [
      'one terminal over the whole area',
      terminals(1),
      area,
      true,
      { zoom: 1, size: [1600, 900], tiles: [[0, 0, 1600, 900]] },
    ],
    [
      'one terminal in a low area',
      terminals(1),
      { w: 800, h: 300 },
      false,
      { zoom: 0.833, size: [800, 360], tiles: [[0, 0, 800, 360]] },
    ],
    [
      'one terminal between two docked columns',
      terminals(1),
      { w: 240, h: 600 },
      false,
      { zoom: 0.343, size: [700, 1200], tiles: [[0, 0, 700, 1200]] },
    ],
    [
      'a fixed card larger than the area',
      [item('fixed', 0, 2000, 1000)],
      { w: 1000, h: 900 },
      false,
      { zoom: 0.5, size: [2000, 1000], tiles: [[0, 0, 2000, 1000]] },
    ],
    [
      'three terminals',
      terminals(3),
      area,
      false,
      {
        zoom: 1,
        size: [1600, 900],
        tiles: [
          [0, 0, 790, 900],
          [810, 0, 790, 440],
          [810, 460, 790, 440],
        ],
      },
    ],
    [
      'four terminals',
      terminals(4),
      area,
      false,
      {
        zoom: 1,
        size: [1600, 900],
        tiles: [
          [0, 0, 790, 440],
          [0, 460, 790, 440],
          [810, 0, 790, 440],
          [810, 460, 790, 440],
        ],
      },
    ],
    [
      'a terminal beside a panel, which keeps its widest',
      [item('terminal', 0), item('panel', 1)],
      area,
      false,
      {
        zoom: 1,
        size: [1600, 900],
        tiles: [
          [0, 0, 1020, 900],
          [1040, 0, 560, 900],
        ],
      },
    ],
  ];

for (const [what, items, room, whole, { zoom, size, tiles }] of cases) {
  test(`tiles of ${what}`, () => {
    const result = plan(items, '0', room, whole)!;
    // The table gives rounded zooms, so this compares to three digits while sizes and tiles must
    // match exactly.
    expect(result.zoom).toBeCloseTo(zoom, 3);
    expect(result.size).toEqual({ w: size[0], h: size[1] });
    // Compares in the map's insertion order, so the right tiles in another order fail too.
    expect([...result.frames.values()]).toEqual(tiles.map(([x, y, w, h]) => ({ x, y, w, h })));
  });
}

test('five terminals take the plan that fits, though another one scores higher', () => {
  const result = plan(terminals(5), '0', area)!;
  expect(result.columns).toEqual([2, 3]);
  // The height decides: 900 / 1120 = 0.8036, and 1600 divided by that gives the width of 1991. The
  // columns then hold two tiles of (1120 - 20) / 2 = 550 and three of (1120 - 40) / 3 = 360.
  expect(result.zoom).toBeCloseTo(0.8036, 4);
  expect(result.size).toEqual({ w: 1991, h: 1120 });
  expect([...result.frames.values()].map(({ w, h }) => [w, h])).toEqual([
    [986, 550],
    [986, 550],
    [986, 360],
    [986, 360],
    [986, 360],
  ]);
});

test('no plan for more than sixteen cards or without an area', () => {
  // Seventeen is the first count over the limit.
  expect(plan(terminals(17), undefined, area)).toBeUndefined();
  expect(plan(terminals(2), undefined, { w: 0, h: 900 })).toBeUndefined();
});
