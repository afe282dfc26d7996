// The main log: one line for each entry, to standard output and to `main.log`.
import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Log } from './desktop.ts';

const part = (value: unknown): string => (value instanceof Error ? (value.stack ?? value.message) : String(value));

export function openLog(folder: string): Log {
  mkdirSync(folder, { recursive: true, mode: 0o700 }); // with the folder around it, where pasted pictures go too
  const file = join(folder, 'main.log');
  process.stdout.on('error', () => {}); // its reader has gone: each report of that would be the next line
  return (...parts) => {
    const line = `${new Date().toISOString()} ${parts.map(part).join(' ')}\n`;
    process.stdout.write(line);
    try {
      appendFileSync(file, line); // at once: the line before a crash is the one that is needed
    } catch {
      // a full disk must not stop the work
    }
  };
}
