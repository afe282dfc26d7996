/*
 * Keeps the open folders as paths in the card's record, lists a folder's children where needed,
 * then draws the rows and syncs the watch. While only changed files show, folds live in
 * model.collapsed and the record is left alone.
 */
import { t } from '../base/i18n.ts';
import type { FileTreeCard } from './card.ts';
import { isFolder, type TreeItem } from './tree-item.ts';
import { within } from './tree-paths.ts';

/** Opens and closes the folders of a tree. */
export class TreeFolds {
  private readonly card: FileTreeCard;

  constructor(card: FileTreeCard) {
    this.card = card;
  }

  toggle(item: TreeItem): void {
    const { card } = this;
    const { model, spec } = card;
    const { path } = item.entry;
    if (!isFolder(item) || model.isFiltering) return;
    if (model.onlyChanged) {
      // delete tells whether the path was collapsed; if not, it is added.
      if (!model.collapsed.delete(path)) model.collapsed.add(path);
      card.rows.render();
      return;
    }
    if (model.isExpanded(path)) {
      card.arrivals.forget(path);
      // Closing /p/src drops /p/src/zoo too.
      card.change({ expanded: spec.expanded.filter((folder) => !within(folder, path)) });
    } else {
      card.change({ expanded: [...spec.expanded, path] });
      // Without a live watch, children already loaded may be out of date.
      if (!model.children.has(path) || !card.watch.isLive) void this.list(path);
    }
    card.rows.render();
    card.watch.sync();
  }

  private async list(path: string): Promise<void> {
    const { listing, model, host } = this.card;
    await listing.load([path]);
    if (model.failed.has(path)) host.toast(t('Não consegui abrir %@.', path));
  }

  /** Opens the folder at that path, if it is one and closed. */
  expand(path: string): void {
    const { model } = this.card;
    const item = model.items.get(path);
    if (item && !model.isExpanded(path)) this.toggle(item);
  }
}
