import type { GitChange, GitStatus } from '../../../shared/git.ts';

export interface Discarded {
  /** They go back to the last commit. */
  readonly tracked: string[];
  /** The last commit does not have them. */
  readonly new: string[];
}

/** `items`: paths in the repository, and whether each is a folder. */
export function discarded(status: GitStatus, items: readonly { path: string; isFolder: boolean }[]): Discarded {
  const tracked = new Set<string>();
  const added = new Set<string>();
  const take = (path: string, change: GitChange) => {
    if (change === 'ignored') return;
    const isNew = change === 'untracked' || change === 'added' || change === 'renamed';
    (isNew ? added : tracked).add(path);
    const old = Object.hasOwn(status.renamedFrom, path) ? status.renamedFrom[path] : undefined;
    if (old !== undefined) tracked.add(old);
  };
  for (const { path, isFolder: folder } of items) {
    const inside = (changed: string) => (folder ? path === '' || changed.startsWith(`${path}/`) : changed === path);
    for (const [changed, change] of Object.entries(status.changes)) if (inside(changed)) take(changed, change);
  }
  return { tracked: [...tracked], new: [...added] };
}
