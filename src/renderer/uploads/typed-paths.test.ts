/*
 * Checks how paths become text at a prompt, how refused ones are told, and how uploads are
 * measured and split into calls. Each row of `typed` becomes a test of its own.
 */
import { expect, test } from 'vitest';
import { refusedPathsWarning, typedPaths, type QuoteStyle } from './typed-paths.ts';
import { base64Bytes, megabytes, uploadBatches } from './upload-files.ts';

/**
 * Refused paths drop out and the rest stay. A single quote closes the posix quotes, stands escaped
 * and opens them again, so a'b becomes 'a'\''b'.
 */
const typed: [paths: string[], style: QuoteStyle, text: string][] = [
  [["a'b", '/tmp/x y'], 'posix', `'a'\\''b' '/tmp/x y' `],
  [['/tmp/$HOME `id`', '/tmp/a\nrm', '/tmp/\u009b31m'], 'posix', "'/tmp/$HOME `id`' "],
  [['C:\\a b', 'C:\\$x', 'C:\\`x', 'C:\\\u201dx'], 'windows', '"C:\\a b" '],
  [['/tmp/\x1b'], 'posix', ''],
  [["a\\'; id #"], 'posix', `'a'\\\\''\\''; id #' `],
];

for (const [paths, style, text] of typed) {
  test(`${JSON.stringify(paths)} at a ${style} prompt`, () => expect(typedPaths(paths, style)).toBe(text));
}

test('refused names are told in one notice, control characters first', () => {
  expect(refusedPathsWarning(['C:\\$a', '/x/b\nc', '/x/d\te'])).toBe(
    'Não colei o caminho de “b\ufffdc”, “d\ufffde”: o nome tem caracteres de controle. ' +
      'Não colei o caminho de “$a”: o shell do Windows leria parte do nome como comando.',
  );
});

test('the size of base64 is told without decoding it', () => {
  // Lengths 0 to 4 meet every amount of padding: none, one sign and two.
  for (const text of ['', 'a', 'ab', 'abc', 'abcd']) expect(base64Bytes(btoa(text))).toBe(text.length);
  expect(megabytes(20 * 1024 * 1024)).toBe('20,0 MB');
});

test('files travel in calls of limited size, in their order', () => {
  const file = (name: string, bytes: number) => ({ name, data: btoa('x'.repeat(bytes)) });
  // With a limit of 11, a and b would make 12, so b opens a new call; 6 + 4 + 1 = 11 just fits.
  // One file of 12 alone makes the whole answer null.
  const files = [file('a', 6), file('b', 6), file('c', 4), file('d', 1)];
  const names = uploadBatches(files, 11)!.map((batch) => batch.map(({ name }) => name).join(''));
  expect(names).toEqual(['a', 'bcd']);
  expect(uploadBatches([file('a', 1), file('b', 12)], 11)).toBeNull();
});
