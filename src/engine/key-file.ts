import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';

const SIZE = 32;

/**
 * A secret of this program's own, which only the person's account can read: the same for as long as the file is there. It is
 * made whole or not at all; one that a full disk or a power failure has left empty has never been used.
 */
export function keyIn(file: string): Buffer {
  const kept = existsSync(file) ? readFileSync(file) : Buffer.alloc(0);
  if (kept.length === SIZE) return kept;
  if (kept.length > 0) throw new Error(`${file} is no key`);
  const key = randomBytes(SIZE);
  writeFileSync(`${file}.new`, key, { mode: 0o600, flush: true });
  renameSync(`${file}.new`, file);
  return key;
}
