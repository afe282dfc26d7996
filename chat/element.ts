import { button as plainButton, el } from '../src/framed/element.ts';
import { ICONS, type IconName } from './icons.ts';
import { setDrawing } from './markup.ts';
import type { Piece } from './texts.ts';

export { el };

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

/** Its click goes no further: it closes no menu. */
export const button = (label: string, className: string, action: () => void): HTMLButtonElement =>
  plainButton(label, className, (event) => {
    event.stopPropagation();
    action();
  });

/**
 * The words of an element that has nothing else. What a person types is one step for the message box's undo as long as nothing
 * is taken out of the page meanwhile: so the text stays, and only says something else.
 */
export function setWords(element: HTMLElement, words: string): void {
  const { firstChild: text } = element;
  if (!(text instanceof Text)) element.textContent = words;
  else if (text.data !== words) text.data = words;
}

export const spinner = (): HTMLElement => el('i', 'spinner');
