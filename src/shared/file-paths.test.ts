/*
 * Checks path handling, size wording and name rules from tables. Rows of the first table pair
 * computed results with the list expected of them, and one comparison serves them all; the second
 * table puts a name through the rules for Windows and for other systems in one test. The path
 * functions work on text alone, so drive paths can be checked on any machine.
 */
import { expect, test } from 'vitest';
import { byteCount } from './byte-count.ts';
import { nameProblem } from './file-names.ts';
import { FilePath } from './file-paths.ts';

/**
 * They work detached because they reach each other through `FilePath`, not `this`. `map` also
 * passes an index, which `fromHome` would take for its `homes`, hence the arrow functions around
 * it below.
 */
const { name, folder, parent, join, same, fromHome, freeName, freeFolderName } = FilePath;

/**
 * The calls run while the table is built, so one that throws stops the file before its tests
 * start.
 */
const told: [what: string, given: readonly unknown[], expected: readonly unknown[]][] = [
  [
    'names',
    ['/home/dev/', 'C:\\', 'C:\\Users\\dev\\', '~', '/', 'a/b\\c'].map(name),
    ['dev', 'C:\\', 'dev', '~', '/', 'c'],
  ],
  [
    'parents',
    ['~/a', '~', 'notes.txt', '/etc', '/', 'C:\\Users', 'C:/a', 'C:', '/srv/app/'].map(parent),
    ['~', '~', '.', '/', '/', 'C:\\', 'C:/', 'C:', '/srv'],
  ],
  [
    'folders as they are typed',
    ['~/app/', '/srv//', '/', 'C:\\', 'C:\\app\\', '/a\\'].map(folder),
    ['~/app', '/srv', '/', 'C:\\', 'C:\\app', '/a\\'],
  ],
  [
    'joined paths',
    [join('~', 'a'), join('C:\\Users', 'a'), join('C:\\', 'a'), join('/', 'a'), join('C:\\x/y', 'a')],
    ['~/a', 'C:\\Users\\a', 'C:\\a', '/a', 'C:\\x/y/a'],
  ],
  [
    'the home folder, known or guessed, by whole folders only',
    [
      ...['/srv/a', '/srv/a/x', '/srv/ab'].map((path) => fromHome(path, ['/srv/a'])),
      ...['/home/ana', 'C:/Users/ana/x', '/home', '/homes/ana'].map((path) => fromHome(path)),
    ],
    ['~', '~/x', '/srv/ab', '~', '~/x', '/home', '/homes/ana'],
  ],
  [
    'the same folder',
    [
      same('/home/dev/', '/home/dev', false),
      same('/H', '/h', false),
      same('C:\\U\\D', 'c:/u/d/', true),
      same('C:\\', 'C:/', true),
    ],
    [true, false, true, true],
  ],
  [
    'free names',
    [
      freeName('nota.md', false, new Set(['nota.md', 'nota 2.md'])),
      freeName('.env', false, new Set(['.env'])),
      freeName('fotos.2024', true, new Set(['fotos.2024'])),
      freeFolderName('nova pasta', ['Nova Pasta'], true),
      freeFolderName('nova pasta', ['Nova Pasta'], false),
    ],
    ['nota 3.md', '.env 2', 'fotos.2024 2', 'nova pasta 2', 'nova pasta'],
  ],
  [
    'sizes',
    [
      byteCount(0),
      byteCount(999),
      byteCount(1500),
      byteCount(2_097_152),
      byteCount(2_097_152, 'en'),
      byteCount(999_999),
      byteCount(123_456_789),
    ],
    ['Zero KB', '999 bytes', '2 KB', '2,1 MB', '2.1 MB', '1000 KB', '123 MB'],
  ],
];

test.each(told)('%s', (_, given, expected) => {
  expect(given).toEqual(expected);
});

/**
 * 200 UTF-16 units but 400 bytes in UTF-8: within 255 on Windows, where units are counted, and
 * over it elsewhere.
 */
const LONG = 'é'.repeat(200);
/**
 * True means accepted. `CON .log` is cut at its first dot and trimmed to `CON`, a device; `COM10`
 * passes because the pattern takes a single digit.
 */
const names: [name: string, linux: boolean, windows: boolean][] = [
  ['nota.md', true, true],
  ['   ', false, false],
  ['..', false, false],
  ['a/b', false, false],
  ['a\nb', false, false],
  ['a:b', true, false],
  ['fim.', true, false],
  ['Nul.txt', true, false],
  ['CON .log', true, false],
  ['COM10', true, true],
  [LONG, false, true],
];

test.each(names)('the name %j', (given, linux, windows) => {
  expect([nameProblem(given, false) === null, nameProblem(given, true) === null]).toEqual([linux, windows]);
});
