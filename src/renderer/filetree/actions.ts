import type { FileRef } from '../../shared/files.ts';
import type { GitAction } from '../../shared/git-actions.ts';
import type { Point } from '../../shared/workspace.ts';
import type { TreeItem } from './tree-item.ts';

/** What a tree's keys, clicks, chips and banner set off beside moving through the tree. */
export interface TreeActions {
  /** Shows the file beside the tree, or what changed in it. */
  openFile(item: TreeItem, diff: boolean): void;
  /** A press on a file may be the first half of opening it. */
  expectFile(item: TreeItem): void;
  quickLook(refs: readonly FileRef[]): void;
  rename(item: TreeItem): void;
  copy(refs: readonly FileRef[]): void;
  copyPaths(refs: readonly FileRef[]): void;
  paste(folder: string): void;
  duplicate(refs: readonly FileRef[]): void;
  remove(refs: readonly FileRef[]): void;
  /** What was dropped goes into the folder. */
  drop(data: DataTransfer, folder: string): void;
  /** `clicked` is null on the empty part of the list. */
  contextMenu(clicked: TreeItem | null, at: Point): void;
  gitMenu(anchor: HTMLElement): void;
  runGit(action: GitAction): void;
  concludeMerge(): void;
}
