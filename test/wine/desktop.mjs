// The desktop around the window on Windows: tray, notification, copied files both ways, and the recycle bin. First
// `node scripts/windows.mjs`, then `node test/wine/desktop.mjs`. Besides what `wine.mjs` needs, it takes xdotool and ImageMagick.
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { underWine, until } from './wine.mjs';

await underWine(async (wine) => {
  const project = join(wine.person, 'Área de trabalho');
  mkdirSync(project);
  for (const name of ['menu.txt', 'old.txt']) writeFileSync(join(project, name), name);
  const page = await wine.openFirst();
  const ask = (text) => page.evaluate(text);
  const native = (name, ...args) => ask(`kestNative.${name}(${args.map((one) => JSON.stringify(one)).join()})`);

  wine.compile('clipboard');
  const menu = wine.path(join(project, 'menu.txt'));
  const note = join(wine.drive, 'note.txt');
  await native('writeFilesClipboard', [menu]);
  wine.run('C:\\clipboard.exe', 'get', 'C:\\note.txt');
  assert.match(readFileSync(note, 'latin1'), /\\menu\.txt$/m);
  const old = wine.path(join(project, 'old.txt'));
  wine.run('C:\\clipboard.exe', 'put', old);
  assert.deepEqual(await native('clipboardFiles'), [{ path: old, isFolder: false }]);
  await native('writeClipboard', 'duas\nlinhas ✓');
  await until('the text', async () => (await native('readClipboard')) === 'duas\nlinhas ✓');
  console.log('Copied files and text went both ways.');

  const reply = await native('request', 'files.op', { target: { kind: 'local' }, op: 'trash', paths: [old] });
  assert.ok('ok' in reply, JSON.stringify(reply));
  assert.ok(!existsSync(join(project, 'old.txt')));
  assert.deepEqual(readdirSync(join(wine.env.XDG_DATA_HOME, 'Trash/files')), ['old.txt']);
  console.log('A file went into the recycle bin.');

  const x = (...args) => spawnSync('xdotool', args, { env: wine.env, encoding: 'utf8' }).stdout;
  const press = (button) => x('mousemove', '12', '32', 'click', button);
  const isShown = () => x('search', '--onlyvisible', '--name', '^Browser$') !== '';
  await until('its window', isShown);
  await native('windowAction', 'app', 'close');
  await until('no window', () => !isShown());
  await pause(3000);
  wine.picture('notice');
  press('3');
  await pause(1000);
  wine.picture('tray');
  x('key', 'Escape');
  await pause(500);
  await until('the window again', async () => {
    press('1'); // the icon may still be busy with its menu
    await pause(1000);
    return isShown();
  });
  console.log('A click on the icon in the tray brought the window back.');
});
