// Updates on Windows: `node test/wine/update.mjs` makes the copy for Windows and two newer ones, which a feed offers. One comes
// when the person quits, the other at once. A terminal goes on, and old versions go when nothing runs from them any more. In the
// end the program is removed while it runs.
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import {
  createReadStream,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pictures as out, underWine, until } from './wine.mjs';

const [NEWER, NEWEST] = ['98.0.0', '99.0.0'];
const feed = mkdtempSync(join(tmpdir(), 'feed-'));
process.on('exit', () => rmSync(feed, { recursive: true }));

// A key for this run only: whatever it signs is worth nothing afterwards.
const { privateKey } = generateKeyPairSync('ed25519', { privateKeyEncoding: { type: 'pkcs8', format: 'pem' } });
process.env.KEST_SIGNING_KEY = join(feed, 'key.pem');
writeFileSync(process.env.KEST_SIGNING_KEY, privateKey, { mode: 0o600 });
await import('../../scripts/windows.mjs');
const { channel } = await import('../../scripts/feed.mjs');

/** The same program under another number. */
async function publish(version) {
  const installer = `Kestrun-${version}-setup.exe`;
  const script = join(import.meta.dirname, '../../scripts/windows.nsi');
  const given = ['-V1', '-XSetCompressor /FINAL zlib', `-DVERSION=${version}`, `-DOUT=${out}`]; // the usual one takes long
  assert.equal(spawnSync('makensis', [...given, script]).status, 0);
  renameSync(join(out, installer), join(feed, installer));
  await channel([join(feed, installer)], version, { platform: 'win32', arch: 'x64' });
}

await publish(NEWER);
const server = createServer(({ url }, answer) => createReadStream(join(feed, url)).pipe(answer));
await new Promise((listening) => server.listen(0, '127.0.0.1', listening));

await underWine(async (wine) => {
  const programs = dirname(wine.program);
  const versions = () => readdirSync(programs).filter((name) => /^\d/.test(name));
  const [first] = versions();
  wine.env.KEST_UPDATE_URL = `http://127.0.0.1:${server.address().port}/`;
  wine.env.KEST_UPDATE_FIRST_MS = '0';

  let page = await wine.openFirst();
  const offered = (version) =>
    until(`version ${version}`, () =>
      page.evaluate(`kestUpdate.state().then((now) => now.state === 'ready' && now.version === '${version}')`),
    );
  const [shell] = await wine.make(page, [
    { kind: 'createTerminal', title: 'Shell', agent: null, frame: { x: 0, y: 0, w: 560, h: 300 } },
  ]);
  const lines = () =>
    page.evaluate(`(__kest.terminal('${shell}')?.lines ?? []).map((one) => one.text ?? one).join('\\n').trim()`);
  await until('a prompt', async () => (await lines()).endsWith('>'));
  await page.evaluate(`__kest.focusCard('${shell}')`);
  await page.keyboard.type('echo from the first');
  await page.keyboard.press('Enter');
  const goesOn = () => until('the same terminal', async () => /\nfrom the first/.test(await lines()));
  await goesOn();

  await offered(NEWER);
  await wine.quit(page);
  const menu = () => readFileSync(wine.menu, 'latin1').replaceAll('\0', '');
  await until('the next start to be another one', () => menu().includes(NEWER), 60);
  await publish(NEWEST);
  page = await wine.open();
  await goesOn();

  await offered(NEWEST);
  server.close(); // the new one believes that it is the first, and would update itself again
  const closed = page.waitForEvent('close', { timeout: 120_000 });
  assert.equal(await page.evaluate('kestUpdate.install()'), true);
  await closed;
  page = await wine.window();
  await goesOn();
  assert.ok(versions().includes(first), 'the terminal needs its version');

  await wine.make(page, [{ kind: 'discardNodes', nodes: [shell] }]);
  await wine.quit(page);
  await pause(61_000); // what held the terminal looks every minute whether it may end
  await wine.open();
  await until('the old versions to go', () => versions().join() === NEWEST);
  wine.run(join(programs, 'uninstall.exe'), '/S');
  await until('nothing of it', () => !existsSync(programs));
  console.log(`ok: ${first} → ${NEWER} → ${NEWEST}`);
});
