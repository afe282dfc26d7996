// Paths of items as texts, and where the items lie on the disk.

import type { FileRef } from '../../../shared/files.ts';
import { native } from '../../base/native.ts';
import type { FileTreeCard } from '../card.ts';
import { wholePaths } from '../refs.ts';

export async function copyPaths({ host, spec }: FileTreeCard, refs: readonly FileRef[]): Promise<void> {
  const paths = refs.map(({ path }) => path);
  native().writeClipboard((await wholePaths(host, spec.target, paths)).join('\n'));
}

/** From the repository's top on, or from the tree's folder. */
export function copyRelativePaths({ model }: FileTreeCard, refs: readonly FileRef[]): void {
  const paths = refs.map(({ path }) => model.repoPath(path) ?? model.relative(path) ?? path);
  native().writeClipboard(paths.join('\n'));
}

export async function reveal({ host, spec }: FileTreeCard, path: string): Promise<void> {
  const [whole = path] = await wholePaths(host, spec.target, [path]);
  host.showInFolder(whole);
}
