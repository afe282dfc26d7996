/*
 * Checks clamping, rounding and chunk size together. Six odd samples come first, so the blocks of
 * 128 after them straddle the chunk's end.
 */
import { expect, test } from 'vitest';
import { PcmCutter, SAMPLES } from './pcm.ts';

test('samples become chunks of one size, whatever blocks they come in', () => {
  const chunks: Int16Array[] = [];
  const cutter = new PcmCutter((chunk) => chunks.push(new Int16Array(chunk)));
  const loud = [1, -1, 1.5, -2, 0.5, Number.NaN];
  cutter.add(Float32Array.from(loud));
  for (let sent = loud.length; sent < 2 * SAMPLES; sent += 128) cutter.add(new Float32Array(128).fill(0.25));
  expect(chunks.map(({ length }) => length)).toEqual([SAMPLES, SAMPLES]);
  // 0.5 × 32767 is 16383.5, rounded up; NaN is stored as 0.
  expect([...chunks[0]!.slice(0, 7)]).toEqual([32767, -32768, 32767, -32768, 16384, 0, 8192]);
  expect(chunks[1]!.every((sample) => sample === 8192)).toBe(true);
});
