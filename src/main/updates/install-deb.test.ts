import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterEach, beforeEach, test } from 'vitest';
import { TestFeed } from './test-feed.ts';

let feed: TestFeed;
let installer: string;
let installed: string;

beforeEach(async () => {
  feed = new TestFeed();
  installer = join(feed.root, 'install-update.cjs');
  installed = join(feed.root, 'installed');
  await build({
    ...{ entryPoints: [join(import.meta.dirname, 'install-deb.ts')], outfile: installer },
    ...{ bundle: true, platform: 'node', logLevel: 'error' },
    define: { KEST_VERSION: '"1.0.0"', KEST_UPDATE_KEYS: JSON.stringify(feed.keys) },
  });
  mkdirSync(join(feed.root, 'bin'));
  writeFileSync(join(feed.root, 'bin/apt-get'), `#!/bin/sh\ncat "$3" >'${installed}'\n`, { mode: 0o755 });
});
afterEach(() => feed.close());

const run = () => {
  const env = { PATH: `${join(feed.root, 'bin')}:${process.env.PATH}` };
  const args = [installer, feed.channel, join(feed.folder, 'kestrun.deb')];
  return spawnSync(process.execPath, args, { env }).status;
};

test('the administrator’s half installs a newer package that was signed', async () => {
  await feed.publish('1.0.1', 'kestrun.deb', Buffer.from('new'));
  assert.deepEqual([run(), readFileSync(installed, 'utf8')], [0, 'new']);
});

const refused: [what: string, version: string, change: () => void][] = [
  ['a changed package', '1.0.1', () => appendFileSync(join(feed.folder, 'kestrun.deb'), '!')],
  ['a changed channel file', '1.0.1', () => writeFileSync(feed.channel, `#${readFileSync(feed.channel, 'utf8')}`)],
  ['an older version', '0.9.9', () => {}],
];
for (const [what, version, change] of refused) {
  test(`the administrator’s half refuses ${what}`, async () => {
    await feed.publish(version, 'kestrun.deb', Buffer.from('new'));
    change();
    assert.deepEqual([run(), existsSync(installed)], [1, false]);
  });
}
