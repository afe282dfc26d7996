// A server as a person on Windows uses it: `node scripts/windows.mjs`, then `node test/wine/servers.mjs`. It is an sshd of this
// system on the loopback address, with keys and a home of its own; it needs openssh-server and tmux.
import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, copyFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { engineOf, pictures, underWine, until } from './wine.mjs';

const PORT = 20_000 + (process.pid % 20_000);

function startServer(folder) {
  const home = join(folder, 'home');
  mkdirSync(home, { recursive: true });
  writeFileSync(join(home, 'prices.txt'), 'bread 2\n');
  for (const name of ['host', 'client']) {
    spawnSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', '', '-f', join(folder, name)]);
  }
  const lines = [
    `Port ${PORT}`,
    'ListenAddress 127.0.0.1',
    `HostKey ${join(folder, 'host')}`,
    `AuthorizedKeysFile ${join(folder, 'client.pub')}`,
    'PidFile none\nStrictModes no\nUsePAM no\nPermitRootLogin yes',
    `SetEnv HOME=${home} TMUX_TMPDIR=${folder} LANG=C.UTF-8`,
  ];
  writeFileSync(join(folder, 'config'), `${lines.join('\n')}\n`);
  if (process.getuid() === 0) mkdirSync('/run/sshd', { recursive: true });
  return spawn('/usr/sbin/sshd', ['-D', '-f', join(folder, 'config')], { stdio: 'ignore' });
}

await underWine(async (wine) => {
  const folder = join(wine.folder, 'server');
  mkdirSync(folder);
  chmodSync(folder, 0o755);
  const sshd = startServer(folder);
  try {
    copyFileSync(join(folder, 'client'), join(wine.person, 'client'));
    const page = await wine.openFirst();
    const ask = (text) => page.evaluate(text);
    const request = engineOf(page);

    const login = { user: userInfo().username, auth: 'key', keyPath: wine.path(join(wine.person, 'client')) };
    const server = { id: 'A', alias: '', name: 'Bakery', host: '127.0.0.1', port: PORT, ...login };
    await request('server.save', { server });
    const [{ alias }] = (await request('server.list', {})).servers;
    const { hostKey } = await request('server.test', { id: 'A' });
    const [, fingerprint] = spawnSync('ssh-keygen', ['-lf', join(folder, 'host')], { encoding: 'utf8' }).stdout.split(
      ' ',
    );
    assert.equal(hostKey.fingerprint, fingerprint);
    await request('server.trustHost', { alias, fingerprint });
    assert.deepEqual(await request('server.test', { id: 'A' }), { ok: true });

    const site = createServer((_, response) => {
      response.writeHead(200, { 'content-type': 'text/html' });
      response.end('<title>Shop</title><h1>Open</h1>');
    }).listen(0, '127.0.0.1');
    await once(site, 'listening');
    const url = `http://localhost:${site.address().port}/`;
    const target = { kind: 'host', alias };
    const [shell, web] = await wine.make(page, [
      { kind: 'createTerminal', title: 'Oven', agent: null, target, frame: { x: 0, y: 0, w: 560, h: 300 } },
      { kind: 'createPortal', url, target, frame: { x: 600, y: 0, w: 420, h: 300 } },
      { kind: 'createFileTree', root: '~', target, frame: { x: 0, y: 340, w: 300, h: 300 } },
    ]);
    const lines = () =>
      ask(`(__kest.terminal('${shell}')?.lines ?? []).map((one) => one.text ?? one).join('\\n').trim()`);
    await until('the terminal', () => ask(`__kest.terminal('${shell}')?.state === 'live'`));
    await until('a prompt', async () => /[$#]$/.test(await lines()));
    await ask(`__kest.focusCard('${shell}')`);
    await pause(300);
    await page.keyboard.type('uname; echo $TMUX | wc -w; echo pão >> prices.txt\n');
    await until('an answer', async () => /\nLinux\n1?/.test(await lines()));
    await until('the file', () => readFileSync(join(folder, 'home/prices.txt'), 'utf8').endsWith('pão\n'));
    await until('the folder', () => page.locator('.ft-row', { hasText: 'prices.txt' }).first().isVisible());
    await until('the web page', () => ask(`__kest.portal('${web}')?.state.title === 'Shop'`));
    await page.screenshot({ path: join(pictures, 'server.png') });
    console.log(`${await lines()}\n\nA terminal, a folder and a web page of a server: ${join(pictures, 'server.png')}`);
    site.close();
  } finally {
    sshd.kill();
    spawnSync('tmux', ['-L', 'kestrun', 'kill-server'], { env: { ...process.env, TMUX_TMPDIR: folder } });
  }
});
