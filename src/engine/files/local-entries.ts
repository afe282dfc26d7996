// The items of this computer's folders. Trees ask for many of them every few seconds: callbacks cost the engine a third of
// what promises do.
import { lstat, stat } from 'node:fs';
import { opendir } from 'node:fs/promises';
import { join } from 'node:path';
import { reasonOf } from '../../shared/protocol.ts';
import { say } from '../../shared/said.ts';
import { fromBytes, onDisk } from '../path-bytes.ts';
import type { FoundEntry, FoundFolder } from './disk.ts';
import { codeOf, FOLDER_GONE, localProblem } from './problems.ts';
import { Room, tooMany } from './room.ts';

/** null for an item that has just gone. */
function entry(name: string, folder: string): Promise<FoundEntry | null> {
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

/** So many names come at once, and so many of their files are asked about: the engine has terminals to serve between them. */
const AT_ONCE = 256;
const NAMES = { encoding: 'buffer' as BufferEncoding, bufferSize: AT_ONCE };

/** The names come first: a folder with too many is given up before any of its files is asked about. */
export async function localFolder(folder: string): Promise<FoundFolder> {
  try {
    const names: string[] = [];
    const room = new Room();
    for await (const item of await opendir(onDisk(folder), NAMES)) {
      const name = fromBytes(item.name as unknown as Buffer); // as the encoding asks
      if (!room.take(folder, name)) return tooMany(folder);
      names.push(name);
    }
    const entries: FoundEntry[] = [];
    for (let at = 0; at < names.length; at += AT_ONCE) {
      const some = await Promise.all(names.slice(at, at + AT_ONCE).map((name) => entry(name, folder)));
      entries.push(...some.filter((found) => found !== null));
    }
    return entries;
  } catch (error) {
    return codeOf(error) === 'ENOENT' ? say(FOLDER_GONE, folder) : reasonOf(localProblem(error, folder));
  }
}
