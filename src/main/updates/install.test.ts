import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'vitest';
import { dropOldVersions } from './install.ts';

let root: string;
beforeEach(() => void (root = mkdtempSync('/tmp/kest-install-')));
afterEach(() => rmSync(root, { recursive: true }));

test('of a folder with unpacked versions only those go from which nothing runs', () => {
  const [current, old, left] = ['00112233aabbccdd', 'ffeeddccbbaa9988', '0123456789abcdef.99999999'];
  const stillUnpacks = `0123456789abcdef.${process.pid}`;
  for (const name of [current, old, left, stillUnpacks, 'thesis']) {
    mkdirSync(join(root, name));
    writeFileSync(join(root, name, 'file'), '');
  }
  dropOldVersions(join(root, current));
  assert.deepEqual(readdirSync(root).toSorted(), [current, stillUnpacks, 'thesis']);
});
