import { h, leavesKeyboard, listen } from './element.ts';

/** A bar of its own for one kind of selected card, in the action bar's place. What is being written keeps the keyboard. */
export function selectionBar(parent: HTMLElement, id: string): HTMLElement {
  const el = h('div', `bar actionbar ${id} glass`);
  el.id = id;
  el.role = 'toolbar';
  el.hidden = true;
  parent.append(el);
  listen(el, 'pointerdown', (event) => event.stopPropagation());
  leavesKeyboard(el);
  listen(el, 'wheel', (event) => event.stopPropagation(), { passive: true });
  return el;
}
