// What a window still opens of this copy while an installer puts another version in its place, or takes it away: pages of two
// versions do not understand each other. A file that is open stays as it was.
import { openSync, readdirSync } from 'node:fs';
import { join } from 'node:path';

const held = new Map<string, string>();

/** Keeps all that a folder holds for as long as this process runs. */
export function holdFiles(folder: string): void {
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    const file = join(folder, name);
    held.set(file, `/proc/self/fd/${openSync(file, 'r')}`);
  }
}

/** Where to read what the file held at first. */
export const ownFile = (file: string): string => held.get(file) ?? file;
