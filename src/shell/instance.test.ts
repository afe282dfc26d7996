import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { claimInstance } from './instance.ts';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync('/tmp/kest-instance-');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test('only the first start for a folder goes on, and it hears of the others', async () => {
  let heard = 0;
  const refuse = () => expect.unreachable('the second start is not the first');
  expect(await claimInstance(folder, () => heard++)).toBe(true);
  expect(await claimInstance(folder, refuse)).toBe(false);
  expect(await claimInstance(join(folder, 'other'), () => {})).toBe(true);
  expect(heard).toBe(1);
  expect(statSync(join(folder, 'instance.sock')).isSocket()).toBe(true); // where no other account can take or reach it
});

test('of two starts that find what a killed copy left, one goes on', async () => {
  const far = join(folder, 'x'.repeat(100)); // too long for the path of a socket
  mkdirSync(far);
  for (const place of [folder, far]) {
    writeFileSync(join(place, 'instance.sock'), '');
    const claims = await Promise.all([1, 2].map(() => claimInstance(place, () => {})));
    expect(claims.toSorted()).toEqual([false, true]);
  }
});
