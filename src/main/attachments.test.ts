/*
 * Checks how the attachment service parses ranges, serves, locates, reveals, copies and saves
 * files, and how it cleans their names. The files are real, in a folder under /tmp that is made
 * before each test and removed after it, while the engine is a stub that answers with whatever
 * `located` holds at that moment. A test changes the engine's answer by assigning `located`, and
 * tells a cached lookup from a real one by counting calls of `asked`.
 */
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Attachments, type Located } from './attachments.ts';
import { cleanFileName, pastedName } from './file-names.ts';
import { parseRange } from './served-file.ts';

let folder: string;
/**
 * An Error makes the stub reply in its `err` form. The objects used here leave out `kind` and
 * `size`, for which the service has defaults.
 */
let located: Partial<Located> | Error;
let attachments: Attachments;
const asked = vi.fn();
const guard = { openPath: vi.fn(async () => true) };

beforeEach(() => {
  vi.clearAllMocks();
  folder = mkdtempSync('/tmp/ka-');
  // Ten bytes whose values are their own offsets, so a served range can be read off its body: 2-4
  // is '234'. The stored name differs from the card's 'foto.JPG', which is what makes the
  // clipboard test produce copies.
  writeFileSync(join(folder, '1a2b3c4d-foto.JPG'), '0123456789');
  located = { path: join(folder, '1a2b3c4d-foto.JPG'), name: 'foto.JPG', exists: true };
  const client = {
    result: async (...request: unknown[]) => {
      asked(...request);
      return located instanceof Error ? { err: { code: 'x', msg: 'x' } } : { ok: located };
    },
  };
  attachments = new Attachments({
    link: { client },
    guard: guard as never,
    dialogs: { pick: async () => [] },
    fileIcon: async () => null,
    userData: join(folder, 'data'),
    log: vi.fn(),
  });
});
afterEach(() => {
  // One test fakes the clock; restoring it here works even when that test fails halfway.
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

/**
 * Null means that the header is ignored and 'bad' that it cannot be met. Otherwise both ends are
 * inclusive and clamped to the file: 10-2000 of 1000 bytes ends at 999, and the last 100 of 60
 * bytes start at 0.
 */
const ranges: [header: string | null, size: number, range: unknown][] = [
  [null, 1000, null],
  ['bytes=0-', 1000, { start: 0, end: 999 }],
  [' bytes=10-20 ', 1000, { start: 10, end: 20 }],
  ['bytes=10-2000', 1000, { start: 10, end: 999 }],
  ['bytes=-100', 60, { start: 0, end: 59 }],
  ['bytes=-0', 60, 'bad'],
  ['bytes=-', 60, 'bad'],
  ['bytes=500-', 100, 'bad'],
  ['bytes=20-10', 100, 'bad'],
  ['bytes=0-', 0, 'bad'],
  ['bytes=-5', 0, 'bad'],
  ['bytes=0-1,5-6', 100, null],
  ['items=0-1', 100, null],
];

test.each(ranges)('the range %s of %d bytes reads as %j', (header, size, range) => {
  expect(parseRange(header, size)).toEqual(range);
});

/**
 * 'bytes=10-' starts just behind the last offset, 9, hence 416. '%ZZ' is no valid escape, so that
 * workspace decodes to nothing and the answer is 404.
 */
const served: [path: string, range: string | undefined, status: number, body: string, headers: object][] = [
  ['/file/w/c', undefined, 200, '0123456789', { 'Content-Type': 'image/jpeg', 'Content-Length': '10' }],
  ['/file/w/c', 'bytes=2-4', 206, '234', { 'Content-Range': 'bytes 2-4/10' }],
  ['/file/w/c', 'bytes=10-', 416, '', { 'Content-Range': 'bytes */10' }],
  ['/file/w/', undefined, 404, 'não encontrado', {}],
  ['/file/%ZZ/c', undefined, 404, 'não encontrado', {}],
  ['/fileicon/w/c', undefined, 404, 'sem ícone', {}],
];

test.each(served)('%s with the range %s is answered with %d', async (path, range, status, body, headers) => {
  const answer = await attachments.serve(path, range);
  expect([answer.status, Buffer.from(answer.body).toString()]).toEqual([status, body]);
  expect(answer.headers).toMatchObject(headers);
});

test('a file that the browser could not take whole goes out in parts only', async () => {
  // Truncating upwards gives the file its size without writing 65 MiB of data.
  truncateSync(join(folder, '1a2b3c4d-foto.JPG'), 65 * 1024 * 1024);
  expect((await attachments.serve('/file/w/c')).status).toBe(413);
  // Even an open-ended range brings 1 MiB at most here, so the reader has to ask again for the
  // rest.
  expect((await attachments.serve('/file/w/c', 'bytes=0-')).body).toHaveLength(1024 * 1024);
});

test('an empty file, a folder, a pipe and a file that has gone are answered too', async () => {
  writeFileSync(join(folder, 'empty'), '');
  execFileSync('mkfifo', [join(folder, 'pipe')]);
  const paths = ['empty', '.', 'pipe', 'gone'].map((name) => join(folder, name));
  const answers = [];
  // The index serves as the card's id, which gives each path its own cache key. Under one id the
  // first answer would be repeated from the cache.
  for (const [index, path] of paths.entries()) {
    // The stub claims that all four exist, 'gone' included, so the refusals must come from looking
    // at the disk.
    located = { path, exists: true };
    const { status, body } = await attachments.serve(`/file/w/${index}`);
    answers.push([status, Buffer.from(body).toString()]);
  }
  expect(answers).toEqual([
    [200, ''],
    [404, 'não é um arquivo'],
    [404, 'não é um arquivo'],
    [404, 'não encontrado'],
  ]);
});

test('the engine is asked once for a while, and at once again after an error', async () => {
  vi.useFakeTimers();
  const good = located;
  located = new Error();
  expect(await attachments.locate('w', 'c')).toBeNull();
  located = good;
  await attachments.locate('w', 'c');
  await attachments.locate('w', 'c');
  // The failed lookup was not kept, so the second call asked again; the third was answered from
  // the cache.
  expect(asked).toHaveBeenCalledTimes(2);
  // The fake clock moves `Date.now()` too. At exactly 20,000 ms the entry no longer counts as
  // fresh.
  vi.advanceTimersByTime(20_000);
  await attachments.locate('w', 'c');
  expect(asked).toHaveBeenCalledTimes(3);
});

test('a file that is gone is named with its folder instead of being revealed', async () => {
  expect(await attachments.reveal('w', 'c')).toEqual({ ok: true });
  // The engine's answer still says that the file exists; only the service's own look at the disk
  // can notice the loss.
  rmSync((located as Located).path);
  expect(await attachments.reveal('w', 'c')).toEqual({ ok: false, missing: 'foto.JPG', folder });
  expect(guard.openPath).toHaveBeenCalledOnce();
});

test('files go to the clipboard under their shown names, and copies of yesterday go', async () => {
  const old = join(folder, 'data', 'copied', 'old');
  mkdirSync(old, { recursive: true });
  // One second after the epoch, far beyond the day that copies are kept.
  utimesSync(old, 1, 1);
  const card = { workspace: 'w', node: 'c' };
  // The null entry is passed over without counting as missing, and the repeated card gets a second
  // copy in a folder of its own.
  const { paths, missing } = await attachments.clipboardFiles([card, null, card]);
  expect(paths.map((path) => basename(path))).toEqual(['foto.JPG', 'foto.JPG']);
  expect(new Set(paths).size).toBe(2);
  expect([readFileSync(paths[0]!, 'utf8'), missing, existsSync(old)]).toEqual(['0123456789', [], false]);
  located = { path: join(folder, 'gone'), name: 'gone.pdf', exists: true };
  expect(await attachments.clipboardFiles([card])).toEqual({ paths: [], missing: ['gone.pdf'] });
});

test('a pasted file never takes the place of another', async () => {
  const save = (name: string): Promise<string | null> => attachments.savePasted(name, 'YQ==');
  // '..' names the folder above, which exists already, so creating it fails like any taken name
  // and the number 2 is added.
  const names = [await save('a.b.png'), await save('a.b.png'), await save('../../x'), await save('..'), await save('')];
  expect(names.map((path) => path!.slice(join(folder, 'data', 'pasted').length))).toEqual([
    '/a.b.png',
    '/a.b-2.png',
    '/.._.._x',
    '/..-2',
    '/arquivo',
  ]);
  expect(readFileSync(names[1]!, 'utf8')).toBe('a');
  expect(await attachments.savePasted('x', 3)).toBeNull();
});

test('names become file names', () => {
  expect(['a/b:c\n.txt', ' x. . ', '..', ''].map(cleanFileName)).toEqual(['a_b_c_.txt', 'x', 'arquivo', 'arquivo']);
  // The character takes three bytes in UTF-8, so 200 of them make 600 bytes: the limit is on
  // bytes, not on characters.
  expect(Buffer.byteLength(pastedName('漢'.repeat(200)))).toBeLessThanOrEqual(240);
});
