/*
 * Small builders of page elements that join the ones passed on from the framed code; those made
 * here hand back the element itself, so calls can nest.
 */
import { button, el } from '../src/framed/element.ts';
import { icon, type IconName } from './icons.ts';

export { button, el };

export function wrap(className: string, ...children: readonly (Node | string)[]): HTMLDivElement {
  const made = el('div', className);
  made.append(...children);
  return made;
}

/**
 * The same element comes back, so a field can be made and hidden in one expression.
 */
export function hidden<T extends HTMLElement>(made: T): T {
  made.hidden = true;
  return made;
}

/** Shows nothing but a drawing: its tooltip tells what it does. */
export function iconButton(name: IconName, title: string, run: () => void, size = 15): HTMLButtonElement {
  const made = button('', 'icon-button', run);
  made.title = made.ariaLabel = title;
  made.append(icon(name, size));
  return made;
}
