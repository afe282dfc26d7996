/*
 * Runs the notice about copied file cards through a table of present and missing paths, one test
 * per row.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { copiedFilesNotice } from './reveal.ts';

const notices: [paths: string[], missing: string[], notice: string | undefined][] = [
  [[], [], undefined],
  [['C:\\notas\\a.md'], [], '“a.md” copiado · Ctrl+V cola numa pasta, num chat ou num e-mail'],
  [['/a', '/b'], [], '2 arquivos copiados · Ctrl+V cola numa pasta, num chat ou num e-mail'],
  [['/a'], ['b.md'], '“b.md” não está mais neste computador; os outros foram copiados'],
  [[], ['a', 'b'], '2 arquivos não estão mais neste computador: só o cartão foi copiado'],
];

for (const [paths, missing, text] of notices) {
  test(`${paths.length} files copied, ${missing.length} missing`, () => {
    const notice = copiedFilesNotice(paths, missing);
    // Without missing files, `false || undefined` gives undefined, matching a notice that leaves
    // `error` out; a missing notice also reads as two undefined values.
    assert.deepEqual([notice?.text, notice?.error], [text, missing.length > 0 || undefined]);
  });
}
