// Lists of rows by keyboard: the arrows walk between the rows, and with Alt they carry one along.

import { ReorderMath } from '../geometry/reorder-math.ts';
import { claim, listen } from './element.ts';
import { drawUnpressed } from './press.ts';
import { reorderable, type ReorderList } from './reorder.ts';

const STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

/** The arrows move the focus between the buttons that match; at either end it stays. */
export function walkRows(container: HTMLElement, selector: string): void {
  listen(container, 'keydown', (event) => {
    const step = STEPS[event.key];
    if (!step || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    const rows = [...container.querySelectorAll<HTMLButtonElement>(selector)];
    const reachable = rows.filter((row) => !row.disabled && row.offsetParent);
    const at = reachable.indexOf(event.target as HTMLButtonElement);
    if (at < 0) return;
    claim(event);
    reachable[at + step]?.focus();
  });
}

/** Makes a row of a vertical list movable, by dragging it and with Alt and the arrows. */
export function movable(handle: HTMLElement, id: string, list: Omit<ReorderList, 'axis'>): void {
  reorderable(handle, id, { ...list, axis: 'y' });
  listen(handle, 'keydown', (event) => {
    const step = STEPS[event.key];
    if (!step || !event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    claim(event);
    if (!(list.enabled?.() ?? true)) return;
    const items = list.items().map((item, start) => ({ id: item.id, start, length: 1 }));
    const slot = items.findIndex((item) => item.id === id) + step;
    if (slot >= 0 && slot < items.length) list.drop(id, new ReorderMath(items), slot);
  });
}

/**
 * Puts new rows in the place of the old ones. The keyboard stays on the row that it was on, known by `data-key`; when that is
 * gone, `otherwise` has it.
 */
export function replaceRows(list: HTMLElement, rows: readonly HTMLElement[], otherwise?: HTMLElement): void {
  drawUnpressed(list, () => {
    const focused = list.ownerDocument.activeElement as HTMLElement | null;
    const held = focused !== list && list.contains(focused) ? focused : null;
    list.replaceChildren(...rows);
    if (!held) return;
    const { key } = held.dataset;
    if (key !== undefined)
      list.querySelector<HTMLElement>(`[data-key="${CSS.escape(key)}"]`)?.focus({ preventScroll: true });
    if (!list.contains(list.ownerDocument.activeElement)) otherwise?.focus({ preventScroll: true });
  });
}
