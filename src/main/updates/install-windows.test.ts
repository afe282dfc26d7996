import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'vitest';
import { dropOlderVersions, installBeside } from './install-windows.ts';

let versions: string;
beforeEach(() => void (versions = mkdtempSync('/tmp/kest-versions-')));
afterEach(() => rmSync(versions, { recursive: true }));

/** An installer that does this where the versions are. */
function installer(does: string): string {
  const file = join(versions, 'setup.exe');
  writeFileSync(file, `#!/bin/sh\n[ "$*" = /S ] && cd '${versions}' && ${does}\n`, { mode: 0o755 });
  return file;
}

test('a version counts as installed once its program is there', async () => {
  const install = (does: string) => installBeside(join(versions, '1.9.0'), installer(does), '1.10.0');
  const whole = 'mkdir 1.10.0 && echo >1.10.0/Kestrun.exe';
  await assert.rejects(install('true'), /ENOENT/);
  await assert.rejects(install(`${whole} && exit 2`));
  assert.equal(await install('true'), join(versions, '1.10.0/Kestrun.exe'));
});

test('only older versions go: a newer one may just be coming', () => {
  for (const version of ['1.9.0', '1.10.0', '1.11.0', 'mine']) mkdirSync(join(versions, version));
  dropOlderVersions(join(versions, '1.10.0'));
  assert.deepEqual(readdirSync(versions), ['1.10.0', '1.11.0', 'mine']);
});
