/*
 * Works out which changes under the chosen items can be discarded, and hands them to git once the
 * person has confirmed.
 */
import type { FileTreeCard } from '../card.ts';
import type { GitRunner } from '../git-runner.ts';
import { isFolder, type TreeItem } from '../tree-item.ts';
import { discarded, type Discarded } from './discarded.ts';
import { confirmDiscard } from './file-questions.ts';

/** null: there is nothing, as in a submodule, whose changes are its own repository's. */
export function discardable({ model }: FileTreeCard, items: readonly TreeItem[]): Discarded | null {
  if (!model.git) return null;
  // Items without a path in the repository drop out here; the root gives an empty path, which
  // stands for everything.
  const paths = items.flatMap((item) => {
    const path = model.repoPath(item.entry.path);
    return path === null ? [] : [{ path, isFolder: isFolder(item) }];
  });
  const found = discarded(model.git.status, paths);
  return found.tracked.length + found.new.length === 0 ? null : found;
}

export async function discardChanges({ spec }: FileTreeCard, git: GitRunner, found: Discarded): Promise<void> {
  if (await confirmDiscard(found.tracked, found.new, spec.target.kind === 'local')) {
    // Git gets the very lists that the person was shown.
    await git.run({ kind: 'discard', ...found });
  }
}
