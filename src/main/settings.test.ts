/*
 * Runs SettingsStore against real files in a temporary folder made anew for each test, then checks
 * how environment, settings and locale are weighed. `file` starts out below a folder that does not
 * exist yet; tests that need a file in place beforehand point it at the temporary folder itself.
 * What was written is judged from disk, by a second store or by parsing the file.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DEFAULTS } from '../shared/settings.ts';
import { appearanceInForce, languageInForce, SettingsStore } from './settings.ts';

let folder: string;
let file: string;
const log = vi.fn();
beforeEach(() => {
  folder = mkdtempSync('/tmp/ks-');
  file = join(folder, 'deep', 'settings.json');
  log.mockClear();
});
afterEach(() => rmSync(folder, { recursive: true }));

test('the first change makes the file, the next start reads it', () => {
  const store = new SettingsStore(file, log);
  expect([store.value, existsSync(file)]).toEqual([DEFAULTS, false]);
  store.update({ general: { fontSize: 16 } });
  expect(new SettingsStore(file, log).value).toEqual({ ...DEFAULTS, general: { ...DEFAULTS.general, fontSize: 16 } });
  // Each write goes to settings.json.tmp and is renamed over the real name, so no second file may
  // remain.
  expect(readdirSync(join(folder, 'deep'))).toEqual(['settings.json']);
});

test('what a newer version has set survives a change by this one', () => {
  file = join(folder, 'settings.json');
  // `newer` stands both at the top and inside `general`, because unknown fields are collected and
  // joined again at each depth of nested records.
  writeFileSync(file, JSON.stringify({ lite: true, newer: { a: 1 }, general: { fontSize: 15, newer: 2 } }));
  new SettingsStore(file, log).update({ general: { fontSize: 16 } });
  const general = { ...DEFAULTS.general, fontSize: 16, newer: 2 };
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ ...DEFAULTS, lite: true, newer: { a: 1 }, general });
});

test('a file that cannot be read is kept beside the next one', () => {
  file = join(folder, 'settings.json');
  writeFileSync(file, '{"appearance": "light",}');
  const store = new SettingsStore(file, log);
  expect(store.value).toEqual(DEFAULTS);
  // Loading only notes that the file is broken; the rename to .bad waits for the first write.
  expect(readdirSync(folder)).toEqual(['settings.json']);
  store.update({ lite: true });
  // A second change must not rename again, or the good file from the first would replace the kept
  // one.
  store.update({ lite: false });
  expect(readFileSync(`${file}.bad`, 'utf8')).toBe('{"appearance": "light",}');
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(DEFAULTS);
});

test('a change that cannot be written still holds, and is written once it can be', () => {
  vi.useFakeTimers();
  // A plain file in the folder's place makes mkdirSync throw, after the new value is already held
  // in memory.
  writeFileSync(join(folder, 'deep'), 'a file where the folder should be');
  const store = new SettingsStore(file, log);
  expect(store.update({ lite: true }).lite).toBe(true);
  expect(log).toHaveBeenCalledWith('[ajustes] não deu para gravar:', expect.any(Error));
  rmSync(join(folder, 'deep'));
  // The retry is due after 10 seconds, so it runs well within this minute.
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  expect(new SettingsStore(file, log).value.lite).toBe(true);
});

/**
 * `fr` still wins over the locale and gives `en`, the result for whatever starts with neither `pt`
 * nor `es`.
 */
const languages: [env: string, setting: string, locale: string, language: string][] = [
  ['es-MX', 'en', 'pt-BR', 'es'],
  ['fr', 'system', 'pt-BR', 'en'],
  ['', 'en', 'pt-BR', 'en'],
  ['', 'system', 'pt_PT.UTF-8', 'pt-BR'],
  ['', 'system', '', 'pt-BR'],
];

test.each(languages)('KEST_LANG %j, setting %j and locale %j give %s', (env, language, locale, expected) => {
  const settings = { ...DEFAULTS, language: language as 'en' };
  expect(languageInForce(settings, { KEST_LANG: env }, locale)).toBe(expected);
});

test('only a known appearance of the environment counts', () => {
  expect(appearanceInForce(DEFAULTS, { KEST_APPEARANCE: 'light' })).toBe('light');
  // The comparison is exact, so the capital letter leaves the choice to the settings.
  expect(appearanceInForce(DEFAULTS, { KEST_APPEARANCE: 'Light' })).toBe('dark');
});
