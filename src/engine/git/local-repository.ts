// The repository that holds a folder of this computer. Most of it stands in git's own files, so that a listing asks
// git only for the rest.
import { readFile, realpath, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { fromBytes, onDisk } from '../path-bytes.ts';
import type { Programs } from '../programs.ts';
import { GIT_ENVIRONMENT } from './git.ts';
import { readGit } from './reading.ts';
import { placeOf, type RepositoryFacts } from './report.ts';
import { STATUS } from './status.ts';

export interface GitFolders {
  /** What belongs to this working folder: HEAD, the index, a merge that is under way. */
  readonly own: string;
  /** What it shares with other working folders of the repository. */
  readonly common: string;
  /** The way to the repository's top, as "../../". */
  readonly up: string;
}

const textOf = (path: string): Promise<string> =>
  readFile(onDisk(path)).then(
    (bytes) => fromBytes(bytes),
    () => '',
  );

/** What is no file may never end. */
const isFile = (path: string): Promise<boolean> =>
  stat(onDisk(path)).then(
    (found) => found.isFile(),
    () => false,
  );

export async function gitFolders(programs: Programs, folder: string): Promise<GitFolders | null> {
  const asked = ['rev-parse', '--absolute-git-dir', '--show-cdup'];
  const { code, stdout } = await readGit(programs, folder, asked, { env: GIT_ENVIRONMENT });
  const [, own, up] = /^(.+)\n(.*)\n$/s.exec(fromBytes(stdout)) ?? [];
  if (code !== 0 || !own) return null;
  const common = (await textOf(join(own, 'commondir'))).trim();
  return { own, common: common ? resolve(own, common) : own, up: up! };
}

/** null: there is none, or no git. */
export async function localRepository(programs: Programs, folder: string): Promise<RepositoryFacts | null> {
  try {
    const [folders, { code, stdout }, remotes, place] = await Promise.all([
      gitFolders(programs, folder),
      readGit(programs, folder, STATUS, { env: GIT_ENVIRONMENT }),
      readGit(programs, folder, ['remote'], { env: GIT_ENVIRONMENT }),
      realpath(onDisk(folder), 'buffer'),
    ]);
    if (!folders || code !== 0) return null;
    const mergeHead = (await textOf(join(folders.own, 'MERGE_HEAD'))).split('\n')[0]!;
    const stashes = (await textOf(join(folders.common, 'logs/refs/stash'))).split('\n').length - 1;
    const found = placeOf(fromBytes(place), folders.up);
    return {
      ...found,
      mergeHead,
      mergeMessage: mergeHead && (await textOf(join(folders.own, 'MERGE_MSG'))).split('\n')[0]!,
      mergeBranches: mergeHead ? await branchesAt(programs, folder, mergeHead) : [],
      hasRemote: remotes.stdout.length > 0,
      hasModules: await isFile(join(found.top, '.gitmodules')),
      ...{ stashes, status: stdout },
    };
  } catch {
    return null;
  }
}

async function branchesAt(programs: Programs, folder: string, commit: string): Promise<string[]> {
  const which = [`--points-at=${commit}`, '--format=%(refname:short)', 'refs/heads', 'refs/remotes'];
  const { stdout } = await readGit(programs, folder, ['for-each-ref', ...which], { env: GIT_ENVIRONMENT });
  return stdout.toString().split('\n').filter(Boolean);
}
