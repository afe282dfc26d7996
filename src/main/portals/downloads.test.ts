/*
 * Runs `keepDownload` and `downloadsFolder` on real files in one temporary folder that both tests
 * share. The first test has to come first: it expects nothing but `kept` in that folder, and the
 * second leaves a settings file there.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, assert, test } from 'vitest';
import { downloadsFolder, keepDownload } from './downloads.ts';

const folder = mkdtempSync(join(tmpdir(), 'kest-downloads-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('a download never takes the place of a file, nor leaves the folder', () => {
  const names = ['nota.pdf', 'nota.pdf', '../../nota.pdf', ''].map((name, index) => {
    const arrived = join(folder, `arrived-${index}`);
    writeFileSync(arrived, String(index));
    return keepDownload(arrived, join(folder, 'kept'), name).slice(folder.length);
  });
  // The second nota.pdf finds its name taken (EEXIST) and goes round the loop once more, as number
  // 2.
  assert.deepEqual(names, ['/kept/nota.pdf', '/kept/nota (2).pdf', '/kept/.._.._nota.pdf', '/kept/arquivo']);
  assert.equal(readFileSync(join(folder, 'kept/nota.pdf'), 'utf8'), '0');
  // No `arrived-…` is left, so each was removed once it had its new name.
  assert.deepEqual(readdirSync(folder), ['kept']);
});

test('downloads go where the desktop has its folder for them', () => {
  writeFileSync(join(folder, 'user-dirs.dirs'), 'XDG_DOWNLOAD_DIR="$HOME/Baixados"\n');
  assert.equal(downloadsFolder({ XDG_CONFIG_HOME: folder }, '/home/ana'), '/home/ana/Baixados');
  assert.equal(downloadsFolder({ XDG_CONFIG_HOME: '/nowhere' }, '/home/ana'), '/home/ana/Downloads');
});
