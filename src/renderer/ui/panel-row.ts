import { h } from './element.ts';
import { onClick } from './forms.ts';
import { sideRow } from './side-row.ts';
import { tip } from './tip.ts';

export interface PanelRow {
  /** A drawing. */
  readonly icon: string;
  readonly label: string;
  readonly key: string;
  readonly title: string;
  readonly count: number;
  readonly open: boolean;
  toggle(): void;
}

/** The row below a workspace that opens and closes a side panel about it. The panel knows it by `data-KEY-toggle`. */
export function panelRow({ icon, label, key, title, count, open, toggle }: PanelRow): HTMLButtonElement {
  const trailing = [h('span', 'number', String(count))];
  const row = sideRow({ icon, label, key, sub: true, selected: open, trailing });
  row.dataset[`${key}Toggle`] = '';
  row.ariaExpanded = String(open);
  tip(row, { title }, `${label} ${count}: ${title}`);
  onClick(row, (event) => {
    event.stopPropagation();
    toggle();
  });
  return row;
}
