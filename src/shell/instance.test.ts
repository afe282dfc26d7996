import assert from 'node:assert/strict';
import { test } from 'vitest';
import { claimInstance } from './instance.ts';

test('only the first start for a folder goes on, and it hears of the others', async () => {
  const folder = `/tmp/kest-instance-${process.pid}`;
  const heard: (readonly string[])[] = [];
  assert.equal(await claimInstance(folder, (args) => heard.push(args)), true);
  const second = () => assert.fail('the second start is not the first');
  assert.equal(await claimInstance(folder, second, process.platform, ['--voz', 'a b']), false);
  assert.equal(await claimInstance(`${folder}-other`, () => {}), true);
  assert.deepEqual(heard, [['--voz', 'a b']]);
});
