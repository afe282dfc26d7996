import { mkdirSync, mkdtempSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { keyIn } from './key-file.ts';

test('a key stays the same, and one that could not be written is made when it can', () => {
  const folder = mkdtempSync('/tmp/kk-');
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'key');
  mkdirSync(`${file}.new`); // stands in the way, as a full disk does
  expect(() => keyIn(file)).toThrow();
  rmdirSync(`${file}.new`);
  writeFileSync(file, ''); // all that came of an earlier try
  const key = keyIn(file);
  expect(key).toHaveLength(32);
  expect(keyIn(file)).toEqual(key);
  writeFileSync(file, 'x');
  expect(() => keyIn(file)).toThrow('is no key');
});
