/*
 * Plays the server with this machine: a real shell process is started through `notedThere` in a
 * temporary home, then ended through `endLeftThere`.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, assert, beforeEach, expect, test } from 'vitest';
import { LocalMachine } from '../terminals/machine.ts';
import { endLeftThere, notedThere } from './left-there.ts';

let home: string;
beforeEach(() => void (home = mkdtempSync('/tmp/kl-')));
afterEach(() => rmSync(home, { recursive: true, force: true }));

// The second script ignores SIGTERM, so it is killed only after fifteen looks, 0.2 seconds apart.
test.each([
  ['one that is asked to', 'exec sleep 60', 'SIGTERM'],
  ['one that does not listen', 'trap "" TERM; while :; do sleep 1; done', 'SIGKILL'],
])('the agent that was left on a server ends before the next one starts: %s', async (_, script, signal) => {
  const { PATH } = process.env;
  // The old PATH is set inside, or this `ps` would call itself.
  const ps = `#!/bin/sh\nPATH='${PATH}' ps "$@" | sed 's/$/    /'\n`; // as wide as its column, as some systems print it
  writeFileSync(join(home, 'ps'), ps, { mode: 0o755 });
  const there = new LocalMachine({ PATH: `${home}:${PATH}`, HOME: home });
  await endLeftThere('cartão', there); // there was none
  const child = there.pipe(notedThere('cartão', ['sh', '-c', `echo on; ${script}`]));
  const ended = new Promise((resolve) => child.once('exit', (_code, by) => resolve(by)));
  // The note is written before the script starts, so it is there once `on` arrives.
  await new Promise((resolve) => child.stdout.once('data', resolve));
  // Another card has no note, so this must leave the agent running.
  await endLeftThere('outro', there);
  assert.isNull(child.exitCode ?? child.signalCode);
  await endLeftThere('cartão', there);
  await expect(ended).resolves.toBe(signal);
  assert.isFalse(existsSync(join(home, '.cache/kestrun/chats/cartão')));
});
