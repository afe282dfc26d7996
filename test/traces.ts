// Where something secret could be left behind.
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

export const commandLines = (): string => execFileSync('ps', ['-eww', '-o', 'args='], { encoding: 'utf8' });

/** The variables of everything that runs, but for this process. */
export function environments(): string {
  const ids = readdirSync('/proc').filter((name) => /^\d+$/.test(name) && Number(name) !== process.pid);
  return ids.map((id) => readText(`/proc/${id}/environ`)).join('\n');
}

export function everyFile(folder: string): string {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
  return entries.flatMap((entry) => (entry.isFile() ? readText(join(entry.parentPath, entry.name)) : [])).join('\n');
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'latin1');
  } catch {
    return ''; // it has just gone
  }
}
