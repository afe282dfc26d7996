/*
 * Drives the folder browser through the page, by keys, clicks and field values, against a host
 * made up here. The host answers from `disk`, where a path leads to the names in that folder, and
 * creating a folder adds to it. A browser is opened before each test and `chosen` is its promise,
 * so a test ends by awaiting that or leaves the closing to `afterEach`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listing } from '../../../test/file-trees.ts';
import type { Target } from '../../shared/target.ts';
import { browseFolder } from './folder-browser.ts';

const HOST: Target = { kind: 'host', alias: 'api' };
let disk: Record<string, readonly string[]>;
let made: unknown[];
let chosen: Promise<string | null>;

const host = {
  machineName: () => 'API',
  async request(method: string, params: unknown) {
    const { paths = [], folder = '', name = '' } = params as { paths?: string[]; folder?: string; name?: string };
    if (method === 'files.op') {
      made.push(`${folder}/${name}`);
      disk[`${folder}/${name}`] = [];
      return { ok: {} };
    }
    if (method !== 'files.list') return { err: { code: 'x', msg: 'x' } };
    const [asked = ''] = paths;
    // "~/src" is looked up as "/home/ana/src", but the reply stays keyed by the path as it was
    // asked.
    const path = asked.replace('~', '/home/ana');
    const errors = { [asked]: `A pasta ${asked} não existe mais.` };
    return { ok: disk[path] ? { folders: { [asked]: listing(path, ...disk[path]) } } : { folders: {}, errors } };
  },
};

beforeEach(() => {
  made = [];
  disk = {
    '/': ['home/'],
    '/home': ['ana/'],
    '/home/ana': ['src/', 'Ação/', '.ssh/', 'nova pasta/', 'a.txt'],
    '/home/ana/src': [],
  };
  // A blank start is trimmed away and becomes "~", which is why the tests begin in the home
  // folder.
  chosen = browseFolder(host, HOST, ' ');
});
afterEach(() => {
  // The first Escape may only leave the row of a new folder; the second then closes the browser.
  // One left open would still hear the keys of the next test.
  key('Escape');
  key('Escape');
});

const find = <T extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<T>(`.fb ${selector}`)!;
const rows = () => [...document.querySelectorAll('.fb-row')].map((el) => el.textContent);
const path = () => find<HTMLInputElement>('[name=path]');
const key = (name: string, on: Element = document.body, more: KeyboardEventInit = {}) =>
  on.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...more }));
const at = (folder: string) => vi.waitFor(() => expect(path().value).toBe(folder));

test('a typed path opens first and is chosen by the next Enter', async () => {
  await vi.waitFor(() => expect(rows()).toEqual(['Ação', 'nova pasta', 'src']));
  path().value = '/home/ana/src';
  key('Enter', path());
  // The field changes from the typed form to "~/src" only on arrival, so this wait cannot pass
  // early.
  await at('~/src');
  expect(find('.fb-notice').textContent).toBe('Nenhuma pasta aqui');
  key('Enter', path());
  expect(await chosen).toBe('~/src');
  expect(document.querySelector('.fb')).toBeNull();
});

test('Alt+↑ goes up to the top, and Escape gives up', async () => {
  await at('~');
  // The second "/" presses once more at the top, where there is no parent: the folder stays.
  for (const folder of ['/home', '/', '/']) {
    key('ArrowUp', document.body, { altKey: true });
    await at(folder);
  }
  key('Escape');
  expect(await chosen).toBeNull();
});

test('a folder that does not open says why, and the one before it is still there', async () => {
  await vi.waitFor(() => expect(rows()).toHaveLength(3));
  path().value = '/nada';
  key('Enter', path());
  await vi.waitFor(() => expect(find('.fb-notice').textContent).toContain('A pasta /nada não existe mais.'));
  expect(find<HTMLButtonElement>('[name=new-folder]').disabled).toBe(true);
  find('[name=retry]').click();
  await at('~');
});

test('a new folder gets a free name, and is entered', async () => {
  await vi.waitFor(() => expect(rows()).toHaveLength(3));
  find('[name=new-folder]').click();
  const name = find<HTMLInputElement>('[name=folder-name]');
  // "nova pasta" is on the disk already, so the proposal counts on to 2.
  expect(name.value).toBe('nova pasta 2');
  name.value = 'a/b';
  key('Enter', name);
  expect(find('.fb-problem').textContent).toBe('O nome não pode ter “/”.');
  name.value = ' loja ';
  key('Enter', name);
  await at('~/loja');
  // One entry only: "a/b" was refused before any request, and the spaces around "loja" were cut
  // off.
  expect(made).toEqual(['/home/ana/loja']);
});
