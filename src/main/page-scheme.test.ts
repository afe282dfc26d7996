import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, test } from 'vitest';
import { pageAddress } from '../shared/addresses.ts';
import { holdFiles } from './own-files.ts';
import { PageScheme } from './page-scheme.ts';

const root = mkdtempSync(join(tmpdir(), 'pages-'));
const folder = (name: string) => join(root, name);
mkdirSync(folder('app'));
writeFileSync(join(folder('app'), 'index.html'), 'page');
// Lies beside the app folder, so a path that climbs one step would reach it.
writeFileSync(folder('secret.txt'), 'secret');
afterAll(() => rmSync(root, { recursive: true }));

/**
 * Building it reads nothing, so `draw` can be made later, by the test that needs it.
 */
const pages = new PageScheme(
  { app: folder('app'), chat: folder('chat'), viewer: folder('viewer'), draw: folder('draw') },
  { serve: (path) => Promise.resolve({ status: 200, body: path }) },
  folder('icon.png'),
);
const get = async (url: string, headers = {}) => {
  const { status, body = '' } = await pages.serve({ url, headers });
  return `${status} ${Buffer.from(body).toString()}`;
};

/**
 * The slash in '..%2F' is encoded so that URL parsing does not resolve the climb first; the scheme
 * must catch it after decoding. '%E0%A4%A' is cut short and makes decoding throw. 'constructor' is
 * a name that plain objects inherit, and must not pass for a host. Card paths are handed on still
 * encoded.
 */
const answers: [what: string, address: string, answer: string][] = [
  ['a page', pageAddress('app', '/index.html', { lang: 'en' }), '200 page'],
  ['a file that is not there', pageAddress('app', '/other.html'), '404 não encontrado'],
  ['a path that climbs out of its folder', pageAddress('app', '/..%2Fsecret.txt'), '403 fora da pasta'],
  ['a path that cannot be read', pageAddress('app', '/%E0%A4%A'), '404 não encontrado'],
  ['a host that is not ours', 'https://constructor.kest.localhost/index.html', '404 não encontrado'],
  ['the file of a card', pageAddress('app', '/file/w%2F1/c'), '200 /file/w%2F1/c'],
  ['a file of a card on another host', pageAddress('chat', '/file/w/c'), '404 não encontrado'],
];

for (const [what, address, answer] of answers) {
  test(`${what} is answered with ${answer}`, async () => assert.equal(await get(address), answer));
}

test('a page stays as it was when an installer brings another one, or takes it away', async () => {
  const [page, part] = ['page.js', 'part.js'].map((name) => join(folder('draw'), name)) as [string, string];
  mkdirSync(folder('draw'));
  for (const file of [page, part]) writeFileSync(file, 'old');
  // Must come before the files change: the open descriptors still reach the old content after a
  // rename or removal.
  holdFiles(folder('draw'));
  writeFileSync(`${page}.dpkg-new`, 'new');
  renameSync(`${page}.dpkg-new`, page);
  rmSync(part);
  // The first request for these files, so 'old' comes from the held descriptors and not from pages
  // read earlier.
  const answers = await Promise.all(['/page.js', '/part.js'].map((path) => get(pageAddress('draw', path))));
  assert.deepEqual(answers, ['200 old', '200 old']);
});

test('a look address shows one local file, in ranges, until 200 newer ones are made', async () => {
  const address = pages.lookURL(folder('secret.txt'));
  assert.equal(await get(address), '200 secret');
  assert.equal(await get(address, { range: 'bytes=3-' }), '206 ret');
  // With the first address this makes 201, one above the limit, so the oldest is dropped. The
  // paths need not exist to get an address.
  for (let i = 0; i < 200; i++) pages.lookURL(`/tmp/${i}`);
  assert.equal(await get(address), '404 não encontrado');
});

test('only full paths can be looked at', () => {
  assert.deepEqual([pages.lookURL('notes.txt'), pages.lookURL(7), pages.lookURL(undefined)], ['', '', '']);
  assert.match(pages.lookURL('C:\\Ana\\a b.txt'), /\/a%20b\.txt$/);
});
