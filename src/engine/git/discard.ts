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
import { parseStatus, STATUS } from './status.ts';

const SUBMODULE = '160000';

/** Answers a sentence for each file that stayed as it was. */
export async function discard(git: Git, disk: Disk, action: GitActionOf<'discard'>): Promise<Said[]> {
  const tracked = action.tracked.map(checkedPath);
  const added = action.new.map(checkedPath);
  const left: Said[] = [];
  if (added.length > 0) left.push(...(await remove(git, disk, added))); // they may stand where the others come back
  if (tracked.length > 0) left.push(...(await restore(git, tracked)));
  return left;
}

/** What the last commit holds of the paths, by path, with git's number for its kind. */
export async function committed(git: Git, paths: readonly string[]): Promise<Map<string, string>> {
  const wanted = new Set(paths);
  const found = new Map<string, string>();
  for (const record of zeroSeparated(await git.read(['ls-tree', '-r', '-z', '--full-tree', 'HEAD']))) {
    const path = record.slice(record.indexOf('\t') + 1);
    if (wanted.has(path)) found.set(path, record.slice(0, 6));
  }
  return found;
}

const foldersOf = (path: string): string[] =>
  path.split('/').flatMap((_, depth, parts) => (depth === 0 ? [] : parts.slice(0, depth).join('/')));

/**
 * What stands where a committed file was: files in a folder of its name, or a file in the place of its folder. git would
 * remove them for ever to bring the file back.
 */
async function standingAt(git: Git): Promise<(path: string) => string | undefined> {
  const { changes = {}, ignoredFiles = [], ignoredFolders = [] } = (await parseStatus(await git.read(STATUS))) ?? {};
  const changed = Object.keys(changes).filter((path) => changes[path] !== 'deleted');
  const present = new Set([...changed, ...ignoredFiles, ...ignoredFolders.map((folder) => `${folder}/`)]);
  const inside = new Map([...present].flatMap((path) => foldersOf(path).map((folder) => [folder, path])));
  return (path) => inside.get(path) ?? foldersOf(path).find((folder) => present.has(folder));
}

async function restore(git: Git, paths: readonly string[]): Promise<Said[]> {
  const [found, thereNow] = await Promise.all([committed(git, paths), standingAt(git)]);
  const reason = (path: string): Said | null => {
    if (!found.has(path)) return say('%@ ficou: não está no último commit.', path);
    if (found.get(path) === SUBMODULE) return say('%@ ficou: é um submódulo.', path);
    const other = thereNow(path);
    return other === undefined ? null : say('%@ ficou: %@ está no lugar.', path, other);
  };
  const reasons = paths.map(reason);
  const files = paths.filter((_, at) => reasons[at] === null);
  if (files.length > 0) await must(git, ['checkout', 'HEAD'], files);
  return reasons.filter((why) => why !== null);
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
