import { expect, test } from 'vitest';
import { wordDiff } from './word-diff.ts';

const MARKS = { kept: '', removed: '-', added: '+' } as const;

test.each([
  ['eu acho que o deploy quebrou', 'Acho que o deploy quebrou.', '-eu Acho que o deploy quebrou.'],
  ['abrir o arquivo', 'fechar o arquivo', '-abrir +fechar o arquivo'],
  ['a b', 'b a', '-a b +a'],
  ['olá — mundo', 'Olá, mundo!', 'Olá, -— mundo!'],
  ['um — dois', 'um — dois', 'um -— +— dois'],
  ['', 'x y', '+x +y'],
  ['x\u0085y', ' ', '-x -y'],
  ['', '', ''],
])('from "%s" to "%s"', (first, revised, expected) => {
  const shown = wordDiff(first, revised).map(({ text, kind }) => MARKS[kind] + text);
  expect(shown.join(' ')).toBe(expected);
});

test('two very long texts are not compared, and none of their words counts as new', () => {
  const words = wordDiff('a '.repeat(30_000), 'b '.repeat(30_000));
  expect(words).toHaveLength(30_000);
  expect(words.every(({ kind }) => kind === 'kept')).toBe(true);
});
