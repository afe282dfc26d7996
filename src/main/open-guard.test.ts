/*
 * Checks which paths and links may be opened, with real files in a temporary folder and an opener
 * made of mocks. The files are written once, with the permissions that the Linux checks depend on;
 * each test gets a new OpenGuard with that folder as its home. Tables feed the checks for Linux,
 * Windows and links, and the other tests go through the guard to see when it calls the opener.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { fullPath, isExternalURL, isProgram, OpenGuard, openRisk } from './open-guard.ts';

const folder = mkdtempSync('/tmp/kg-');
const opener = { openFile: vi.fn(), showInFolder: vi.fn(), openAddress: vi.fn(async () => {}) };
let guard: OpenGuard;

function file(name: string, content: string, mode = 0o644): void {
  writeFileSync(join(folder, name), content);
  // The mode is set afterwards because one given at creation would be reduced by the umask of the
  // process.
  chmodSync(join(folder, name), mode);
}

beforeAll(() => {
  // A folder with a program's extension: it must be turned down for not being a file, before its
  // name is looked at.
  mkdirSync(join(folder, 'folder.appimage'));
  file('elf', '\x7fELF\x02', 0o755);
  file('elf-without-bit', '\x7fELF\x02');
  file('script.sh', '#!/bin/sh\n', 0o755);
  // One byte is fewer than the four that the header check needs, so a short read must count as no
  // program.
  file('tiny', 'x', 0o755);
  file('Tool.AppImage', 'x');
  file('a.desktop', '[Desktop Entry]');
  file('notes.txt', 'x');
});
beforeEach(() => {
  // Forgets the calls but keeps the implementations: `openAddress` must go on returning a promise,
  // since the guard calls `catch` on it.
  vi.clearAllMocks();
  guard = new OpenGuard(opener, { platform: 'linux', home: folder, env: {} }, vi.fn());
});
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * The two extensions count in any case and without an executable bit. Other files need both the
 * bit and the ELF header, so an executable script is no program here.
 */
const onLinux: [name: string, program: boolean][] = [
  ['elf', true],
  ['elf-without-bit', false],
  ['script.sh', false],
  ['tiny', false],
  ['Tool.AppImage', true],
  ['a.desktop', true],
  ['folder.appimage', false],
  ['gone.desktop', false],
];

test.each(onLinux)('on Linux %s is a program: %s', async (name, program) => {
  expect(await isProgram(join(folder, name), 'linux', {})).toBe(program);
});

/**
 * Only the text of the path is judged, so these cases need no files. 'setup.EXE. ' loses its end
 * and becomes '.exe'. Revealing a program carries no risk, while a network path keeps its risk
 * even then.
 */
const onWindows: [path: string, reveal: boolean, risk: string | undefined][] = [
  ['C:\\a\\setup.EXE. ', false, 'program'],
  ['C:\\a\\setup.exe', true, undefined],
  ['C:\\a\\report.docm', false, 'program'],
  ['C:\\a\\own.tool', false, 'program'],
  ['C:\\a\\report.docx', false, undefined],
  ['C:\\a\\exe', false, undefined],
  ['\\\\server\\share\\a.txt', true, 'network'],
  ['//server/share/a.txt', false, 'network'],
];

test.each(onWindows)('on Windows %s, revealed %s, has the risk %s', async (path, reveal, risk) => {
  // Parts are trimmed and put in lower case, so ' .Tool ' matches 'own.tool'. The empty part after
  // the last semicolon must not match a name without an extension.
  expect(await openRisk(path, reveal, 'win32', { PATHEXT: '.COM; .Tool ;' })).toBe(risk);
});

test('a program is opened only after the person has confirmed it', async () => {
  const path = join(folder, 'elf');
  expect(await guard.openPath('~/elf', false, undefined)).toEqual({ confirm: 'program', path });
  // Only the value `true` confirms; another truthy answer leads to the same question again.
  expect(await guard.openPath('~/elf', false, 'yes')).toEqual({ confirm: 'program', path });
  expect(opener.openFile).not.toHaveBeenCalled();
  expect(await guard.openPath('~/elf', false, true)).toBe(true);
  expect(opener.openFile).toHaveBeenCalledExactlyOnceWith(path);
  expect(await guard.openPath('~/elf', true, false)).toBe(true);
  expect(opener.showInFolder).toHaveBeenCalledOnce();
});

test('what is no full path, does not exist or fails to open is refused', async () => {
  // Used up by notes.txt, the only path in the list that gets as far as the opener.
  opener.openFile.mockRejectedValueOnce(new Error('no application'));
  for (const path of ['notes.txt', '--version', '', null, join(folder, 'nowhere'), join(folder, 'notes.txt')]) {
    expect(await guard.openPath(path, false, true)).toBe(false);
  }
  expect(fullPath('C:/a/../b', '', 'win32')).toBe('C:\\b');
});

const links: [address: unknown, accepted: boolean][] = [
  ['https://example.com/a', true],
  ['HTTP://example.com', true],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)', false],
  ['https://', false],
  ['example.com', false],
  [`https://a/${'x'.repeat(8182)}`, true],
  [`https://a/${'x'.repeat(8183)}`, false],
  [null, false],
];

test.each(links)('the link %.40s goes to the browser: %s', (address, accepted) => {
  expect([isExternalURL(address), guard.openExternal(address)]).toEqual([accepted, accepted]);
  expect(opener.openAddress).toHaveBeenCalledTimes(accepted ? 1 : 0);
});

test('automated runs only record what would have been opened', async () => {
  const quiet = { platform: 'linux', home: folder, env: { KEST_NO_EXTERNAL_OPEN: '1' } };
  guard = new OpenGuard(opener, quiet, vi.fn());
  expect([await guard.openPath('~/notes.txt', false, false), guard.openExternal('https://a.b')]).toEqual([true, true]);
  // Recording does not loosen the rules: a refused address still gives false.
  expect(guard.openExternal('file:///etc/passwd')).toBe(false);
  // The record keeps the path as it was asked for, with its `~`, not the full one.
  expect(guard.paths.entries).toEqual([{ target: '~/notes.txt', ok: true }]);
  expect(guard.links.entries).toEqual([
    { target: 'https://a.b', ok: true },
    { target: 'file:///etc/passwd', ok: false },
  ]);
  expect(opener.openFile).not.toHaveBeenCalled();
});
