// The items of this computer's folders. Trees ask for many of them every few seconds: callbacks cost the engine a third of
// what promises do.
import { lstat, stat } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { fromBytes, onDisk } from '../path-bytes.ts';
import type { FoundEntry, FoundFolder } from './disk.ts';
import { codeOf, localProblem } from './problems.ts';

/** null for an item that has just gone. */
function entry(raw: Buffer, folder: string): Promise<FoundEntry | null> {
  const name = fromBytes(raw);
  const path = onDisk(join(folder, name));
  return new Promise((resolve) => {
    lstat(path, (error, facts) => {
      if (error) return resolve(null);
      const { size, mtimeMs: modified } = facts;
      if (!facts.isSymbolicLink()) {
        return resolve({ name, kind: facts.isDirectory() ? 'folder' : 'file', size, modified });
      }
      stat(path, (_, goal?) => resolve({ name, kind: goal?.isDirectory() ? 'folderLink' : 'link', size, modified }));
    });
  });
}

export async function localFolder(folder: string): Promise<FoundFolder> {
  try {
    const items = await readdir(onDisk(folder), 'buffer');
    const entries = await Promise.all(items.map((item) => entry(item, folder)));
    return entries.filter((found) => found !== null);
  } catch (error) {
    return codeOf(error) === 'ENOENT' ? `A pasta ${folder} não existe mais.` : localProblem(error, folder).message;
  }
}
