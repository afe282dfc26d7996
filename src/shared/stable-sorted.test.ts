import { expect, test } from 'vitest';
import { randomBelow } from '../../test/random-numbers.ts';
import { stableSorted } from './stable-sorted.ts';

test('sorts lists of every length and keeps ties in their order', () => {
  const random = randomBelow(7);
  for (let count = 0; count < 400; count += 3) {
    const items = Array.from({ length: count }, (_, place) => ({ place, key: random(30) }));
    const sorted = stableSorted(items, (one, other) => one.key < other.key);
    expect(sorted).toEqual(items.toSorted((one, other) => one.key - other.key));
  }
});

test('finds the runs that are there: one comparison for each pair', () => {
  for (const list of [Array.from({ length: 200 }, (_, at) => at), Array.from({ length: 200 }, (_, at) => -at)]) {
    let comparisons = 0;
    const sorted = stableSorted(list, (one, other) => ++comparisons > 0 && one < other);
    expect(sorted).toEqual(list.toSorted((one, other) => one - other));
    expect(comparisons).toBe(199);
  }
});
