/*
 * Drives `KeepAwakeMain` on fake timers against a made-up blocker, lid and power source, and
 * checks what it does and in which order. Side effects land in `did` as short words, and each
 * status that is sent lands in `statuses`. A test changes `settings`, `power` or `agrees` and lets
 * time pass, since these are read through functions at every update. All of this is built anew
 * before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { KeepAwakeStatus } from '../../shared/keep-awake.ts';
import { KEEP_AWAKE_DEFAULTS, type KeepAwakeSettings } from '../../shared/settings.ts';
import { KeepAwakeMain } from './keep-awake.ts';
import type { LidHolder } from './lid-holder.ts';
import type { PowerState } from './policy.ts';

let settings: KeepAwakeSettings;
let power: PowerState | undefined;
let did: string[];
let statuses: KeepAwakeStatus[];
let agrees: boolean;
let lid: LidHolder;
let keepAwake: KeepAwakeMain;

const note = (text: string) => void did.push(text);

beforeEach(() => {
  // Comes before the constructor, which picks up `Date.now` once. Taken earlier, it would be the
  // real clock, and the grace time would not move with the timers.
  vi.useFakeTimers();
  settings = { ...KEEP_AWAKE_DEFAULTS, lidClosed: true };
  power = undefined;
  agrees = true;
  did = [];
  statuses = [];
  // Remembered so that only a change is noted. `apply` is called at every tick, and `did` would
  // otherwise fill with repeats.
  let held = false;
  lid = {
    apply: async (awake, lidClosed) => {
      const wanted = awake && lidClosed;
      if (held !== wanted) note(wanted ? 'lid' : 'no lid');
      held = wanted;
    },
    status: () => ({ supported: true, holding: held, error: null }),
    recoverOnLaunch: async () => note('recover'),
    shutdown: async () => note('lid back'),
    stopForQuit: () => note('lid back at once'),
  };
  keepAwake = new KeepAwakeMain({
    settings: () => settings,
    keepRunning: () => true,
    blocker: { start: async () => (note('block'), agrees), stop: () => note('free') },
    lid,
    power: { power: () => power, heat: () => ({ heat: 'nominal', available: false }) },
    notify: async ({ body }) => note(body),
    tray: () => false,
    t: (text) => text,
    log: () => {},
  });
  keepAwake.onStatus = (status) => statuses.push(status);
});
afterEach(() => {
  keepAwake.stopForQuit();
  vi.useRealTimers();
});

// Before `start` there is no timer, so `setWork` and `setAttention` only store what they get. Of
// cards a and b, b is asking and so does not count as working, which leaves 1 and 1; the item of
// kind `done` changes nothing. The 20 seconds hold four ticks, and a status with the same JSON as
// the last is not sent again.
test('what an earlier run left is mended before anything is held, and work that came earlier counts', async () => {
  keepAwake.setWork(['a', 'b']);
  keepAwake.setAttention([
    { kind: 'asking', node: 'b' },
    { kind: 'done', node: 'a' },
  ]);
  expect(did).toEqual([]);
  keepAwake.start();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(did).toEqual(['recover', 'block', 'lid']);
  expect(statuses.at(-1)).toMatchObject({ awake: true, working: 1, asking: 1, lid: { holding: true } });
  expect(statuses.length).toBeLessThan(3); // nothing new, nothing told
});

test('ten minutes after the engine was lost the computer may sleep', async () => {
  keepAwake.start();
  keepAwake.setWork(['a']);
  keepAwake.clearWork();
  await vi.advanceTimersByTimeAsync(9.5 * 60_000);
  // Half a minute of the ten is left, and it is rounded up to 1.
  expect([keepAwake.blocking, statuses.at(-1)?.graceMinutes]).toEqual([true, 1]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(did.slice(-2)).toEqual(['free', 'no lid']);
});

test('a protection lets everything go in the same step and says so once', async () => {
  keepAwake.start();
  keepAwake.setWork(['a']);
  // Neither change calls `update`; the next tick finds them.
  settings = { ...settings, acOnly: true };
  power = { onBattery: true, percent: 80 };
  did = [];
  await vi.advanceTimersByTimeAsync(20_000);
  const notice = 'O carregador saiu: o Kestrun só mantém o computador acordado na tomada.';
  expect(did).toEqual([notice, 'free', 'no lid']);
  expect(statuses.at(-1)).toMatchObject({ awake: false, stopped: { kind: 'unplugged' } });
});

test('it does not claim to be awake when nothing holds sleep back', async () => {
  keepAwake.start();
  // Changes the object that `keepAwake` already has. A new object in `lid` would not reach it.
  lid.status = () => ({ supported: true, holding: false, error: 'Access denied' });
  for (const answer of [true, false]) {
    agrees = answer;
    keepAwake.setWork(['a']);
    // Lets the blocker's promise settle. Until then the answer counts as no, and the status says
    // `refused` in both rounds.
    await vi.advanceTimersByTimeAsync(0);
    expect(statuses.at(-1)?.refused).toBe(!answer);
    keepAwake.clearWork();
    // Outlasts the grace time, so that the block is let go and the second round asks the blocker
    // again. While it blocks, a new `setWork` asks nothing.
    await vi.advanceTimersByTimeAsync(11 * 60_000);
  }
});

test('a quit gives everything back, and nothing is taken again, though the lid hangs', async () => {
  keepAwake.start();
  keepAwake.setWork(['a']);
  await vi.advanceTimersByTimeAsync(0);
  // Never settles, so only the limit of 6000 ms can end the wait: at 5999 just the blocker is
  // free, and one millisecond later `stopForQuit` gives the lid back.
  lid.shutdown = () => new Promise(() => {});
  did = [];
  const told = statuses.length;
  const over = keepAwake.shutdown().then(() => note('over'));
  await vi.advanceTimersByTimeAsync(5999);
  expect(did).toEqual(['free']);
  keepAwake.clearWork();
  keepAwake.setWork(['b']);
  await vi.advanceTimersByTimeAsync(1);
  await over;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(did).toEqual(['free', 'lid back at once', 'over']);
  expect(statuses).toHaveLength(told);
});
