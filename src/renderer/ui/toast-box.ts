import { h, listen } from './element.ts';

/** The element of a notice that offers something, at the foot of the canvas. It is hidden until there is one. */
export function toastBox(parent: HTMLElement, id: string): HTMLElement {
  const el = h('div', 'cards-toast glass');
  el.id = id;
  el.role = 'status';
  el.hidden = true;
  listen(el, 'pointerdown', (event) => event.stopPropagation());
  listen(el, 'mousedown', (event) => event.preventDefault()); // the card keeps the keyboard
  parent.append(el);
  return el;
}
