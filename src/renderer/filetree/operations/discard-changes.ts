import type { FileTreeCard } from '../card.ts';
import type { GitRunner } from '../git-runner.ts';
import { isFolder, type TreeItem } from '../tree-item.ts';
import { discarded } from './discarded.ts';
import { confirmDiscard } from './file-questions.ts';

export async function discardChanges(card: FileTreeCard, git: GitRunner, items: readonly TreeItem[]): Promise<void> {
  const { model, spec } = card;
  if (!model.git) return;
  const paths = items.flatMap((item) => {
    const path = model.repoPath(item.entry.path);
    return path === null ? [] : [{ path, isFolder: isFolder(item) }];
  });
  const found = discarded(model.git.status, paths);
  if (found.tracked.length + found.new.length === 0) return;
  if (await confirmDiscard(found.tracked, found.new, spec.target.kind === 'local')) {
    await git.run({ kind: 'discard', ...found });
  }
}
