/*
 * Checks the pure text helpers of the pane: finding conflict markers, showing a new file as all
 * added, and wording what agents are asked.
 */
import { expect, test } from 'vitest';
import { allAdded } from './all-added.ts';
import { questionText, resolveText } from './ask-agents.ts';
import { findConflicts } from './conflicts.ts';

test('conflict markers count only in their order', () => {
  const text = [
    ...[
      '>>>>>>> solto',
      '<<<<<<< esquecido',
      '<<<<<<< HEAD',
      'a',
      '||||||| base',
      'b',
      '=======',
      'c',
      '>>>>>>> preco',
    ],
    ...['<<<<<<< HEAD', '>>>>>>> sem meio', '======='],
  ].join('\n');
  const [only, ...more] = findConflicts(text);
  expect(only).toEqual({ start: 3, base: 5, separator: 7, end: 9, ours: 'HEAD', theirs: 'preco' });
  expect(more).toEqual([]);
});

test('a file that git does not know is all new', () => {
  expect(allAdded('a\nb\nc\n')).toMatchObject({ added: 3, hunks: [{ header: '@@ -0,0 +1,3 @@ arquivo novo' }] });
  expect(allAdded('')).toBe(null);
});

test('an agent reads where the lines stand, and they cannot end their own quotation', () => {
  const question = { from: 12, to: 12, excerpt: 'x', comment: 'por quê?', language: 'Rust' };
  expect(questionText('/p/a.rs', question)).toBe('[Kestrun] Sobre /p/a.rs:12: por quê?\n\n```Rust\nx\n```');
  // The excerpt holds a backtick fence itself, so the quotation must close with tildes.
  const quoted = questionText('/p/a.md', { ...question, to: 18, excerpt: '```\nx\n```' });
  expect(quoted).toContain('/p/a.md:12-18: ');
  expect(quoted.endsWith('\n~~~~')).toBe(true);
  const marks = findConflicts('<<<<<<<\n=======\n>>>>>>>\n\n<<<<<<<\n=======\n>>>>>>>');
  expect(resolveText('/p/a', null, marks)).toContain(
    'O merge de outra branch deixou 2 conflitos em /p/a (linhas 1-3, linhas 5-7). Resolva: ',
  );
});
