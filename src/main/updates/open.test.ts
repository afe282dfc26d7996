import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'vitest';
import { type UpdateNeeds, updatesOf } from './open.ts';

let resources: string;
beforeEach(() => void (resources = mkdtempSync('/tmp/kest-res-')));
afterEach(() => rmSync(resources, { recursive: true }));

const put = (files: Record<string, string>) => {
  for (const [name, text] of Object.entries(files)) writeFileSync(join(resources, name), text);
};
const DEB = { 'package-type': 'deb\n', 'app-update.yml': "url: 'https://a.example/feed'\n" };
const NSIS = { ...DEB, 'package-type': 'nsis\n' };
const NO_FEED = 'sem o endereço das atualizações (app-update.yml)';

const cases: [what: string, files: Record<string, string>, needs: Partial<UpdateNeeds>, answer: unknown][] = [
  ['a .deb', DEB, {}, ['deb', 'https://a.example/feed', undefined]],
  ['an AppImage', DEB, { env: { APPIMAGE: '/a' } }, ['appimage', 'https://a.example/feed', '/a']],
  ['the copy for Windows', NSIS, { platform: 'win32' }, ['nsis', 'https://a.example/feed', undefined]],
  ['a feed of the environment', DEB, { env: { KEST_UPDATE_URL: 'http://b/' } }, ['deb', 'http://b/', undefined]],
  ['a feed by another road', DEB, { env: { KEST_UPDATE_URL: 'ftp://b/' } }, NO_FEED],
  ['no feed', { 'package-type': 'deb' }, {}, NO_FEED],
  ['no key', DEB, { keys: [] }, 'sem a chave das atualizações'],
  ['a copy of the sources', {}, { packaged: false }, 'app de desenvolvimento'],
  ['the development copy', DEB, { disabled: 'Kestrun DEV' }, 'Kestrun DEV'],
  ['no wish for it', DEB, { env: { KEST_NO_UPDATES: '1' } }, 'KEST_NO_UPDATES=1'],
  ['a folder that is no package', { ...DEB, 'package-type': '' }, {}, 'instalação sem pacote (nem .deb nem AppImage)'],
];
for (const [what, files, needs, answer] of cases) {
  test(`whether it updates itself: ${what}`, () => {
    put(files);
    const found = updatesOf({
      ...{ disabled: null, env: {}, keys: [{ id: '1', publicKey: '' }], packaged: true, platform: 'linux', resources },
      ...{ userData: '/u', version: '1.0.0', log: () => {}, send: () => {} },
      quit: { mayQuit: async () => true, now: async () => {} },
      moved: () => {},
      ...needs,
    });
    assert.deepEqual(typeof found === 'string' ? found : [found.kind, found.feed, found.appImage], answer);
  });
}
