import { expect, test } from 'vitest';
import { dbfs, normalizedLevel } from './level.ts';

const chunk = (sample: number, count = 1600) => new Uint8Array(new Int16Array(count).fill(sample).buffer);

test.each([
  ['nothing', new Uint8Array(1), -90, 0],
  ['silence', chunk(0), -90, 0],
  ['half as loud as can be', chunk(16384), -6.02, 1],
  ['as loud as can be', chunk(-32768), 0, 1],
  ['a quiet voice', chunk(777), -32.5, 0.5],
])('%s', (_, bytes, db, shown) => {
  expect(dbfs(bytes)).toBeCloseTo(db, 2);
  expect(normalizedLevel(dbfs(bytes))).toBeCloseTo(shown, 2);
});

test('a chunk may begin anywhere in its buffer', () => {
  const bytes = new Uint8Array(7);
  bytes.set([0xff, 0, 0x80, 0, 0x80], 1);
  expect(dbfs(bytes.subarray(2, 6))).toBe(0);
});
