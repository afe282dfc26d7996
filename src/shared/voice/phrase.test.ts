import { expect, test } from 'vitest';
import { goingOn, oneLine, plainText, prepareInsert } from './phrase.ts';

test.each([
  ['', 'Olá', 'Olá'],
  ['ls', 'abc', ' abc'],
  ['Bom dia', ', pessoal', ', pessoal'],
  ['a fazer: ', ' pão ', 'pão'],
  ['um\n', 'dois', 'dois'],
  ['x =', 'dois', ' dois'],
  ['fim', ' \u0085', ''],
])('behind %j the phrase %j is %j', (before, phrase, text) => {
  expect(goingOn(before, phrase)).toBe(text);
});

test.each<[what: string, text: string, plain: string, line: string]>([
  ['a key that runs the line', 'echo a\x0f', 'echo a ', 'echo a'],
  ['line breaks of every kind', 'a\r\nb\rc\u2028d\u0085\n e', 'a\nb\nc\nd\n\n e', 'a b c d e'],
  ['a sequence of the terminal', 'a\x1b[201~\rls', 'a [201~\nls', 'a [201~ ls'],
  ['keys that delete', 'a\x7f\x08\x15b', 'a   b', 'a   b'],
  ['a tab', 'a\tb', 'a\tb', 'a b'],
  ['loose accents', 'cafe\u0301', 'café', 'café'],
  ['letters without a place', 'a\u200b\u202eb', 'a\u200b\u202eb', 'ab'],
])('%s', (_what, text, plain, line) => {
  expect([plainText(text), oneLine(text)]).toEqual([plain, line]);
});

test.each<[text: string, terminal: boolean, inserted: string]>([
  ['git status\r\n\n', true, 'git status'],
  [' ls\n  -la ', true, ' ls -la'],
  [' \n\r ', true, ''],
  ['um \r\ndois \n', false, 'um \ndois'],
  [' um\x1b[D', false, ' um [D'],
  ['😀'.repeat(20_001), false, '😀'.repeat(20_000)],
])('%j goes into another program (terminal: %s)', (text, terminal, inserted) => {
  expect(prepareInsert(text, terminal)).toBe(inserted);
});
