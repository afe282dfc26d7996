// The main log: one line for each entry, to standard output and to `main.log`.
import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Log } from './desktop.ts';

const part = (value: unknown): string => (value instanceof Error ? (value.stack ?? value.message) : String(value));

const LONG = 5_000_000;

/** A log that has grown long becomes the old one. Who still writes to it goes on there. */
function startAnew(file: string): void {
  if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > LONG) renameSync(file, `${file}.old`);
}

export function openLog(folder: string): Log {
  const file = join(folder, 'main.log');
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 }); // with the folder around it, where pasted pictures go too
    for (const name of ['main.log', 'engine.log']) startAnew(join(folder, name));
  } catch {
    // whoever needs the folder more says what is wrong with it
  }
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
