import type { Disposer } from '../../shared/disposers.ts';
import type { FileTreeCard } from './card.ts';
import type { TreeItem } from './tree-item.ts';
import { within } from './tree-paths.ts';

/** Waits for the row of an item that was just made or has a new name, and does something with it. */
export class Arrivals {
  private readonly card: FileTreeCard;
  private awaited: { readonly path: string; run(item: TreeItem): void } | null = null;

  constructor(card: FileTreeCard) {
    this.card = card;
  }

  /** Follows the rows until the returned function is called. */
  follow(): Disposer {
    return this.card.listing.applied.on(() => this.look());
  }

  /** One at a time: a later one takes the place of the first. */
  expect(path: string, run: (item: TreeItem) => void): void {
    this.awaited = { path, run };
  }

  /** Neither it nor anything in it comes, or the person has gone on. */
  forget(path: string): void {
    if (this.awaited && within(this.awaited.path, path)) this.awaited = null;
  }

  private look(): void {
    const { awaited, card } = this;
    if (!awaited) return;
    const { path, run } = awaited;
    const item = card.rows.all[card.rows.indexOf(path)]?.item;
    const gone = !within(path, card.spec.root) || card.model.forgotten.some((folder) => within(path, folder));
    if (gone || (item && !item.ghost)) this.awaited = null;
    if (item && !item.ghost) run(item);
  }
}
