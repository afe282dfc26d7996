// Takes back changes that were not committed. New files go to the trash where there is one.
import { lstat } from 'node:fs/promises';
import type { GitActionOf } from '../../shared/git-actions.ts';
import { reasonOf } from '../../shared/protocol.ts';
import { say, type Said } from '../../shared/said.ts';
import type { Disk } from '../files/disk.ts';
import { trashItems } from '../files/trash-items.ts';
import { EngineError } from '../method.ts';
import { onDisk, zeroSeparated } from '../path-bytes.ts';
import { checkedPath, gitRefusal, type Git } from './git.ts';

const SUBMODULE = '160000';

/** Answers a sentence for each file that stayed as it was. */
export async function discard(git: Git, disk: Disk, action: GitActionOf<'discard'>): Promise<Said[]> {
  const tracked = action.tracked.map(checkedPath);
  const added = action.new.map(checkedPath);
  const left: Said[] = [];
  if (tracked.length > 0) left.push(...(await restore(git, tracked)));
  if (added.length > 0) left.push(...(await remove(git, disk, added)));
  return left;
}

/** What the last commit holds of the paths, by path, with git's number for its kind. */
async function committed(git: Git, paths: readonly string[]): Promise<Map<string, string>> {
  const wanted = new Set(paths);
  const found = new Map<string, string>();
  for (const record of zeroSeparated(await git.read(['ls-tree', '-r', '-z', '--full-tree', 'HEAD']))) {
    const path = record.slice(record.indexOf('\t') + 1);
    if (wanted.has(path)) found.set(path, record.slice(0, 6));
  }
  return found;
}

async function restore(git: Git, paths: readonly string[]): Promise<Said[]> {
  const found = await committed(git, paths);
  const files = paths.filter((path) => found.has(path) && found.get(path) !== SUBMODULE);
  if (files.length > 0) await must(git, ['checkout', 'HEAD'], files);
  return paths.flatMap((path) => {
    if (!found.has(path)) return [say('%@ ficou: não está no último commit.', path)];
    return found.get(path) === SUBMODULE ? [say('%@ ficou: é um submódulo.', path)] : [];
  });
}

async function remove(git: Git, disk: Disk, paths: readonly string[]): Promise<Said[]> {
  const repositories = await otherRepositories(git, paths);
  const files = paths.filter((path) => !repositories.has(path));
  const left = [...repositories].map((path) => say('%@ ficou: é outro repositório.', path));
  if (files.length === 0) return left;
  await must(git, ['rm', '--cached', '--quiet', '--force', '--ignore-unmatch'], files);
  if (!disk.hasTrash) await disk.deleteFiles(files.map((path) => disk.paths.join(git.top, path)));
  else for (const path of files) left.push(...(await trashed(disk, git.top, path)));
  return left;
}

/** They hold a history of their own, which nobody has asked to throw away. */
async function otherRepositories(git: Git, paths: readonly string[]): Promise<Set<string>> {
  const wanted = new Set(paths);
  const staged = zeroSeparated(await git.read(['ls-files', '--stage', '-z']));
  const known = staged
    .filter((record) => record.startsWith(SUBMODULE))
    .map((record) => record.slice(record.indexOf('\t') + 1));
  return new Set([...known.filter((path) => wanted.has(path)), ...paths.filter((path) => path.endsWith('/'))]);
}

async function trashed(disk: Disk, top: string, path: string): Promise<Said[]> {
  const place = disk.paths.join(top, path);
  const item = await lstat(onDisk(place)).catch(() => null);
  if (item?.isDirectory()) return [say('%@ ficou: agora é uma pasta.', path)];
  try {
    await trashItems(disk, [place]);
    return [];
  } catch (error) {
    if (!(error instanceof EngineError)) throw error;
    const tooLarge = error.code === 'notrash';
    return [tooLarge ? say('%@ ficou: não cabe na lixeira.', path) : say('%@ ficou: %@', path, reasonOf(error))];
  }
}

async function must(git: Git, args: readonly string[], paths: readonly string[]): Promise<void> {
  const { code, stderr } = await git.runOn(args, paths, { timeout: 2 * 60_000 });
  if (code !== 0) throw gitRefusal(stderr);
}
