// The same questions as `machine-files.ts` has, answered without a shell: Windows has none that could run its scripts.
import { cp, mkdir, open, readdir, realpath, rename, stat, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { Machine } from '../terminals/machine.ts';
import { LONGEST_LINE, ScriptedFiles, type Cut, type FileFacts, type MachineFiles } from './machine-files.ts';

/**
 * Escapes what a regular expression would read specially and turns `*` into `.*`, so `*.jsonl`
 * becomes `^.*\.jsonl$`. The anchors make it match the whole name.
 */
const matching = (pattern: string): RegExp =>
  new RegExp(`^${pattern.replace(/[.+^${}()|[\]\\]/g, '\\$&').replaceAll('*', '.*')}$`);

export class LocalFiles implements MachineFiles {
  async realPath(folder: string): Promise<string | null> {
    // `~` counts alone or before a slash, so `~other` stays as it is. The home folder comes from a
    // function because a `$` in a plain replacement string could be read as a pattern.
    const path = folder.replace(/^~(?=$|[\\/])/, () => homedir());
    try {
      return (await stat(path)).isDirectory() ? await realpath(path) : null;
    } catch {
      return null;
    }
  }

  async find(folder: string, depth: number, name: string): Promise<FileFacts[]> {
    const wanted = matching(name);
    const paths: string[] = [];
    const look = async (inside: string, left: number): Promise<void> => {
      // A folder that cannot be read counts as empty, so the search goes on with its siblings.
      for (const entry of await readdir(inside, { withFileTypes: true }).catch(() => [])) {
        const path = `${inside}/${entry.name}`;
        // `left` counts levels as `-maxdepth` does: with a depth of 1, files directly in the
        // folder are found and no subfolder is entered.
        if (entry.isDirectory() && left > 1) await look(path, left - 1);
        else if (entry.isFile() && wanted.test(entry.name)) paths.push(path);
      }
    };
    await look(folder, depth);
    const found: FileFacts[] = [];
    for (const path of paths) {
      const facts = await stat(path).catch(() => null); // it may have gone since
      // Cut to whole seconds, as `stat` tells them in the script: 1234567 becomes 1234000.
      if (facts) found.push({ path, size: facts.size, changed: Math.floor(facts.mtimeMs / 1000) * 1000 });
    }
    return found.toSorted((one, other) => other.changed - one.changed);
  }

  async lines(paths: readonly string[], cut: Cut): Promise<Map<string, string[]>> {
    const found = new Map<string, string[]>();
    // One expression serves all lines despite its `g`: `search` ignores `lastIndex`, where `test`
    // would start from the last match and miss some.
    const wanted = new RegExp(cut.lines, 'g');
    for (const path of paths) {
      // Latin-1 makes one character of each byte, so `longest` counts bytes, as `cut` does under
      // `LC_ALL=C`. The chosen pieces are decoded as UTF-8 afterwards.
      const lines = (await edgeOf(path, cut)).toString('latin1').split('\n');
      const chosen = cut.match
        ? lines.flatMap((line) => line.match(wanted) ?? [])
        : lines.filter((line) => line.search(wanted) >= 0);
      const short = chosen.map((line) => line.slice(0, cut.longest ?? LONGEST_LINE));
      found.set(
        path,
        short.map((line) => Buffer.from(line, 'latin1').toString()),
      );
    }
    return found;
  }

  /**
   * Asks first whether the file is there, since `edgeOf` would answer a missing one with an empty
   * buffer instead of null.
   */
  async read(path: string, most = Infinity): Promise<string | null> {
    return (await isThere(path)) ? (await edgeOf(path, { from: 'start', bytes: most })).toString() : null;
  }

  async carry(path: string, account: string): Promise<boolean> {
    const folder = join(account, 'projects', basename(dirname(path)));
    const copy = (from: string): Promise<void> =>
      cp(from, join(folder, basename(from)), { recursive: true, preserveTimestamps: true });
    try {
      await copy(path);
      // What belongs to `x.jsonl` lies in a folder `x` next to it, which many conversations may
      // lack. If either copy fails, the answer is false.
      const beside = path.replace(/\.jsonl$/, '');
      if (await isThere(beside)) await copy(beside);
      return true;
    } catch {
      return false;
    }
  }

  async putBack(path: string, whole: Uint8Array): Promise<void> {
    if (await isThere(path)) return;
    await mkdir(dirname(path), { recursive: true });
    // Written under another name and then renamed, so a write that breaks off leaves nothing at
    // `path` that would pass for the whole conversation.
    await writeFile(`${path}.new`, whole, { mode: 0o600 });
    await rename(`${path}.new`, path);
  }

  async accounts(): Promise<string[]> {
    const inside = await readdir(homedir(), { withFileTypes: true });
    const named = inside.filter((entry) => entry.isDirectory() && /^\.(claude|codex)-/.test(entry.name));
    return named.map(({ name }) => `${homedir()}/${name}`);
  }

  async isLoggedIn(folder: string): Promise<boolean> {
    // An empty credentials file reads as an empty string and does not count as a login; then
    // `auth.json` decides.
    if (await this.read(join(folder, '.credentials.json'))) return true;
    return (await this.read(join(folder, 'auth.json')))?.includes('"refresh_token"') ?? false;
  }
}

const isThere = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

/** Nothing of a file that cannot be read. */
async function edgeOf(path: string, { from, bytes }: Pick<Cut, 'from' | 'bytes'>): Promise<Buffer> {
  const file = await open(path).catch(() => null);
  if (!file) return Buffer.alloc(0);
  try {
    const { size } = await file.stat();
    const length = Math.min(bytes, size);
    // From the end, 300 bytes of a file of 1000 begin at position 700, so the first line may be a
    // broken one.
    const { buffer, bytesRead } = await file.read(
      Buffer.alloc(length),
      0,
      length,
      from === 'start' ? 0 : size - length,
    );
    // The file may have shrunk since its size was asked; the unfilled rest of the buffer is left
    // out.
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}

/** Paths from the folder, nearest first, without what is hidden. */
export async function filesBelow(folder: string, most: number): Promise<string[]> {
  const found: string[] = [];
  const folders = [''];
  // The loop also reaches folders pushed while it runs, which gives the nearest first. The limit
  // is checked between folders, so the last one may exceed it until the final `slice`.
  for (const inside of folders) {
    if (found.length >= most) break;
    for (const entry of await readdir(join(folder, inside), { withFileTypes: true }).catch(() => [])) {
      if (entry.name.startsWith('.')) continue;
      if (entry.isDirectory()) folders.push(`${inside}${entry.name}/`);
      else if (entry.isFile()) found.push(inside + entry.name);
    }
  }
  return found.slice(0, most);
}

/** Makes an empty folder; answers as the script for other machines does. */
export async function madeHere(folder: string): Promise<string> {
  const there = await stat(folder).catch(() => null);
  if (there && !there.isDirectory()) return 'file';
  if (there && (await readdir(folder)).length > 0) return 'full';
  // Reached when nothing is there or the folder is empty; `recursive` accepts both and makes
  // missing parents too.
  await mkdir(folder, { recursive: true });
  return `made\n${await realpath(folder)}`;
}

export const machineFiles = (machine: Machine): MachineFiles =>
  machine.isWindows ? new LocalFiles() : new ScriptedFiles(machine);
