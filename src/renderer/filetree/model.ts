// What one file tree shows, worked out of the folders that were listed and of the report on their repository. It asks
// nobody: the card brings the listings and draws the rows.

import type { FileTree } from '../../shared/card-specs.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { isFolderLike, type Entry, type Listing } from '../../shared/files.ts';
import { fileChange, folderChange, type GitChange, type GitReport } from '../../shared/git.ts';
import { searchText } from '../../shared/search-text.ts';
import { changedTree, deletedFiles } from './changed-tree.ts';
import { inOrder, inOrderOfNames, isFolder, isHidden, type TreeItem, type TreeRow } from './tree-item.ts';
import { relativeTo, within } from './tree-paths.ts';

type ByFolder = ReadonlyMap<string, readonly TreeItem[]>;

const looksSame = (one: Entry, other: Entry): boolean =>
  one.name === other.name && one.kind === other.kind && one.size === other.size && one.modified === other.modified;

export class TreeModel {
  /** The card's own copy of the node's record. */
  spec: FileTree;
  /** Everything seen so far, by path. */
  readonly items = new Map<string, TreeItem>();
  /** What each listed folder holds, in the machine's order. */
  readonly children = new Map<string, readonly TreeItem[]>();
  /** Folders that did not open when they were last listed. */
  readonly failed = new Set<string>();
  /** Null: none has come, or the root lies in no repository. */
  git: GitReport | null = null;
  ghosts: ByFolder = new Map();
  filter = '';
  /** The folders that a click closed among the changed files. */
  readonly collapsed = new Set<string>();
  /** The folders that the last listings showed to be gone. */
  forgotten: readonly string[] = [];
  private gitText = 'null';
  private sorted: readonly TreeItem[] | null = null;

  constructor(spec: FileTree) {
    this.spec = spec;
  }

  /** The tree shows another folder. */
  reset(spec: FileTree): void {
    this.spec = spec;
    for (const held of [this.items, this.children, this.failed, this.collapsed]) held.clear();
    this.filter = '';
    this.sorted = null;
    this.receiveGit(null);
  }

  // What comes from the machine.

  /** Answers the folders whose rows changed. null stands for a folder that did not open. */
  receive(listings: ReadonlyMap<string, Listing | null>): ReadonlySet<string> {
    const changed = new Set<string>();
    const vanished = new Set<string>();
    for (const [folder, listing] of listings) {
      if (listing) {
        this.failed.delete(folder);
        if (this.list(folder, listing.entries, vanished)) changed.add(folder);
        continue;
      }
      if (!this.failed.has(folder)) changed.add(folder);
      this.failed.add(folder);
      if (folder !== this.spec.root) vanished.add(folder);
    }
    const forgotten: string[] = [];
    for (const folder of vanished) {
      if (!this.children.has(folder) && !this.spec.expanded.includes(folder)) continue;
      this.forget(folder);
      forgotten.push(folder);
      changed.add(this.folderOf(folder));
    }
    this.forgotten = forgotten;
    if (changed.size > 0) this.sorted = null;
    return changed;
  }

  private list(folder: string, entries: readonly Entry[], vanished: Set<string>): boolean {
    const before = this.children.get(folder);
    const same =
      before?.length === entries.length && before.every(({ entry }, index) => looksSame(entry, entries[index]!));
    const folders = new Set(entries.filter(isFolderLike).map(({ path }) => path));
    const listed = new Set(entries.map(({ path }) => path));
    for (const item of before ?? []) {
      const { path } = item.entry;
      if (isFolder(item) && !folders.has(path)) vanished.add(path);
      if (!listed.has(path)) this.items.delete(path); // git may still tell of it, as a deleted one
    }
    const items = entries.map((entry) => this.take(entry));
    this.children.set(folder, items);
    return !same;
  }

  private take(entry: Entry): TreeItem {
    const held = this.items.get(entry.path);
    if (held && !held.ghost && isFolder(held) === isFolderLike(entry)) {
      held.entry = entry;
      return held;
    }
    const item = { entry, ghost: false };
    this.items.set(entry.path, item);
    return item;
  }

  /** The folder is gone, with all it held. */
  forget(folder: string): void {
    const inside = (path: string) => within(path, folder);
    for (const path of this.children.keys()) if (inside(path)) this.children.delete(path);
    for (const held of [this.items, this.failed]) {
      for (const path of held.keys()) if (path !== folder && inside(path)) held.delete(path);
    }
    const expanded = this.spec.expanded.filter((path) => !inside(path));
    if (expanded.length < this.spec.expanded.length) this.spec = { ...this.spec, expanded };
  }

