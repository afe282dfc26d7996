// What happens to the file beside a tree when items of the tree get another name or place, or go.

import type { FileRef } from '../../../shared/files.ts';
import { sameTarget } from '../../../shared/target.ts';
import type { FileTreeCard } from '../card.ts';
import { within } from '../tree-paths.ts';
import type { OpenFile } from './open-file.ts';

/** The open file, when it is one of these items or lies in one. */
export function openAmong(card: FileTreeCard, items: readonly Pick<FileRef, 'target' | 'path'>[]): OpenFile | null {
  const { openFile, spec } = card;
  const held = ({ target, path }: (typeof items)[number]) =>
    openFile !== null && sameTarget(target, spec.target) && within(openFile.path, path);
  return items.some(held) ? openFile : null;
}

/** Before its items change: false when the person wants to go on editing the file among them. */
export async function settled(card: FileTreeCard, items: readonly FileRef[]): Promise<boolean> {
  const file = openAmong(card, items);
  return !file?.isDirty || file.settle();
}

/** The item `from` of the tree's machine is `to` now. */
export function followMove(card: FileTreeCard, from: string, to: string): void {
  const file = openAmong(card, [{ target: card.spec.target, path: from }]);
  file?.movedTo(to + file.path.slice(from.length));
}
