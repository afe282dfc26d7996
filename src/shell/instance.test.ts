import assert from 'node:assert/strict';
import { test } from 'vitest';
import { claimInstance } from './instance.ts';

test('only the first start for a folder goes on, and it hears of the others', async () => {
  const folder = `/tmp/kest-instance-${process.pid}`;
  let heard = 0;
  assert.equal(await claimInstance(folder, () => heard++), true);
  assert.equal(await claimInstance(folder, () => assert.fail('the second start is not the first')), false);
  assert.equal(await claimInstance(`${folder}-other`, () => {}), true);
  assert.equal(heard, 1);
});
