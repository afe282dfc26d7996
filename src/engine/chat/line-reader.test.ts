/*
 * Feeds chunks of three bytes to a reader that takes ten a line: the fourth line has 23 and is
 * dropped, and `fim` needs `finish`.
 */
import { expect, test } from 'vitest';
import { LineReader } from './line-reader.ts';

test('lines come whole, however they are cut; one without an end is left out', () => {
  const lines: string[] = [];
  const reader = new LineReader((line) => lines.push(line), 10);
  const bytes = Buffer.from('pão\n\nsegunda\nlonga demais para caber\nfim');
  for (let at = 0; at < bytes.length; at += 3) reader.push(bytes.subarray(at, at + 3));
  reader.finish();
  expect(lines).toEqual(['pão', 'segunda', 'fim']);
});
