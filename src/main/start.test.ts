/*
 * Checks the decisions that make one copy of the app start differently from another: accepted
 * browser switches, test hooks, kind of installation, AppImage variables, page address and window
 * size. Most are plain calls with made-up environments; those that look at the disk get a
 * temporary folder, which the test removes at its end.
 */
import assert from 'node:assert/strict';
import { symlinkSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { allowsTestHooks, browserSwitches, forgetOtherAppImage, installKind, packageRecord } from './start.ts';
import { pageURL, windowSize } from './windows.ts';

test('an installed copy takes only harmless switches for its browser', () => {
  // `--=x` drops out even with test hooks, since a character other than `=` must follow the
  // dashes, and `word` has no dashes at all.
  const text = ' --no-sandbox  --ignore-gpu-blocklist --=x --remote-debugging-port=0 word';
  assert.deepEqual(browserSwitches(text, false), ['--ignore-gpu-blocklist']);
  assert.deepEqual(browserSwitches(text, true), [
    '--no-sandbox',
    '--ignore-gpu-blocklist',
    '--remote-debugging-port=0',
  ]);
});

test('a package may be driven from outside only when it was made for that', () => {
  const folder = mkdtempSync('/tmp/kest-start-');
  const allowed = (packaged: boolean) => allowsTestHooks(packageRecord(folder), packaged);
  // The folder is still empty, so the record is null: an unpackaged copy is allowed regardless, a
  // packaged one needs the flag.
  assert.deepEqual([allowed(false), allowed(true)], [true, false]);
  writeFileSync(join(folder, 'package.json'), '{"kestTestPackage":true}');
  assert.equal(allowed(true), true);
  rmSync(folder, { recursive: true });
});

test('the kind of installation', () => {
  // The same APPIMAGE counts for nothing here, because `packaged` is looked at first.
  assert.equal(installKind(false, 'linux', { APPIMAGE: '/a' }), 'dev');
  assert.equal(installKind(true, 'linux', { APPIMAGE: '/a' }), 'appimage');
  assert.equal(installKind(true, 'linux', {}), 'deb');
  assert.equal(installKind(true, 'win32', {}), 'nsis');
});

test('the AppImage from whose terminal this copy was started is not taken for its own', () => {
  const root = mkdtempSync('/tmp/kest-start-');
  const link = join(root, 'link'); // a home folder may lie behind one
  symlinkSync(root, link);
  const left = (APPDIR: string) => {
    const env = { APPDIR, APPIMAGE: '/home/ana/Editor.AppImage', HOME: '/home/ana' };
    forgetOtherAppImage(env, root);
    return Object.keys(env);
  };
  // The link resolves to `root`, so both variables stay; comparing the paths as text would have
  // dropped them.
  assert.deepEqual(left(link), ['APPDIR', 'APPIMAGE', 'HOME']);
  // The first folder exists but is another one. The second does not exist, and realpathSync would
  // throw on it if existence were not asked first.
  assert.deepEqual([left('/tmp'), left('/tmp/.mount_gone')], [['HOME'], ['HOME']]);
  rmSync(root, { recursive: true });
});

test('the page learns of its start from its address', () => {
  const start = { language: 'pt-BR', platform: 'linux', appearance: 'dark', install: 'deb' } as const;
  const standard = pageURL({ ...start, variant: 'standard', packaged: true, systemFrame: false, env: {} });
  // The pattern is anchored at its end, so a standard start may add no variant, renderer or frame
  // after `install`.
  assert.match(standard, /\/index\.html\?lang=pt-BR&platform=linux&theme=dark&setup=1&install=deb$/);
  const env = { KEST_NO_SETUP: '1', KEST_TERMINAL_RENDERER: 'dom' };
  const dev = pageURL({ ...start, variant: 'dev', packaged: true, systemFrame: true, env });
  assert.match(dev, /theme=dark&variant=dev&setup=0&install=deb&renderer=dom&frame=system$/);
});

test('a window size is taken only when it is nothing else', () => {
  assert.deepEqual(windowSize('800x600'), { width: 800, height: 600 });
  // Trailing text rejects the whole value and gives the default size, instead of keeping the
  // 800x600 in front.
  assert.deepEqual(windowSize('800x600px'), { width: 1440, height: 900 });
});
