import {
  chmodSync,
  chownSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { dropOldLock, preparePerson } from './browser.ts';

/** Another account comes here too. */
const folder = mkdtempSync('/tmp/kest-person-');
afterAll(() => rmSync(folder, { recursive: true }));

test('a person of an older version keeps what the browser knows, and gets what was missing', () => {
  const file = join(folder, 'Preferences');
  const stored = { profile: { name: 'Ana' }, download_bubble: { partial_view_enabled: false }, printing: { last: 1 } };
  writeFileSync(file, JSON.stringify(stored));
  preparePerson(folder);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    profile: { name: 'Ana', default_content_setting_values: { loopback_network: 2 } },
    printing: { last: 1, enabled: false },
  });

  for (const way of [20_001, 20_002]) {
    preparePerson(folder, way);
    preparePerson(folder); // as the start of a browser does
    const proxy = { mode: 'fixed_servers', server: `socks5://127.0.0.1:${way}`, bypass_list: '<-loopback>' };
    const written = JSON.parse(readFileSync(file, 'utf8')) as { proxy: object };
    expect(written).toMatchObject({ profile: { name: 'Ana' }, proxy });
    writeFileSync(file, JSON.stringify({ ...written, proxy: { ...written.proxy, mode: 'direct' } })); // by another browser
    preparePerson(folder, way);
    expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(written);
  }

  writeFileSync(file, '{"profile":');
  preparePerson(folder);
  expect(readFileSync(file, 'utf8')).toBe('{"profile":');
});

test('a lock from the person’s old computer does not keep the browser from starting, one of this computer stays', () => {
  const profile = mkdtempSync(join(folder, 'moved-'));
  const left = (owner: string): string[] => {
    symlinkSync(owner, join(profile, 'SingletonLock'));
    dropOldLock(profile);
    return readdirSync(profile);
  };
  expect(left('old-laptop-4242')).toEqual([]);
  expect(left(`${hostname()}-4242`)).toEqual(['SingletonLock']);
});

test('what another account left unreadable is replaced', () => {
  const file = join(folder, 'Preferences');
  writeFileSync(file, '{}');
  chmodSync(file, 0);
  const isRoot = process.getuid!() === 0; // nothing is closed to it
  const nobody = 65_534;
  if (isRoot) chownSync(folder, nobody, nobody);
  if (isRoot) process.seteuid!(nobody);
  try {
    preparePerson(folder);
    expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ translate: { enabled: false } });
  } finally {
    if (isRoot) process.seteuid!(0);
  }
});
