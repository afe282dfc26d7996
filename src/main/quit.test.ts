import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import { Quit } from './quit.ts';

const never = new Promise<never>(() => {});

/** A page by what its functions answer; the log tells in which order things were done. */
function start(page: Record<string, unknown>): { quit: Quit; log: string[] } {
  const log: string[] = [];
  const quit = new Quit({
    run: (expression) => {
      const name = /__kest\w+/.exec(expression)![0];
      log.push(name);
      const answer = page[name];
      return answer instanceof Error ? Promise.reject(answer) : Promise.resolve(answer);
    },
    bringToFront: () => log.push('front'),
    releaseAwake: () => Promise.resolve(void log.push('awake')),
    settleClipboard: () => Promise.resolve(void log.push('clipboard')),
    end: () => log.push('end'),
  });
  return { quit, log };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('with nothing unsaved it saves the drawings and ends', async () => {
  const { quit, log } = start({ __kestUnsaved: 0 });
  await quit.request();
  assert.deepEqual(log, ['__kestUnsaved', '__kestFlushDraws', 'awake', 'clipboard', 'end']);
});

test('the person may refuse, and is asked again the next time', async () => {
  const page: Record<string, unknown> = { __kestUnsaved: 2, __kestSettleUnsaved: false };
  const { quit, log } = start(page);
  await quit.request();
  assert.deepEqual([quit.quitting, log], [false, ['__kestUnsaved', 'front', '__kestSettleUnsaved']]);
  page.__kestSettleUnsaved = true;
  await quit.request();
  assert.equal(log.at(-1), 'end');
});

test('a second request while the question is open only shows it', async () => {
  const { quit, log } = start({ __kestUnsaved: 1, __kestSettleUnsaved: never });
  void quit.request();
  await vi.advanceTimersByTimeAsync(10);
  await quit.request();
  assert.deepEqual(log, ['__kestUnsaved', 'front', '__kestSettleUnsaved', 'front']);
});

test('Ctrl+C asks once, however often it arrives; another one ends at once', async () => {
  const { quit, log } = start({ __kestUnsaved: 1, __kestSettleUnsaved: never });
  quit.interrupted();
  quit.interrupted(); // the package manager hands it on
  await vi.advanceTimersByTimeAsync(1000);
  assert.deepEqual(log, ['__kestUnsaved', 'front', '__kestSettleUnsaved']);
  quit.interrupted();
  await vi.advanceTimersByTimeAsync(10);
  assert.equal(log.at(-1), 'end');
});

test('a machine that shuts down does not wait for the question', async () => {
  const { quit, log } = start({ __kestUnsaved: 1, __kestSettleUnsaved: never });
  void quit.request();
  await vi.advanceTimersByTimeAsync(10);
  await quit.now();
  assert.deepEqual(log.slice(-4), ['__kestFlushDraws', 'awake', 'clipboard', 'end']);
});

test('a page that hangs or fails cannot keep the program alive', async () => {
  for (const answer of [never, new Error('gone')]) {
    const { quit, log } = start({ __kestUnsaved: answer, __kestFlushDraws: answer });
    void quit.request();
    await vi.advanceTimersByTimeAsync(3000);
    assert.equal(log.at(-1), 'end');
  }
});
