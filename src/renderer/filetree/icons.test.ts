/*
 * Checks the choice of icons against the real table, then the suffix and pattern helpers by
 * themselves.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { endings, fileIcon, iconName, matches } from './icons.ts';

/**
 * `config.h.in` has the suffixes `h.in` and `in`, yet `in` alone gives the default; `constructor`
 * must not find an inherited member.
 */
const icons: [file: string, icon: string][] = [
  ['README.md', '_info'],
  ['readme.md', '_info'],
  ['notes.md', '_markdown'],
  ['.gitlab-ci.yml', '_gitlab'],
  ['config.h.in', '_cpp'],
  ['config.in', '_default'],
  ['Dockerfile', '_docker'],
  ['dockerfile.dev', '_docker'],
  ['my-docker-compose.yml', '_docker_3'],
  ['constructor', '_default'],
  ['a.constructor', '_default'],
  ['LEIAME.', '_default'],
];

for (const [file, icon] of icons) {
  test(`${file} shows ${icon}`, () => assert.equal(iconName(file), icon));
}

test('every icon has a glyph of the font', () => {
  for (const [file] of icons) assert.match(fileIcon(file).char, /^[\uE001-\uE0FF]$/);
});

test('suffixes come longest first, and only * and ? mean something in a pattern', () => {
  assert.deepEqual(['archive.tar.gz', '.gitignore', 'a..b', 'a.', 'a'].map(endings), [
    ['tar.gz', 'gz'],
    ['gitignore'],
    ['.b', 'b'],
    [],
    [],
  ]);
  // `+` and `.` stand for themselves, so `aab.c` and `a+bxc` fail; `a+b.cd` fails because the
  // whole name must match.
  assert.deepEqual(
    ['a+b.c', 'aab.c', 'a+bxc', 'a+b.cd'].map((name) => matches(name, 'a+?.c')),
    [true, false, false, false],
  );
});
