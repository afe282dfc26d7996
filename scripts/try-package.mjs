// `node scripts/try-package.mjs`: makes the packages and starts the AppImage as a person without a display would, in a folder
// of its own. It has to open its window, reach its engine, and change to the newer version that a feed offers it.
import { spawn } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import {
  cpSync,
  createReadStream,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { prepare } from './setup.mjs';

const PATIENCE = 60_000;
const NEWER = 'Kestrun-99.0.0.AppImage';

prepare();
const home = mkdtempSync('/tmp/kest-package-');
const [apps, feed] = ['apps', 'feed'].map((name) => join(home, name));
for (const folder of [apps, feed]) mkdirSync(folder);

// A key for this run only: whatever it signs is worth nothing afterwards.
const key = join(home, 'key.pem');
const { privateKey } = generateKeyPairSync('ed25519', { privateKeyEncoding: { type: 'pkcs8', format: 'pem' } });
writeFileSync(key, privateKey, { mode: 0o600 });
process.env.KEST_SIGNING_KEY = key;
const { out } = await import('./package.mjs');
const { channel } = await import('./feed.mjs');

const name = readdirSync(out).find((file) => file.endsWith('.AppImage'));
cpSync(join(out, name), join(apps, name));
cpSync(join(out, name), join(feed, NEWER));
await channel([join(feed, NEWER)], '99.0.0');
const server = createServer(({ url }, answer) => createReadStream(join(feed, url)).pipe(answer));
await new Promise((listening) => server.listen(0, '127.0.0.1', listening));

const began = Date.now();
const env = {
  ...{ PATH: process.env.PATH, HOME: home, KEST_HEADLESS: '1', KEST_UPDATE_FIRST_MS: '0' },
  KEST_UPDATE_URL: `http://127.0.0.1:${server.address().port}/`,
};
const child = spawn(join(apps, name), { env, stdio: 'ignore' });
const ended = new Promise((resolve) => child.on('exit', resolve));
const data = join(home, '.config/Kestrun');
const log = () => (existsSync(join(data, 'logs/main.log')) ? readFileSync(join(data, 'logs/main.log'), 'utf8') : '');

const isReady = () =>
  existsSync(join(data, 'window.png')) && ['motor conectado', 'sha512 conferido'].every((text) => log().includes(text));
while (!isReady() && child.exitCode === null && Date.now() - began < PATIENCE) await pause(100);
const wasReady = isReady();
child.kill();
const code = await ended;
server.close();
const [installed] = readdirSync(apps);
if (wasReady && code === 0 && installed === NEWER) {
  const seconds = ((Date.now() - began) / 1000).toFixed(1);
  console.log(`ok: the AppImage opens its window, reaches its engine and updates itself (${seconds} s)`);
} else {
  console.error(`FAILED: the AppImage ended with ${code}, and ${installed} is installed.\n${log()}`);
  process.exitCode = 1;
}
for (const folder of [home, out]) await rm(folder, { recursive: true, force: true, maxRetries: 5 }); // nobody shall hand these on
