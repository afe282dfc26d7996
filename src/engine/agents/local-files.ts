// The same questions as `machine-files.ts` has, answered without a shell: Windows has none that could run its scripts.
import { mkdir, open, readdir, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import type { Machine } from '../terminals/machine.ts';
import { LONGEST_LINE, ScriptedFiles, type Cut, type FileFacts, type MachineFiles } from './machine-files.ts';

const matching = (pattern: string): RegExp =>
  new RegExp(`^${pattern.replace(/[.+^${}()|[\]\\]/g, '\\$&').replaceAll('*', '.*')}$`);

export class LocalFiles implements MachineFiles {
  async realPath(folder: string): Promise<string | null> {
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
      for (const entry of await readdir(inside, { withFileTypes: true }).catch(() => [])) {
        const path = `${inside}/${entry.name}`;
        if (entry.isDirectory() && left > 1) await look(path, left - 1);
        else if (entry.isFile() && wanted.test(entry.name)) paths.push(path);
      }
    };
    await look(folder, depth);
    const found: FileFacts[] = [];
    for (const path of paths) {
      const facts = await stat(path).catch(() => null); // it may have gone since
      if (facts) found.push({ path, size: facts.size, changed: Math.floor(facts.mtimeMs / 1000) * 1000 });
    }
    return found.toSorted((one, other) => other.changed - one.changed);
  }

  async lines(paths: readonly string[], cut: Cut): Promise<Map<string, string[]>> {
    const found = new Map<string, string[]>();
    const wanted = new RegExp(cut.lines, 'g');
    for (const path of paths) {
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
}

/** Nothing of a file that cannot be read. */
async function edgeOf(path: string, { from, bytes }: Cut): Promise<Buffer> {
  const file = await open(path).catch(() => null);
  if (!file) return Buffer.alloc(0);
  try {
    const { size } = await file.stat();
    const length = Math.min(bytes, size);
    const { buffer, bytesRead } = await file.read(
      Buffer.alloc(length),
      0,
      length,
      from === 'start' ? 0 : size - length,
    );
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}

/** Makes an empty folder; answers as the script for other machines does. */
export async function madeHere(folder: string): Promise<string> {
  const there = await stat(folder).catch(() => null);
  if (there && !there.isDirectory()) return 'file';
  if (there && (await readdir(folder)).length > 0) return 'full';
  await mkdir(folder, { recursive: true });
  return `made\n${await realpath(folder)}`;
}

export const machineFiles = (machine: Machine): MachineFiles =>
  machine.isWindows ? new LocalFiles() : new ScriptedFiles(machine);
