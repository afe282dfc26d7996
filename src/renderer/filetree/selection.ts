import type { FileRef } from '../../shared/files.ts';
import { searchText } from '../../shared/search-text.ts';
import type { FileTreeCard } from './card.ts';
import { isFolder, type TreeItem } from './tree-item.ts';

const TYPING_MS = 1000;

/** Which rows of a tree are chosen, and how the keys and the mouse move that. */
export class TreeSelection {
  readonly chosen = new Set<string>();
  /** The end of a range that stays. */
  private anchor: string | null = null;
  /** The end of a range that the Shift key moves. */
  private cursor: string | null = null;
  private typed = { text: '', at: -Infinity };
  private readonly card: FileTreeCard;

  constructor(card: FileTreeCard) {
    this.card = card;
  }

  /** The chosen items, from top to bottom. */
  get items(): TreeItem[] {
    const { chosen } = this;
    if (chosen.size === 0) return [];
    return this.card.rows.all.flatMap(({ item }) => (chosen.has(item.entry.path) ? [item] : []));
  }

  /** The chosen items that are there. */
  get refs(): FileRef[] {
    return this.items.filter(({ ghost }) => !ghost).map((item) => this.card.ref(item));
  }

  /** Where new items go: into the one folder that is chosen, or beside the one file. */
  get folder(): string {
    const [only, more] = this.items;
    if (!only || more) return this.card.spec.root;
    const { path } = only.entry;
    return isFolder(only) ? path : this.card.model.folderOf(path);
  }

  select(paths: readonly string[]): void {
    this.anchor = paths.at(-1) ?? null;
    this.cursor = null;
    this.choose(paths);
  }

  private choose(paths: Iterable<string>): void {
    this.chosen.clear();
    for (const path of paths) this.chosen.add(path);
    this.card.rows.mark();
  }

  /** A press with Ctrl. */
  toggle(path: string): void {
    if (!this.chosen.delete(path)) this.chosen.add(path);
    this.anchor = path;
    this.cursor = null;
    this.card.rows.mark();
  }

  /** A press with Shift: everything from the anchor on. */
  extendTo(path: string): void {
    if (this.anchor === null || this.card.rows.indexOf(this.anchor) < 0) return this.select([path]);
    this.cursor = path;
    this.chooseRange(this.card.rows.indexOf(this.anchor), this.card.rows.indexOf(path));
  }

  selectAll(): void {
    this.choose(this.card.rows.all.map(({ item }) => item.entry.path));
  }

  /** Rows that no longer show are not chosen. */
  prune(): void {
    if (this.chosen.size === 0) return;
    const shown = new Set(this.items.map(({ entry }) => entry.path));
    for (const path of this.chosen) if (!shown.has(path)) this.chosen.delete(path);
    this.card.rows.mark();
  }

  private chooseRange(one: number, other: number): void {
    const rows = this.card.rows.all.slice(Math.min(one, other), Math.max(one, other) + 1);
    this.choose(rows.map(({ item }) => item.entry.path));
  }

  /** The row that a key moves from, and the next one in that direction. */
  private next(from: number, step: number): number {
    const last = this.card.rows.all.length - 1;
    return from < 0 ? 0 : Math.max(0, Math.min(last, from + step));
  }

  private indexOf(path: string | null): number {
    return path === null ? -1 : this.card.rows.indexOf(path);
  }

  move(step: number): void {
    const { rows } = this.card;
    const row = rows.all[this.next(this.indexOf(this.cursor ?? this.anchor), step)];
    if (row) this.selectOne(row.item.entry.path);
  }

  extend(step: number): void {
    const { rows } = this.card;
    if (rows.all.length === 0) return;
    const anchor = Math.max(0, this.indexOf(this.anchor));
    const cursor = this.indexOf(this.cursor);
    const to = this.next(cursor < 0 ? anchor : cursor, step);
    this.anchor = rows.all[anchor]!.item.entry.path;
    this.cursor = rows.all[to]!.item.entry.path;
    this.chooseRange(anchor, to);
    rows.reveal(this.cursor);
  }

  selectOne(path: string): void {
    this.select([path]);
    this.card.rows.reveal(path);
  }

  /** Letters typed in a row find the first name that begins with them. */
  type(letter: string): void {
    const now = performance.now();
    const text = now - this.typed.at < TYPING_MS ? this.typed.text + letter : letter;
    this.typed = { text, at: now };
    const start = searchText(text);
    const found = this.card.rows.all.find(({ item }) => searchText(item.entry.name).startsWith(start));
    if (found) this.selectOne(found.item.entry.path);
  }
}
