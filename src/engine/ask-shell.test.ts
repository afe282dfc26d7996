/*
 * Gives a real bash start-up files that help or hinder it, and checks that askShell still brings a
 * usable line.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { removeFolder } from '../../test/remove-folder.ts';
import { askShell } from './ask-shell.ts';

test.each([
  ['names a folder', 'PATH=/mine:$PATH', 'kestrun:/mine:'],
  ['starts another shell', 'exec sh', 'kestrun:/usr/bin:/bin'],
  ['ends it', 'echo Hello; exit', 'kestrun:/usr/bin:/bin'],
  ['waits for ever', 'sleep 60', 'kestrun:/usr/bin:/bin'],
])('a start-up file that %s', async (_, line, answer) => {
  const home = mkdtempSync('/tmp/ks-');
  writeFileSync(join(home, '.bash_profile'), `${line}\n`);
  const env = { HOME: home, PATH: '/usr/bin:/bin' };
  // The inner sh expands $PATH, so the answer shows whether the start-up file's folder arrived.
  // "sleep 60" outlasts the 2000 ms, which leaves the plain PATH.
  const look = ['sh', '-c', 'echo "kestrun:$PATH"'];
  expect(await askShell('/bin/bash', look, { env, timeout: 2000 })).toContain(answer);
  await removeFolder(home);
});
