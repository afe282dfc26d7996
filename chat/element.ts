import { ICONS, type IconName } from './icons.ts';
import { setDrawing } from './markup.ts';
import type { Piece } from './texts.ts';

/** A new element. Text is set as text, never as markup. */
export function el<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  className = '',
  text?: string | null,
): HTMLElementTagNameMap[K] {
  const made = document.createElement(tag);
  if (className) made.className = className;
  if (text != null) made.textContent = text;
  return made;
}

export const present = (parts: readonly Piece[]): (string | Node)[] =>
  parts.filter((part) => part != null && part !== false && part !== '') as (string | Node)[];

/** An element around pieces. */
export function wrap<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  className: string,
  ...children: readonly Piece[]
): HTMLElementTagNameMap[K] {
  const made = el(tag, className);
  made.append(...present(children));
  return made;
}

export const byId = <T extends HTMLElement>(id: string): T => document.getElementById(id) as T;

/** Each is read once: a long conversation has thousands. */
const drawings = new Map<IconName, HTMLSpanElement>();

export function icon(name: IconName, className = ''): HTMLSpanElement {
  let drawn = drawings.get(name);
  if (!drawn) {
    drawn = el('span');
    setDrawing(drawn, ICONS[name]);
    drawings.set(name, drawn);
  }
  const made = drawn.cloneNode(true) as HTMLSpanElement;
  made.className = className ? `icon ${className}` : 'icon';
  return made;
}

/** Never submits the message box, and its click goes no further: it closes no menu. */
export function button(label: string, className: string, action: () => void): HTMLButtonElement {
  const made = el('button', className, label);
  made.type = 'button';
  made.addEventListener('click', (event) => {
    event.stopPropagation();
    action();
  });
  return made;
}

export const spinner = (): HTMLElement => el('i', 'spinner');
