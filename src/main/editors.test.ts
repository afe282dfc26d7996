/*
 * Drives `Editors` with a small shell script as the `code` program, so finding and starting it are
 * tested on a real process, while addresses go to a mock. Each test gets a new home folder with
 * the script, desktop entries and an icon, and every `Editors` made here looks for programs in
 * that folder.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Environment } from '../shared/engine-place.ts';
import { desktopIcon } from './editor-icons.ts';
import { candidates, Editors, isFullPath } from './editors.ts';

let home: string;
const opener = { openFile: vi.fn(), showInFolder: vi.fn(), openAddress: vi.fn(async () => {}) };

beforeEach(() => {
  vi.clearAllMocks();
  home = mkdtempSync('/tmp/kd-');
  const program = join(home, 'code');
  // Writes its arguments and two variables to a temporary name and then renames it, so `opened`
  // never exists half written.
  writeFileSync(
    program,
    `#!/bin/sh\nprintf '%s|' "$@" "$npm_config_prefix" "$PATH" > ${home}/opened.tmp && mv ${home}/opened.tmp ${home}/opened\n`,
  );
  chmodSync(program, 0o755);
  mkdirSync(join(home, '.local/share/applications'), { recursive: true });
  writeFileSync(join(home, 'icon.svg'), '<svg/>');
  // An `.xpm` icon is not among the types that can be shown, so the search must go on to the next
  // entry, `code_code.desktop`.
  writeFileSync(join(home, '.local/share/applications/code.desktop'), `[Desktop Entry]\nIcon = ${home}/icon.xpm\n`);
  writeFileSync(join(home, '.local/share/applications/code_code.desktop'), `[Desktop Entry]\nIcon=${home}/icon.svg\n`);
});
afterEach(() => rmSync(home, { recursive: true }));

/**
 * The empty and the relative entry of `PATH` must be skipped, as neither begins with a slash.
 */
const editors = (env: Environment = {}) =>
  new Editors(opener, async () => null, { platform: 'linux', home, env: { PATH: `:relative:${home}`, ...env } });

test('an installed editor is found with its icon and opened on a folder', async () => {
  const icon = `data:image/svg+xml;base64,${Buffer.from('<svg/>').toString('base64')}`;
  expect(await editors().installed()).toEqual([{ id: 'vscode', name: 'VS Code', icon }]);
  const started = { npm_config_prefix: '/npm', PATH: `/x/node_modules/.bin:${home}:/bin` };
  expect(await editors(started).open('vscode', { folder: '/a b' })).toEqual({ ok: true });
  // `open` answers once the process has started, not when it has ended, so the output has to be
  // waited for.
  await vi.waitFor(() => expect(existsSync(join(home, 'opened'))).toBe(true));
  expect(readFileSync(join(home, 'opened'), 'utf8')).toBe(`/a b||${home}:/bin|`); // and not what npm has put there
});

/**
 * `toString` is a name that every object inherits, so it must not pass as an editor. `cursor` is
 * known, but no such program lies in `PATH`.
 */
const refused: [id: string, place: unknown, error: string][] = [
  ['vim', { folder: '/a' }, 'editor desconhecido'],
  ['toString', { folder: '/a' }, 'editor desconhecido'],
  ['cursor', { folder: '/a' }, 'missing'],
  ['vscode', { folder: '--install-extension=x' }, 'pasta inválida'],
  ['vscode', { folder: '~' }, 'pasta inválida'],
  ['vscode', { host: 'a;b', path: '/x' }, 'pasta inválida'],
  ['vscode', { host: 'web-1' }, 'pasta inválida'],
  ['vscode', null, 'pasta inválida'],
];

test.each(refused)('%s is not opened on %j: %s', async (id, place, error) => {
  expect(await editors().open(id, place)).toEqual({ ok: false, error });
  expect(opener.openAddress).not.toHaveBeenCalled();
});

test('a folder of another machine is opened by its address', async () => {
  const place = { host: 'web-1', path: '/home/me/my project' };
  // The list makes `cursor` count as installed although it has no program here; without it the
  // answer would be "missing". The unknown `emacs` is dropped.
  expect(await editors({ KEST_EDITORS: 'cursor, emacs' }).open('cursor', place)).toEqual({ ok: true });
  expect(opener.openAddress).toHaveBeenCalledWith('cursor://vscode-remote/ssh-remote+web-1/home/me/my%20project');
});

test('only full paths are folders', () => {
  // On Windows `/a` is refused as well, since it has neither a drive nor a server.
  const folders = ['C:\\a', 'C:/a', '\\\\server\\a', '/a', '-a', 'a'];
  expect(folders.map((folder) => isFullPath(folder, 'win32'))).toEqual([true, true, true, false, false, false]);
  expect(candidates('cursor', 'win32', { LOCALAPPDATA: 'C:\\L' })[0]).toBe('C:\\L\\Programs\\cursor\\Cursor.exe');
});

test('the icon of an action is not the icon of the editor', () => {
  // `Icon[pt]` is a translated key and does not count as `Icon`, and the plain `Icon` belongs to
  // another section.
  expect(desktopIcon('[Desktop Entry]\nIcon[pt]=x\nName=a\n[Desktop Action new]\nIcon=y')).toBeNull();
});
