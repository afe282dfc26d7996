import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { preparePerson } from './browser.ts';

const folder = mkdtempSync(join(tmpdir(), 'kest-person-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('a person of an older version keeps what the browser knows, and gets what was missing', () => {
  const file = join(folder, 'Preferences');
  const stored = { profile: { name: 'Ana' }, download_bubble: { partial_view_enabled: false }, printing: { last: 1 } };
  writeFileSync(file, JSON.stringify(stored));
  preparePerson(folder);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    profile: { name: 'Ana' },
    printing: { last: 1, enabled: false },
  });

  writeFileSync(file, '{"profile":');
  preparePerson(folder);
  expect(readFileSync(file, 'utf8')).toBe('{"profile":');
});
