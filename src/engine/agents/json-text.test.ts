/*
 * Checks that `saidLine` drops headings, fences and paired marks, yet leaves globs and lone
 * asterisks as written.
 */
import { expect, test } from 'vitest';
import { saidLine } from './json-text.ts';

test('what an agent said reads as a plain line', () => {
  const said = '## Pronto\n\n**Corrigi** `menu.ts`, e `**/*.css` e 2 ** 3 ficam.\n\n```sh\nnpm test\n```';
  expect(saidLine(said)).toBe('Pronto Corrigi menu.ts, e `**/*.css` e 2 ** 3 ficam. npm test');
});
