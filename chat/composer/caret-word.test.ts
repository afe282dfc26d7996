/*
 * Pins down which text before the caret opens a menu, and in what order commands fit a query, by
 * calling both functions on plain values without a page.
 */
import { expect, test } from 'vitest';
import { rankCommands, tokenIn } from './caret-word.ts';

test.each([
  ['/', { kind: '/', query: '', start: 0 }],
  ['/comp', { kind: '/', query: 'comp', start: 0 }],
  ['/compact ', null],
  [' /comp', null],
  ['veja @src/ma', { kind: '@', query: 'src/ma', start: 5 }],
  ['veja\n@', { kind: '@', query: '', start: 5 }],
  ['ana@loja', null],
  ['@a@b', null],
])('the word at the end of %j', (before, token) => expect(tokenIn(before)).toEqual(token));

test('commands: names first, then aliases, those that begin with the query before those that contain it', () => {
  const commands = [
    { name: 'include' },
    { name: 'reset', aliases: ['new', 'CLean'] },
    { name: 'x', aliases: ['recl'] },
    { name: 'other' },
    { name: 'clear' },
  ];
  // The query's case is ignored: the four matches rank 0, 1, 2 and 3, and "other" drops out.
  const found = rankCommands(commands, 'Cl').map(({ command, alias }) => [command.name, alias]);
  expect(found).toEqual([
    ['clear', undefined],
    ['reset', 'CLean'],
    ['include', undefined],
    ['x', 'recl'],
  ]);
});
