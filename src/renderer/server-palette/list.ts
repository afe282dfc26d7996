/*
 * Draws the sections as one listbox and keeps their rows in a flat array, so a single index serves
 * as the selection across all headings. New content goes through draw, pointer and keys go through
 * select, and both use mark to move the highlight and to tell the owner.
 */
import { t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { paletteRow } from './row.ts';
import type { PaletteRow, PaletteSection } from './sections.ts';

export interface PaletteListHooks {
  selected(): void;
  clicked(row: PaletteRow): void;
}

/** The sections of the palette, and the one row that the keys act on. */
export class PaletteList {
  readonly el = h('div', 'palette-list');
  sections: readonly PaletteSection[] = [];
  private readonly hooks: PaletteListHooks;
  private rows: readonly { row: PaletteRow; el: HTMLElement }[] = [];
  private index = 0;
  private query = '';
  /**
   * The drawn sections as JSON, which lets update skip a redraw when nothing differs.
   */
  private drawn = '';

  constructor(hooks: PaletteListHooks) {
    this.hooks = hooks;
    this.el.role = 'listbox';
    listen(this.el, 'pointermove', (event) => {
      // Rows that slide under a resting pointer are not chosen by it.
      if (event.movementX !== 0 || event.movementY !== 0) this.select(this.indexOf(event));
    });
    listen(this.el, 'click', (event) => {
      const clicked = this.rows[this.indexOf(event)];
      if (clicked) hooks.clicked(clicked.row);
    });
  }

  get selected(): PaletteRow | null {
    return this.rows[this.index]?.row ?? null;
  }

  get selectedElement(): HTMLElement | null {
    return this.rows[this.index]?.el ?? null;
  }

  /** From the top, as for a new search. */
  start(query: string, sections: readonly PaletteSection[]): void {
    this.query = query;
    // Set before draw, which keeps the index it finds and reports the row there as selected.
    this.index = 0;
    this.draw(sections);
    this.el.scrollTop = 0;
  }

  /** The same search, with what has changed since. The selection keeps its place in the list, not its row. */
  update(sections: readonly PaletteSection[]): void {
    if (JSON.stringify(sections) !== this.drawn) this.draw(sections);
  }

  choose(id: string): void {
    // An id that is not listed gives -1, which select ignores, so the old row stays chosen.
    this.select(this.rows.findIndex(({ row }) => row.id === id));
    this.selectedElement?.scrollIntoView({ block: 'nearest' });
  }

  /** Not beyond the ends. */
  move(step: 1 | -1): void {
    this.select(this.index + step);
    this.selectedElement?.scrollIntoView({ block: 'nearest' });
  }

  private draw(sections: readonly PaletteSection[]): void {
    this.sections = sections;
    this.drawn = JSON.stringify(sections);
    const drawn = sections.map(({ title, rows }) => ({
      heading: h('div', 'palette-section', title),
      rows: rows.map((row) => ({ row, el: paletteRow(row) })),
    }));
    this.rows = drawn.flatMap(({ rows }) => rows);
    // Read before the children are replaced, since an emptied element loses its scroll position.
    const { scrollTop } = this.el;
    this.el.replaceChildren(...drawn.flatMap(({ heading, rows }) => [heading, ...rows.map(({ el }) => el)]));
    if (this.rows.length === 0) this.el.append(h('div', 'palette-empty', t('Nada com “%@”', this.query)));
    this.el.scrollTop = scrollTop;
    // With index 4 and three rows left this gives 2; without rows it gives 0, and selected is then
    // null.
    this.index = Math.min(this.index, Math.max(0, this.rows.length - 1));
    // Reported even if the index is the same, because another row may stand there now.
    this.mark(true);
  }

  private select(index: number): void {
    // Also stops moves past either end and pointer events on a heading, whose index is -1.
    if (index === this.index || !this.rows[index]) return;
    this.mark(false);
    this.index = index;
    this.mark(true);
  }

  private mark(current: boolean): void {
    const el = this.selectedElement;
    el?.classList.toggle('current', current);
    if (el) el.ariaSelected = String(current);
    if (current) this.hooks.selected();
  }

  private indexOf({ target }: Event): number {
    return this.rows.findIndex(({ el }) => el.contains(target as Node));
  }
}
