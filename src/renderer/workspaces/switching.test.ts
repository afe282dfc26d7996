/*
 * Runs `Switching` through chosen orders of clicks, paints and loads, against a window in which
 * neither a paint nor a load ends by itself. The host writes loads, shows and pills to a log and
 * holds back its callbacks until a test calls `paint` or `loaded`. The tests then check that log,
 * often together with the ids that `Switching` holds.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { Switching } from './switching.ts';

/** A window with the workspace `a` on screen; loads end, and the window paints, only when the test says so. */
function windowWith(open: string[] = ['a']) {
  const boards = new Map(open.map((id) => [id, `board ${id}`]));
  const loads = new Map<string, (board: string | null) => void>();
  const paints: (() => void)[] = [];
  const log: string[] = [];
  const switching = new Switching<string>(
    {
      board: (id) => boards.get(id),
      load: (id) => {
        log.push(`load ${id}`);
        return new Promise((settle) => loads.set(id, settle));
      },
      show: (id) => log.push(`show ${id}`),
      marked: () => {},
      pending: (id) => log.push(id === null ? 'no pill' : `pill ${id}`),
    },
    (run) => paints.push(run),
  );
  switching.currentId = 'a';
  // A timer fires after the promise callbacks already due, so the awaits inside `open` and
  // `loadHidden` have run on before a test asserts.
  const settle = () => new Promise((done) => setTimeout(done));
  return {
    switching,
    log,
    async paint() {
      // Emptied before the callbacks run, so one that is queued meanwhile waits for the next
      // `paint`.
      for (const run of paints.splice(0)) run();
      await settle();
    },
    async loaded(id: string, works = true) {
      // A failed load adds no board, so a later `open` has to load again.
      if (works) boards.set(id, `board ${id}`);
      loads.get(id)!(works ? `board ${id}` : null);
      await settle();
    },
  };
}

test('a click marks its row at once and shows the workspace after the next paint', async () => {
  const { switching, log, paint } = windowWith(['a', 'b']);
  switching.request('b');
  assert.equal(switching.markedId, 'b');
  assert.equal(switching.currentId, 'a');
  await paint();
  assert.deepEqual(log, ['pill b', 'show b', 'no pill']);
  assert.deepEqual([switching.currentId, switching.requestedId, switching.made], ['b', null, 1]);
});

test('of several clicks before the paint only the newest workspace is shown', async () => {
  const { switching, log, paint } = windowWith(['a', 'b', 'c']);
  // `b` queues the only callback, which reads `requestedId` when it runs and finds `c`; the second
  // `c` is already marked and returns early.
  for (const id of ['b', 'c', 'c']) switching.request(id);
  await paint();
  assert.deepEqual(
    log.filter((line) => line.startsWith('show')),
    ['show c'],
  );
});

test('a click during a load leaves the loaded workspace hidden', async () => {
  const { switching, log, paint, loaded } = windowWith(['a', 'c']);
  switching.request('b');
  await paint();
  switching.request('c');
  await paint();
  // By now `c` is shown and `requestedId` is null, which is not `b`, so the late `open` returns
  // before `show`.
  await loaded('b');
  assert.deepEqual(
    log.filter((line) => line.startsWith('show')),
    ['show c'],
  );
  assert.equal(switching.currentId, 'c');
});

test('a click back on the shown workspace cancels the switch', async () => {
  const { switching, log, paint } = windowWith(['a', 'b']);
  switching.request('b');
  // Not ignored, since the marked row is `b`; the paint then finds the request equal to
  // `currentId` and settles without opening.
  switching.request('a');
  await paint();
  assert.deepEqual(log.at(-1), 'no pill');
  assert.deepEqual([switching.markedId, switching.made], ['a', 0]);
});

test('opening a workspace directly wins over a click under way', async () => {
  const { switching, log, paint, loaded } = windowWith(['a', 'c']);
  switching.request('b');
  await paint();
  await switching.open('c');
  await loaded('b');
  assert.deepEqual(
    log.filter((line) => line.startsWith('show')),
    ['show c'],
  );
});

test('a workspace that does not open leaves the old one marked, and the next click tries again', async () => {
  const { switching, log, paint, loaded } = windowWith();
  switching.request('b');
  await paint();
  await loaded('b', false);
  assert.deepEqual([switching.markedId, log.at(-1)], ['a', 'no pill']);
  switching.request('b');
  await paint();
  assert.equal(log.filter((line) => line === 'load b').length, 2);
});

test('everybody who waits for a workspace shares one load', async () => {
  const { switching, log, loaded } = windowWith();
  // All three calls come before the load ends, so they find the same promise in `opening`.
  const boards = Promise.all([switching.open('b'), switching.loadHidden('b'), switching.open('b')]);
  await loaded('b');
  assert.deepEqual(new Set(await boards), new Set(['board b']));
  assert.deepEqual(
    log.filter((line) => line.startsWith('load')),
    ['load b'],
  );
});
