import type { Point } from '../../shared/frame.ts';
import { claim, drawn, h, listen } from './element.ts';
import { icon } from './icons.ts';
import { tip } from './tip.ts';

export interface SideRow {
  /** A drawing. */
  icon: string;
  label: string;
  /** Names the row among the rows of its list. */
  key?: string;
  selected?: boolean;
  /** Stands below another row that it belongs to. */
  sub?: boolean;
  /** Shown at the right. */
  trailing?: readonly HTMLElement[];
}

export function sideRow({ icon: svg, label, key, selected, sub, trailing = [] }: SideRow): HTMLButtonElement {
  const el = h('button', 'side-row');
  el.type = 'button';
  el.classList.toggle('selected', selected === true);
  el.classList.toggle('sub', sub === true);
  if (key !== undefined) el.dataset.key = key;
  el.dataset.tipBeside = '';
  el.append(drawn('ico', svg), h('span', 'grow cut', label), ...trailing);
  return el;
}

/** How many terminals there are; nothing for none. */
export function terminalCount(count: number, title?: string): HTMLElement[] {
  if (count === 0) return [];
  const el = drawn('number', icon('terminal', 12));
  el.append(String(count));
  if (title) tip(el, { title });
  return [el];
}

export function spinner(title?: string): HTMLElement {
  const el = h('span', 'spinner');
  if (title) tip(el, { title });
  return el;
}

/** The secondary button, and the keyboard's own key for menus. */
export function onMenu(el: HTMLElement, open: (at: Point) => void): void {
  listen(el, 'contextmenu', (event) => {
    claim(event);
    open({ x: event.clientX, y: event.clientY });
  });
}
