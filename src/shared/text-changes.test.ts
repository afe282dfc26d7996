import { expect, test } from 'vitest';
import { joined, originOf } from './text-changes.ts';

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

test('a long note that an agent writes anew while the person types in it has the words of both at once', () => {
  const lines = Array.from({ length: 900 }, (_, index) => `linha ${index} da nota, com mais palavras`);
  const noteWith = (words: string): string => lines.with(450, `linha 450${words}`).join('\n');
  const rewritten = (text: string): string => text.replace(/^/gm, '- [ ] ').replaceAll('palavras', 'letras');
  const typed = ' e o que a pessoa escreve enquanto o agente trabalha, letra por letra'.repeat(2);
  const texts = Array.from(typed, (_, index) => noteWith(typed.slice(0, index + 1)));
  const theirs = rewritten(texts[20]!);
  const began = performance.now();
  const both = joined(originOf(theirs, texts), texts.at(-1)!, theirs);
  expect(performance.now() - began).toBeLessThan(1000);
  expect(both).toBe(rewritten(noteWith(typed)));
});
