// What the git sheets list of a repository.
import type { CommitRows, GitBranch, GitStash } from '../../shared/git.ts';
import type { Disk } from '../files/disk.ts';
import { fromBytes, zeroSeparated } from '../path-bytes.ts';
import { nothing, OWN_DIFF } from './diff.ts';
import { checkedPath, type Git } from './git.ts';
import { withOwnIndex } from './own-index.ts';

const BRANCH = ['%(refname)', '%(HEAD)', '%(upstream:short)', '%(committerdate:unix)', '%(symref)'].join('%00');

/** A command line has a limit. */
const AT_ONCE = 3000;

/** Newest first, without the names that only stand for another branch. */
export async function branches(git: Git): Promise<GitBranch[]> {
  const refs = ['for-each-ref', '--sort=-committerdate', `--format=${BRANCH}`, 'refs/heads', 'refs/remotes'];
  const lines = fromBytes(await git.read(refs)).split('\n');
  return lines.filter(Boolean).flatMap((line): GitBranch[] => {
    const [ref = '', head, upstream, date, leadsTo] = line.split('\0');
    const [, place, name] = /^refs\/(heads|remotes)\/(.+)$/.exec(ref) ?? [];
    if (!name || leadsTo) return [];
    return [
      { name, isRemote: place === 'remotes', isCurrent: head === '*', upstream: upstream || null, date: Number(date) },
    ];
  });
}

export interface FoundStash extends GitStash {
  readonly commit: string;
}

export async function stashes(git: Git): Promise<FoundStash[]> {
  const lines = fromBytes(await git.read(['stash', 'list', '--format=%gd%x00%H%x00%ct%x00%gs'])).split('\n');
  return lines.filter(Boolean).map((line) => {
    const [ref = '', commit = '', date, message = ''] = line.split('\0');
    return { ref, commit, date: Number(date), message: message.replace(/^On [^:]+: /, '') };
  });
}

export async function mergeCount(git: Git, from: string, into: string): Promise<number> {
  const range = `${await git.branch(into)}..${await git.branch(from)}`;
  return Number(await git.read(['rev-list', '--count', range, '--']));
}

/** New files count too: an index of its own takes them as announced. */
export async function commitRows(git: Git, disk: Disk, paths: readonly string[]): Promise<CommitRows> {
  const wanted = paths.map(checkedPath).filter((path) => !path.endsWith('/'));
  const [counts, sizes, remotes] = await Promise.all([
    wanted.length > 0 ? lineCounts(git, disk, wanted) : {},
    disk.sizes(wanted.map((path) => disk.paths.join(git.top, path))),
    git.ask('remote'),
  ]);
  const known = wanted.flatMap((path, at): [string, number][] => (sizes[at] == null ? [] : [[path, sizes[at]]]));
  return { counts, sizes: Object.fromEntries(known), remote: Boolean(remotes) };
}

function lineCounts(git: Git, disk: Disk, paths: readonly string[]): Promise<CommitRows['counts']> {
  return withOwnIndex(git, disk, async (index) => {
    const env = { GIT_INDEX_FILE: index };
    const hasCommits = (await git.ask('rev-parse', '--verify', '--quiet', 'HEAD')) !== null;
    const old = hasCommits ? 'HEAD' : await nothing(git);
    const counting = ['-c', 'diff.autoRefreshIndex=false', 'diff', '--numstat', '-z', '--no-renames'];
    const rows: [string, readonly [number, number]][] = [];
    await git.look(['read-tree', old], { env });
    for (let at = 0; at < paths.length; at += AT_ONCE) {
      const some = paths.slice(at, at + AT_ONCE);
      await git.look(['add', '--intent-to-add', '--ignore-errors'], { paths: some, env });
      const counted = await git.look([...counting, ...OWN_DIFF, old], { paths: some, env });
      for (const row of zeroSeparated(counted.stdout)) {
        const [, added, removed, path] = /^(\d+)\t(\d+)\t(.+)$/s.exec(row) ?? []; // binary files have dashes
        if (path) rows.push([path, [Number(added), Number(removed)]]);
      }
    }
    return Object.fromEntries(rows);
  });
}
