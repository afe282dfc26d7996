/*
 * Checks how starts that share a folder settle which one goes on, over real sockets in a fresh
 * folder for each test. The hosts are spies, so a test sees which callback a start reached. Where
 * the exact words on the socket or the remains of a dead process matter, a bare client, a bare
 * server or a plain file takes the place of one side.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { claimInstance, type InstanceHost, type Successor } from './instance.ts';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync('/tmp/kest-instance-');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const host = (build: string, ...args: string[]) =>
  ({
    build,
    args,
    startedAgain: vi.fn(),
    replaced: vi.fn(),
    waiting: vi.fn(),
    isEnding: () => false,
  }) satisfies InstanceHost;

test('only the first start for a folder goes on, and it hears of the others', async () => {
  const first = host('a');
  expect(await claimInstance(folder, first)).toBe(true);
  expect(await claimInstance(folder, host('a'))).toBe(false);
  expect(await claimInstance(folder, host('b', '--voz', 'a b'))).toBe(false);
  expect(await claimInstance(join(folder, 'other'), host('a'))).toBe(true);
  // The arguments travel separated by NUL, so "a b" arrives as one. Having any also sends build b
  // here instead of to `replaced`.
  expect(first.startedAgain.mock.calls).toEqual([[[]], [['--voz', 'a b']]]);
  expect(first.replaced).not.toHaveBeenCalled();
  expect(statSync(join(folder, 'instance.sock')).isSocket()).toBe(true); // where no other account can take or reach it
});

test('another build waits for the answer of the first copy', async () => {
  const first = host('a');
  const second = host('b');
  expect(await claimInstance(folder, first)).toBe(true);
  // Not awaited yet: the claim stays open until the first copy lets go of the connection.
  const refused = claimInstance(folder, second);
  await vi.waitFor(() => expect(second.waiting).toHaveBeenCalledOnce());
  expect(first.startedAgain).not.toHaveBeenCalled();
  (first.replaced.mock.calls[0]![0] as Successor).leave();
  expect(await refused).toBe(false);
});

test('a start while the first copy is on its way out is to take its place', async () => {
  const first = { ...host('a'), isEnding: () => true };
  expect(await claimInstance(folder, first)).toBe(true);
  // A bare client, since `claimInstance` would try again for as long as this first copy listens.
  const second = connect(join(folder, 'instance.sock'));
  second.write('a\n');
  expect(String((await once(second, 'data'))[0])).toBe('follow');
  expect(first.startedAgain).not.toHaveBeenCalled();
  second.destroy();
});

test.each(['', 'wait'])('a first copy that ends when it has said “%s” leaves its place to the start', async (said) => {
  const first = createServer((second) => {
    // It stops listening before it speaks, so the second look at the socket finds nobody and the
    // claim goes round again.
    first.close();
    second.end(said);
  });
  await once(first.listen(join(folder, 'instance.sock')), 'listening');
  expect(await claimInstance(folder, host('b'))).toBe(true);
});

test('of two starts that find what a killed copy left, one goes on', async () => {
  const far = join(folder, 'x'.repeat(100)); // too long for the path of a socket
  mkdirSync(far);
  for (const place of [folder, far]) {
    const file = join(place, 'instance.sock');
    writeFileSync(file, '');
    // The file in `far` stays fresh, so both starts there must retry until it is older than 100
    // ms.
    if (place === folder) utimesSync(file, 0, 0); // a young one may be a start on its way
    const claims = await Promise.all([1, 2].map(() => claimInstance(place, host('a'))));
    expect(claims.toSorted()).toEqual([false, true]);
  }
});
