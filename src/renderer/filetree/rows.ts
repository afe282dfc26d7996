import { t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { emptyNote } from '../ui/panel.ts';
import type { FileTreeCard } from './card.ts';
import { EDGE, ROW_HEIGHT, RowView } from './row.ts';
import type { TreeItem, TreeRow } from './tree-item.ts';

/** Rows that are drawn above and below those in sight: a turn of the wheel finds them there. */
const SPARE = 16;

/**
 * The rows of a tree. Thousands may be open: only those in sight have an element, and an element whose row still shows the
 * same is left alone.
 */
export class TreeRows {
  /** It scrolls, and has the keyboard. */
  readonly el = h('div', 'ft-list');
  /** In order, in sight or not. */
  all: readonly TreeRow[] = [];
  private readonly card: FileTreeCard;
  private readonly sheet = h('div', 'ft-sheet');
  private readonly empty = h('div', 'ft-empty');
  private readonly views = new Map<string, RowView>();
  private readonly size = new ResizeObserver(([entry]) => this.resized(entry!.contentRect.height));
  private height = 0;
  private sheetHeight = 0;
  /** The row under the person's hand: it stays, even out of sight. */
  private held: string | null = null;

  constructor(card: FileTreeCard) {
    this.card = card;
    const { el, empty } = this;
    el.role = 'tree';
    el.tabIndex = 0;
    el.ariaMultiSelectable = 'true';
    el.ariaLabel = t('Arquivos');
    el.append(this.sheet, empty);
    listen(el, 'scroll', () => this.draw(false), { passive: true });
    this.size.observe(el);
  }

  /** Brings the rows in line with the model. */
  render(): void {
    this.all = this.card.model.rows();
    const height = this.all.length * ROW_HEIGHT + 2 * EDGE;
    if (height !== this.sheetHeight) {
      this.sheetHeight = height;
      this.sheet.style.height = `${height}px`;
    }
    this.showEmpty();
    this.card.selection.prune();
    this.draw(true);
  }

  /** `changed`: rows that have an element may show something else now. */
  private draw(changed: boolean): void {
    const { all, card, views, sheet, held } = this;
    const top = Math.floor(this.el.scrollTop / ROW_HEIGHT);
    const first = Math.max(0, top - SPARE);
    const end = Math.min(all.length, top + Math.ceil(this.height / ROW_HEIGHT) + SPARE);
    const stay = new Set<string>();
    let before: Element | null = null;
    const show = (index: number): void => {
      const row = all[index]!;
      const { path } = row.item.entry;
      stay.add(path);
      let view = views.get(path);
      if (!view || changed) {
        if (!view) views.set(path, (view = new RowView(path)));
        view.update(row, card.rowState(row.item));
        view.select(card.selection.chosen.has(path));
        view.place(index);
      }
      const next: Element | null = before ? before.nextElementSibling : sheet.firstElementChild;
      if (next !== view.el) sheet.insertBefore(view.el, next);
      before = view.el;
    };
    for (let index = first; index < end; index++) show(index);
    const away = held === null || stay.has(held) ? -1 : this.indexOf(held);
    if (away >= 0) show(away);
    for (const [path, view] of views) {
      if (stay.has(path)) continue;
      view.el.remove();
      views.delete(path);
    }
  }

  private resized(height: number): void {
    if (height === this.height) return;
    this.height = height;
    this.draw(false);
  }

  /** The folder is there and shows nothing: says why. */
  private showEmpty(): void {
    const { model } = this.card;
    const listed = model.children.get(model.spec.root);
    const nothing = () => {
      if (model.isFiltering) return t('Nenhum nome assim nas pastas abertas');
      if (model.onlyChanged) return t('Nada mudou desde o último commit');
      return listed!.length > 0 ? t('Só há itens ocultos aqui') : t('Pasta vazia');
    };
    const text = listed && this.all.length === 0 ? nothing() : '';
    if (text === this.empty.textContent) return;
    this.empty.replaceChildren(...(text ? [emptyNote(model.isFiltering ? 'search' : 'folder', text)] : []));
  }

  /** The tree shows another folder. */
  clear(): void {
    for (const { el } of this.views.values()) el.remove();
    this.views.clear();
    this.el.scrollTop = 0;
    this.render();
  }

  mark(): void {
    const { chosen } = this.card.selection;
    this.el.classList.toggle('chosen', chosen.size > 0);
    for (const [path, view] of this.views) view.select(chosen.has(path));
  }

  indexOf(path: string): number {
    return this.all.findIndex(({ item }) => item.entry.path === path);
  }

  /** Scrolls as little as needed. */
  reveal(path: string): void {
    const index = this.indexOf(path);
    if (index < 0) return;
    const { el, height } = this;
    const top = index * ROW_HEIGHT;
    const { scrollTop } = el;
    const to = Math.max(top + ROW_HEIGHT + 2 * EDGE - height, Math.min(scrollTop, top));
    if (to === scrollTop) return;
    el.scrollTop = to;
    this.draw(false); // the event of scrolling comes a frame later
  }

  view(path: string): RowView | undefined {
    return this.views.get(path);
  }

  hold(path: string | null): void {
    this.held = path;
  }

  itemAt(target: EventTarget | null): TreeItem | null {
    const row = target instanceof Element ? target.closest<HTMLElement>('.ft-row') : null;
    return (row && this.el.contains(row) && this.all[this.indexOf(row.dataset.path ?? '')]?.item) || null;
  }

  dispose(): void {
    this.size.disconnect();
  }
}
