/*
 * Pins down the matching, scoring and folding of the fuzzy search. Expected positions count
 * graphemes of the text, not code units, so one lit place can stand for several compared letters.
 */
import { expect, test } from 'vitest';
import { beginsWords, foldCharacter, fuzzyMatch, wordMatch } from './fuzzy.ts';

/**
 * Both ends are included: `to(5, 7)` is [5, 6, 7].
 */
const to = (from: number, last: number) => Array.from({ length: last - from + 1 }, (_, index) => from + index);

/**
 * In "bax ab" the "a" that begins a word has no "x" after it, so the second search settles for 1
 * and 2: 1 for "a", then 1 + 6 for the adjoining "x", gives 8.
 */
const matches: [query: string, text: string, score: number, lit: number[]][] = [
  ['', 'abc', 0, []],
  [' \u3000', 'abc', 0, []],
  ['prod', 'Produção', 50, to(0, 3)],
  ['PRO D', 'Produção', 50, to(0, 3)],
  ['ção', 'Produção', 13, to(5, 7)],
  ['cao', 'Produc\u0327a\u0303o', 13, to(5, 7)], // marks of their own
  ['b', 'abc b', 7, [4]],
  ['ax', 'bax ab', 8, [1, 2]],
  ['code', 'Claude Code', 19, [0, 8, 9, 10]],
  ['web', 'Claude Code · web-1 › ~/app', 18, to(14, 16)],
  ['app', 'Claude Code · web-1 › ~/app', 18, to(24, 26)],
  ['a', 'web1a', -1, [4]],
  ['a', 'web-a', 7, [4]],
  ['b', 'fooBar', 0, [3]],
  ['ss', 'ß', 36, [0]],
  ['STRASSE', 'Straße', 71, to(0, 5)],
  ['i', 'İ', 29, [0]],
  ['έργο', 'ΈΡΓΟ', 50, to(0, 3)],
  ['b', '👩‍💻 b', 8, [2]], // one grapheme of five code units
  ['한', '한국', 29, [0]],
];

test.each(matches)('“%s” in “%s” scores %i', (query, text, score, positions) => {
  expect(fuzzyMatch(query, text)).toEqual({ score, positions });
});

test.each([
  ['x', 'abc'],
  ['abcd', 'abc'],
  ['ba', 'abc'],
  ['i', 'ı'],
  ['か', 'が'], // another syllable, not an accent
])('“%s” is not in “%s”', (query, text) => {
  expect(fuzzyMatch(query, text)).toBeNull();
});

test('letters lose their case and the marks that nobody types', () => {
  const folded = ['Ç', 'ã', 'Й', 'ё', 'ς', 'ﬁ', 'ẞ', 'ı', 'ᲀ', 'が', 'か\u3099', '👍🏽'].map(foldCharacter);
  expect(folded).toEqual(['c', 'a', 'и', 'е', 'σ', 'fi', 'ss', 'ı', 'ᲀ', 'が', 'が', '👍🏽']);
});

// Words may stand in another order than typed, so the positions are sorted before they are
// returned.
test.each([
  ['shop', 'Shell · This computer › ~/code/shop', to(31, 34)],
  ['shop', 'Workshop', to(4, 7)],
  ['code claude', 'Claude Code › ~/codes', [...to(0, 5), ...to(7, 10)]],
  ['PRODUCAO', 'Produção', to(0, 7)],
  ['shop', 'Shell · This computer', null],
  ['', 'abc', []],
])('the words “%s” in “%s”', (query, text, lit) => {
  // Null means that a word is missing; a blank query matches with nothing lit.
  expect(wordMatch(query, text)?.positions ?? null).toEqual(lit);
});

test('initials begin words; letters that happen to be there do not', () => {
  // "shop" does match the last text, at 0, 1, 14 and 16, but its "o" and "p" lie inside
  // "computer".
  for (const [query, text, begins] of [
    ['cc', 'Claude Code', true],
    ['clco', 'Claude Code', true],
    ['shop', 'Shell · This computer', false],
  ] as const) {
    expect(beginsWords(text, fuzzyMatch(query, text)!)).toBe(begins);
  }
});
