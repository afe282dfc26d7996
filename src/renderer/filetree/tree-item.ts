import { sortEntries } from '../../shared/file-order.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { isFolderLike, isHiddenEntry, type Entry, type EntryKind } from '../../shared/files.ts';

/** A file or folder of a tree. It stays the same object while the machine lists it; only its entry is replaced. */
export interface TreeItem {
  entry: Entry;
  /** Deleted since the last commit: only git knows of it. */
  readonly ghost: boolean;
}

export interface TreeRow {
  readonly item: TreeItem;
  /** 0 for what the root holds. */
  readonly level: number;
  /** An open folder. */
  readonly expanded: boolean;
}

export const isFolder = ({ entry }: TreeItem): boolean => isFolderLike(entry);
export const isHidden = ({ entry }: TreeItem): boolean => isHiddenEntry(entry);

/** An item that no listing has told of. */
export const madeUp = (path: string, kind: 'file' | 'folder', ghost = false): TreeItem => ({
  entry: { name: FilePath.name(path), path, kind, size: 0, modified: null },
  ghost,
});

function sorted(items: readonly TreeItem[], kindOf: (item: TreeItem) => EntryKind): TreeItem[] {
  const named = items.map((item) => ({ name: item.entry.name, kind: kindOf(item), item }));
  return sortEntries(named).map(({ item }) => item);
}

/** As the engine orders a folder. */
export const inOrder = (items: readonly TreeItem[]): TreeItem[] => sorted(items, ({ entry }) => entry.kind);

/** Folders among the files. */
export const inOrderOfNames = (items: readonly TreeItem[]): TreeItem[] => sorted(items, () => 'file');
