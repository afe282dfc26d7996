import { icon, type IconName } from './icons.ts';

/** A new element. Text is set as text, never as markup. */
export function el<K extends keyof HTMLElementTagNameMap>(tag: K, className = '', text = ''): HTMLElementTagNameMap[K] {
  const made = document.createElement(tag);
  if (className) made.className = className;
  if (text) made.textContent = text;
  return made;
}

export function wrap(className: string, ...children: readonly (Node | string)[]): HTMLDivElement {
  const made = el('div', className);
  made.append(...children);
  return made;
}

export function hidden<T extends HTMLElement>(made: T): T {
  made.hidden = true;
  return made;
}

export function button(label: string, className: string, run: () => void): HTMLButtonElement {
  const made = el('button', className, label);
  made.type = 'button';
  made.addEventListener('click', run);
  return made;
}

/** Shows nothing but a drawing: its tooltip tells what it does. */
export function iconButton(name: IconName, title: string, run: () => void, size = 15): HTMLButtonElement {
  const made = button('', 'icon-button', run);
  made.title = made.ariaLabel = title;
  made.append(icon(name, size));
  return made;
}
