/*
 * Drives the queue without a browser: the window size is stubbed to zero and elements are bare
 * objects, so a card's distance from the middle is simply its x. The slices still run on real
 * timers, while the first test replaces the clock they measure themselves with.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { OpeningQueue } from './opening.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('many cards open from the middle outwards, and are not all measured again for every few of them', async () => {
  vi.stubGlobal('innerWidth', 0);
  vi.stubGlobal('innerHeight', 0);
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  const queue = new OpeningQueue();
  const opened: number[] = [];
  let measured = 0;
  const places = Array.from({ length: 40 }, (_, index) => 40 - index);
  for (const x of places) {
    const getBoundingClientRect = () => (measured++, { x, y: 0, width: 0, height: 0 });
    const open = () => {
      opened.push(x);
      // Opening costs 3 ms on the fake clock, so a slice stops after three cards, at 9 ms. The 36
      // waiting cards take 108 ms, within one order's 250 ms.
      now += 3;
    };
    queue.add({ el: { getBoundingClientRect } as unknown as HTMLElement, open });
  }
  while (opened.length < places.length) await new Promise((resolve) => setTimeout(resolve));
  expect(opened.slice(4)).toEqual(places.slice(4).toReversed()); // the first ones do not wait
  expect(measured).toBeLessThan(2 * places.length);
});

test('until the window has shown its first picture, cards only ask for what they will show', async () => {
  vi.stubGlobal('innerWidth', 0);
  vi.stubGlobal('innerHeight', 0);
  const queue = new OpeningQueue();
  const done: string[] = [];
  const el = { getBoundingClientRect: () => ({ x: 0, y: 0, width: 0, height: 0 }) } as unknown as HTMLElement;
  queue.hold();
  queue.add({ el, askAhead: () => done.push('asked'), open: () => done.push('opened') });
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(done).toEqual(['asked']);
  // Releasing runs a slice synchronously, so nothing is awaited before the check.
  queue.release();
  expect(done).toEqual(['asked', 'opened']);
});