  /** False when it tells nothing new. */
  receiveGit(report: GitReport | null): boolean {
    const text = JSON.stringify(report);
    if (text === this.gitText) return false;
    this.gitText = text;
    this.git = report;
    this.ghosts = deletedFiles(this);
    return true;
  }

  // Paths.

  relative(path: string): string | null {
    return relativeTo(this.spec.root, path);
  }

  /** Null for what lies outside of the root, and for the root itself. */
  relativeFromRepo(path: string): string | null {
    const { prefix } = this.git ?? {};
    return prefix !== undefined && path.startsWith(prefix) && path.length > prefix.length
      ? path.slice(prefix.length)
      : null;
  }

  /** The path in the repository; null outside of it. */
  repoPath(path: string): string | null {
    const relative = this.relative(path);
    return this.git && relative !== null ? (this.git.prefix + relative).replace(/\/$/, '') : null;
  }

  /** The folder that shows the path; a root may be written with a separator at its end. */
  folderOf(path: string): string {
    return this.relative(path)?.includes('/') ? FilePath.parent(path) : this.spec.root;
  }

  // What an item shows.

  change(item: TreeItem): GitChange | null {
    const { git } = this;
    const path = this.repoPath(item.entry.path);
    if (!git || path === null) return null;
    if (item.ghost) return 'deleted';
    if (!isFolder(item)) {
      const change = fileChange(git.status, path);
      return change === 'conflicted' && !git.marked.includes(path) ? 'modified' : change;
    }
    if (path === '') return null;
    if (git.marked.includes(path)) return 'conflicted'; // a submodule
    const change = folderChange(git.status, path);
    if (change !== 'conflicted') return change;
    const open = git.marked.some((marked) => marked.startsWith(`${path}/`) && git.status.changes[marked] === change);
    return open ? change : 'modified';
  }

  /** A changed file opens on what changed, one in conflict on its text. */
  opensOnDiff(item: TreeItem): boolean {
    const change = this.change(item);
    return change !== null && change !== 'ignored' && change !== 'conflicted';
  }

  // Rows.

  get onlyChanged(): boolean {
    return this.spec.viewMode === 'changed' && this.git !== null;
  }

  get isFiltering(): boolean {
    return this.filter.trim() !== '';
  }

  isExpanded(folder: string): boolean {
    return this.onlyChanged ? !this.collapsed.has(folder) : this.spec.expanded.includes(folder);
  }

  visible(items: readonly TreeItem[]): readonly TreeItem[] {
    return this.spec.showsHidden ? items : items.filter((item) => !isHidden(item));
  }

  /** What a folder shows: what was listed, and the files that git misses there. */
  shown(folder: string): readonly TreeItem[] {
    const listed = this.visible(this.children.get(folder) ?? []);
    const deleted = this.visible(this.ghosts.get(folder) ?? []);
    if (deleted.length === 0) return listed;
    const names = new Set(listed.map(({ entry }) => entry.name));
    return inOrder([...listed, ...deleted.filter(({ entry }) => !names.has(entry.name))]);
  }

  /** Everything listed whose name holds the filter's text. */
  filtered(): readonly TreeItem[] {
    const text = searchText(this.filter.trim());
    this.sorted ??= inOrderOfNames([...this.children.values()].flat()); // sorting takes longer than a frame of typing
    return this.visible(this.sorted).filter(({ entry }) => searchText(entry.name).includes(text));
  }

  rows(): readonly TreeRow[] {
    if (this.isFiltering) return this.filtered().map((item) => ({ item, level: 0, expanded: false }));
    if (this.onlyChanged) {
      const tree = changedTree(this);
      return this.walk(
        (folder) => tree.get(folder) ?? [],
        (folder) => !this.collapsed.has(folder),
      );
    }
    const expanded = new Set(this.spec.expanded);
    return this.walk(
      (folder) => (this.children.has(folder) ? this.shown(folder) : []),
      (folder) => expanded.has(folder),
    );
  }

  private walk(held: (folder: string) => readonly TreeItem[], isOpen: (folder: string) => boolean): TreeRow[] {
    const rows: TreeRow[] = [];
    const add = (folder: string, level: number): void => {
      for (const item of held(folder)) {
        const { path } = item.entry;
        const expanded = isFolder(item) && isOpen(path);
        rows.push({ item, level, expanded });
        if (expanded) add(path, level + 1);
      }
    };
    add(this.spec.root, 0);
    return rows;
  }
}
