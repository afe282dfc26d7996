import { expect, test } from 'vitest';
import { Gate } from './gate.ts';

test('who gives up waiting is told at once, and the next one gets the place', async () => {
  const gate = new Gate(1);
  const leave = await gate.enter();
  const stopper = new AbortController();
  const first = gate.pass(() => Promise.resolve('first'), stopper.signal);
  const second = gate.pass(() => Promise.resolve('second'));
  stopper.abort();
  await expect(first).rejects.toThrow('abort');
  leave();
  expect(await second).toBe('second');
  expect(await gate.pass(() => Promise.resolve('third'))).toBe('third');
});
