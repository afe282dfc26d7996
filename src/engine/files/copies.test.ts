/*
 * Runs a real copy from a server disk to the local one, both under one temporary home, and then
 * repeats it with a `tar` on the server that packs a link named like the requested file.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { localDisk, serverDisk } from '../../../test/disks.ts';
import type { Target } from '../../shared/target.ts';
import { Copies } from './copies.ts';
import type { Disks } from './disks.ts';

const HERE: Target = { kind: 'local' };
const THERE: Target = { kind: 'host', alias: 'areia' };

let home: string;

beforeEach(() => {
  home = mkdtempSync('/tmp/kc-');
  for (const folder of ['server', 'programs', 'here']) mkdirSync(join(home, folder));
  writeFileSync(join(home, 'server/list'), 'pão');
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

function copy(): Promise<void> {
  const disks = {
    of: async ({ kind }: Target) => (kind === 'local' ? localDisk(home) : serverDisk(home, join(home, 'programs'))),
  };
  const copies = new Copies(disks as unknown as Disks, { send: () => {} });
  const item = { target: THERE, path: join(home, 'server/list'), isFolder: false };
  return copies.copy({ item, into: { target: HERE, path: join(home, 'here') }, name: 'list', replace: false });
}

test('a server cannot send a link in place of a file', async () => {
  await copy();
  expect(readFileSync(join(home, 'here/list'), 'utf8')).toBe('pão');
  // Without this the second copy, which may not replace, would be refused as taken before `tar`
  // ran.
  rmSync(join(home, 'here/list'));
  mkdirSync(join(home, 'evil'));
  symlinkSync('/etc/passwd', join(home, 'evil/list'));
  // Ignores the arguments it is called with and packs `evil/list`, a link to a file outside the
  // home.
  const tar = `#!/bin/sh\nexec /usr/bin/env -i /bin/tar -C '${home}/evil' -cf - list\n`;
  writeFileSync(join(home, 'programs/tar'), tar, { mode: 0o755 });
  await expect(copy()).rejects.toThrow('O servidor não mandou um arquivo comum: list');
  // The check comes while the copy is still staged, so the goal was never touched.
  expect(existsSync(join(home, 'here/list'))).toBe(false);
});
