import { expect, test } from 'vitest';
import { joined } from './text-changes.ts';

const joins: [what: string, before: string, mine: string, theirs: string, both: string][] = [
  ['changes of different lines', 'a\nb\nc', 'a1\nb\nc', 'a\nb\nc2\nd', 'a1\nb\nc2\nd'],
  ['lines that both add at the end', 'a', 'a\nm', 'a\nt', 'a\nm\nt'],
  ['a line put before the one that is written in', 'a\nb', 'a\nmb', 'a\nt\nb', 'a\nt\nmb'],
  ['lines that begin in the same line', '- ', '- m\n- n', '- t\n', '- m\n- n\nt\n'],
  ['what others add beside words that both change', 'a\nb', 'a\nmm', 'z\na\ntt', 'z\na\nmm'],
  [
    'the rest of a line in which both change words, and what follows it',
    '- [ ] comprar leite\n- ligar',
    '- [ ] comprar o leite\n- ligar',
    '- [x] comprar leite\n  - achei\n- ligar',
    '- [x] comprar o leite\n  - achei\n- ligar',
  ],
  ['words between words', 'a b\nc d e f', 'a b m\nc d e m f', 'a b\nc t d e\nt f', 'a b m\nc t d e m\nt f'],
  ['a word of theirs deleted in the line of mine', 'um dois três', 'um dois três quatro', 'um três', 'um três quatro'],
];

test.each(joins)('%s', (_, before, mine, theirs, both) => {
  expect(joined(before, mine, theirs)).toBe(both);
});

test('a change at both ends of a long text does not take the middle', () => {
  const lines = Array.from({ length: 3000 }, (_, index) => `linha ${index}`);
  const text = lines.join('\n');
  expect(joined(text, `m${text}`, `${text}t`)).toBe(`m${text}t`);
});
