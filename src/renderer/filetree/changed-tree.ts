import { FilePath } from '../../shared/file-paths.ts';
import type { TreeModel } from './model.ts';
import { inOrder, isFolder, madeUp, type TreeItem } from './tree-item.ts';
import { pathIn } from './tree-paths.ts';

/** The files that git tells of as changed, with the folders that lead to them: what each folder holds of them. */
export function changedTree(model: TreeModel): ReadonlyMap<string, readonly TreeItem[]> {
  const { git, items, spec } = model;
  const held = new Map<string, Set<TreeItem>>();

  /** Puts the item into its folder, and that folder into its own, up to the root. */
  const add = (item: TreeItem, relative: string): void => {
    const parent = relative.slice(0, Math.max(0, relative.lastIndexOf('/')));
    const folder = pathIn(spec.root, parent);
    const known = held.get(folder);
    if (known) known.add(item);
    else held.set(folder, new Set([item]));
    if (!known && parent !== '') add(itemAt(folder, 'folder'), parent);
  };

  const itemAt = (path: string, kind: 'file' | 'folder', ghost = false): TreeItem => {
    const item = items.get(path);
    if (item && (kind === 'file' || isFolder(item))) return item;
    const made = madeUp(path, kind, ghost);
    items.set(path, made);
    return made;
  };

  for (const [changed, change] of Object.entries(git?.status.changes ?? {})) {
    const path = changed.replace(/\/$/, ''); // a repository inside this one is told as a folder
    const relative = change === 'ignored' ? null : model.relativeFromRepo(path);
    if (relative !== null) add(itemAt(pathIn(spec.root, relative), 'file', change === 'deleted'), relative);
  }
  return new Map([...held].map(([folder, found]) => [folder, inOrder([...found])]));
}

/** The files that were deleted since the last commit, by the folder that held them. */
export function deletedFiles(model: TreeModel): ReadonlyMap<string, readonly TreeItem[]> {
  const ghosts = new Map<string, TreeItem[]>();
  for (const [deleted, change] of Object.entries(model.git?.status.changes ?? {})) {
    const relative = change === 'deleted' ? model.relativeFromRepo(deleted) : null;
    if (relative === null) continue;
    const path = pathIn(model.spec.root, relative);
    const held = model.items.get(path);
    const ghost = held?.ghost ? held : madeUp(path, 'file', true);
    if (!held) model.items.set(path, ghost);
    const folder = relative.includes('/') ? FilePath.parent(path) : model.spec.root;
    const others = ghosts.get(folder);
    if (others) others.push(ghost);
    else ghosts.set(folder, [ghost]);
  }
  return ghosts;
}
