/*
 * Checks the clipboard code against an in-memory clipboard, with real files in one temporary
 * folder that is made at load and removed at the end. A test puts formats into `held`, or writes
 * them through `ClipboardFiles`, and then reads them back as paths, ids or paste payloads.
 * `refuses` names a format whose presence makes a write fail. Both variables are shared, so they
 * are reset before each test.
 */
import { mkdirSync, mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { ClipboardFiles, printName } from './clipboard-files.ts';
import { clipboardPaths, fileClipboardTypes } from './clipboard-paths.ts';
import type { ClipboardAccess, ClipboardFormats } from './desktop.ts';

const folder = mkdtempSync('/tmp/kc-');
const [text, png, dir, big] = ['a b.txt', 'p.png', 'dir', 'big.bin'].map((name) => join(folder, name)) as [
  string,
  string,
  string,
  string,
];
let held: Record<string, string | Uint8Array>;
let refuses: string;

const clipboard: ClipboardAccess = {
  readText: async () => String(held['text/plain'] ?? ''),
  readSelectionText: async () => '',
  read: async (format) => (held[format] === undefined ? null : Buffer.from(held[format])),
  write: async (formats: ClipboardFormats) => {
    // The check stands before the assignment, so a refused write leaves `held` as it was. One
    // refused format fails the whole write, which is the case that `writeNodes` has to recover
    // from.
    if (refuses in formats) throw new Error('refused');
    held = { ...formats };
  },
  clear: async () => void (held = {}),
};
const attachments = {
  clipboardFiles: async () => ({ paths: [text], missing: ['gone.pdf'] }),
  savePasted: vi.fn(async (name: unknown) => `/pasted/${String(name)}`),
};
const files = new ClipboardFiles(clipboard, attachments, 'linux', vi.fn());

beforeAll(() => {
  writeFileSync(text, 'hello');
  writeFileSync(png, 'x');
  mkdirSync(dir);
  writeFileSync(big, '');
  // Stretches the file to 21 MiB without writing that much data; the limit is checked on the size
  // that `stat` gives.
  truncateSync(big, 21 * 1024 * 1024);
});
beforeEach(() => {
  [held, refuses] = [{}, ''];
});
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * In the third row `%2F` is an escaped slash, which `fileURLToPath` rejects, so only `/c` is left.
 * In the fourth, "copy" without addresses gives no path, and the next format is tried.
 */
const lists: [platform: string, formats: Record<string, string | Uint8Array>, paths: string[]][] = [
  ['linux', { 'x-special/gnome-copied-files': 'cut\nfile:///a%20b\nfile:///c' }, ['/a b', '/c']],
  ['linux', { 'x-special/gnome-copied-files': 'file:///a' }, ['/a']],
  ['linux', { 'text/uri-list': '# a comment\r\nhttps://x/\r\nfile:///a%2Fb\r\nfile:///c\r\n' }, ['/c']],
  ['linux', { 'x-special/gnome-copied-files': 'copy', 'text/uri-list': 'file:///a' }, ['/a']],
  ['win32', { 'text/uri-list': 'file:///C:/a%20b' }, ['C:\\a b']],
  ['win32', { FileNameW: Buffer.from('C:\\a\0C:\\b\0\0', 'utf16le') }, ['C:\\a', 'C:\\b']],
  ['win32', {}, []],
];

test.each(lists)('on %s, %j holds the paths %j', async (platform, formats, paths) => {
  held = formats;
  expect(await clipboardPaths(clipboard, platform)).toEqual(paths);
});

test('copied cards carry their id and their files, and keep the id where files are refused', async () => {
  expect(await files.writeNodes('c1', [])).toEqual({ paths: [text], missing: ['gone.pdf'] });
  expect([await files.readNodes(), await files.files()]).toEqual(['c1', [{ path: text, isFolder: false }]]);
  // The first write holds the id and the files and fails; the second holds the id alone and
  // passes. So no paths are reported, yet `c2` can be read.
  refuses = 'text/uri-list';
  expect(await files.writeNodes('c2', [])).toEqual({ paths: [], missing: ['gone.pdf'] });
  expect(await files.readNodes()).toBe('c2');
  held = { 'web application/x-kestrun-nodes': '{"clip":""}' };
  expect(await files.readNodes()).toBeNull();
});

/**
 * `toMatchObject` compares just the fields that a row names, but arrays must agree in length. So
 * "pictures alone" also proves that `big.bin` is listed without its data being read.
 */
const pastes: [
  what: string,
  holds: () => Record<string, string>,
  withData: unknown,
  textFirst: boolean,
  found: object,
][] = [
  ['files', () => uris(text, dir, `${folder}/gone`), false, false, { kind: 'files', paths: [text, dir], dirs: [dir] }],
  ['their data', () => uris(text, dir), true, false, { files: [{ name: 'a b.txt', path: text, data: 'aGVsbG8=' }] }],
  ['pictures alone', () => uris(big, png), 'images', false, { paths: [big, png], files: [{ name: 'p.png' }] }],
  ['too much data', () => uris(big, png), true, false, { kind: 'tooBig', bytes: 21 * 1024 * 1024 + 1 }],
  [
    'a screenshot',
    () => ({ 'image/png': 'x', 'text/plain': 't' }),
    true,
    false,
    { kind: 'image', file: { data: 'eA==' } },
  ],
  ['text before a picture', () => ({ 'image/png': 'x', 'text/plain': 't' }), true, true, { kind: 'text', text: 't' }],
  ['nothing', () => ({}), true, true, { kind: 'text', text: '' }],
];

/**
 * Builds the formats with the code that copies files, so these rows hold both Linux formats, and
 * the GNOME one is read first.
 */
function uris(...paths: string[]): Record<string, string> {
  return fileClipboardTypes(paths, 'linux') as Record<string, string>;
}

test.each(pastes)('a paste finds %s', async (_what, holds, withData, textFirst, found) => {
  held = holds();
  expect(await files.payload(withData, textFirst)).toMatchObject(found);
});

test('a screenshot becomes a file on the canvas', async () => {
  held = { 'image/png': 'x' };
  const { paths } = await files.canvas();
  expect(paths).toEqual([expect.stringMatching(/^\/pasted\/print-\d{4}-\d\d-\d\d-\d{6}\.png$/)]);
  // The pattern above can only check the shape of the current time; this fixed date checks the
  // padding and that month 0 is printed as 01.
  expect(printName(new Date(2026, 0, 2, 3, 4, 5))).toBe('print-2026-01-02-030405.png');
});
