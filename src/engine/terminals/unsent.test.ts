import { expect, test } from 'vitest';
import { Unsent } from './unsent.ts';

const typed: [what: string, keys: string[], text: string][] = [
  ['what follows the last Enter', ['sent', '\r', 'ol', 'á'], 'olá'],
  ['letters taken back', ['olá🙂', '\x7f', '\x7f'], 'ol'],
  [
    'several lines and a paste',
    ['one\\', '\r', 'two', '\x1b\r', '\x1b[200~three\rfour\x1b[201~'],
    'one\ntwo\nthree\nfour',
  ],
  [
    'what the terminal itself tells',
    ['a', '\x1b[I', '\x1b[?1;2c', '\x1b]11;rgb:00/00/00\x07', '\x1b[<0;1;2M', 'b'],
    'ab',
  ],
  ['nothing, once an arrow was pressed', ['abc', '\x1b[D', 'x'], ''],
  ['the next line after that', ['abc', '\x1b[D', '\r', 'x'], 'x'],
];

test.each(typed)('unsent is %s', (_, keys, text) => {
  const unsent = new Unsent();
  for (const key of keys) unsent.take(Buffer.from(key));
  expect(unsent.text).toBe(text);
});
