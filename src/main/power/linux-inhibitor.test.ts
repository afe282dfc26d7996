import { spawn } from 'node:child_process';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { StandInInhibitor } from '../../../test/stand-in-inhibitor.ts';
import { LinuxInhibitor, WHAT_AWAKE, WHAT_LID } from './linux-inhibitor.ts';

let system: StandInInhibitor;
let now = 0;
const made: LinuxInhibitor[] = [];

/**
 * The defaults are worked out at each call, so `system` is the one of the running test. Every
 * holder goes into `made`, for the clean-up.
 */
function holder(bin = system.program, pid = process.pid): LinuxInhibitor {
  const inhibitor = new LinuxInhibitor({ pid, bin, why: () => 'agents', log: () => {}, now: () => now });
  made.push(inhibitor);
  return inhibitor;
}

const locks = () => expect.poll(() => system.locks);

beforeEach(() => {
  now = 1_000_000;
  system = new StandInInhibitor();
});
afterEach(async () => {
  // `splice(0)` also empties the list, so the next test does not stop these again.
  for (const inhibitor of made.splice(0)) inhibitor.stopForQuit();
  await locks().toEqual([]);
  system.dispose();
});

test('there is one lock, of the kind that the state asks for, and none after the end', async () => {
  const inhibitor = holder();
  await inhibitor.apply(true, false);
  await locks().toEqual([WHAT_AWAKE]);
  // A lock is held, but `holding` speaks of the lid alone.
  expect(inhibitor.status().holding).toBe(false);
  await inhibitor.apply(true, true);
  await locks().toEqual([WHAT_LID]);
  expect(inhibitor.status()).toEqual({ supported: true, holding: true, error: null });
  await inhibitor.apply(false, true);
  await locks().toEqual([]);
  await inhibitor.shutdown();
  await inhibitor.apply(true, true);
  expect(inhibitor.status().holding).toBe(false);
});

test('the lock goes when the app is killed', async () => {
  // Plays the app. The lock's loop watches this pid with `kill -0`, so the lock ends though nobody
  // calls `stopForQuit`.
  const app = spawn('sleep', ['60']);
  await holder(system.program, app.pid).apply(true, true);
  await locks().toEqual([WHAT_LID]);
  app.kill('SIGKILL');
  await locks().toEqual([]);
});

test('a refused lock is told, and asked for again after a minute; another kind at once', async () => {
  const inhibitor = holder();
  const error = () => expect.poll(() => inhibitor.status().error);
  system.refuse('Access denied\n');
  await inhibitor.apply(true, true);
  await error().toBe('Access denied');
  system.refuse(null);
  // The clock has not moved since the refusal, so the same kind is not tried, and the old error
  // stays although the system would now agree.
  await inhibitor.apply(true, true);
  expect(inhibitor.status()).toMatchObject({ holding: false, error: 'Access denied' });
  await inhibitor.apply(true, false);
  await locks().toEqual([WHAT_AWAKE]);
  // The wait lasts while less than 60,000 ms have passed; at exactly that many the lid lock may be
  // tried again.
  now += 60_000;
  await inhibitor.apply(true, true);
  await locks().toEqual([WHAT_LID]);
});

test('a system without the program says so', async () => {
  const inhibitor = holder('/nowhere/inhibit');
  await inhibitor.apply(true, true);
  // The missing program shows up as an event of the child, after `apply` has returned.
  await expect.poll(() => inhibitor.status().supported).toBe(false);
  expect(await inhibitor.test(true)).toMatchObject({ ok: false, missing: true });
});

test('the test tells what the system registered, and leaves nothing behind', async () => {
  const inhibitor = holder();
  expect(await inhibitor.test(true)).toMatchObject({ ok: true, detail: WHAT_LID });
  await locks().toEqual([]);
  await inhibitor.apply(true, false);
  await locks().toEqual([WHAT_AWAKE]);
  system.refuse('Interactive authentication required.');
  expect(await inhibitor.test(false)).toMatchObject({ ok: true, detail: WHAT_AWAKE }); // it is held, so it only looks
  // The lid lock is not the one held, so a probe asks for it and is refused.
  expect(await inhibitor.test(true)).toMatchObject({ ok: false, detail: 'Interactive authentication required.' });
});
