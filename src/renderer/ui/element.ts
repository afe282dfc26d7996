import type { Disposer } from '../../shared/disposers.ts';
import type { Frame } from '../../shared/frame.ts';
import { markup } from './markup.ts';

/**
 * A new element. It may end up in another window that this script fills: appending it there adopts it. Text is set as
 * text, never as markup.
 */
export function h<K extends keyof HTMLElementTagNameMap>(tag: K, className = '', text = ''): HTMLElementTagNameMap[K] {
  const el = document.createElement(tag);
  if (className) el.className = className;
  if (text) el.textContent = text;
  return el;
}

/** One of the elements that the page itself holds. */
export const byId = <T extends HTMLElement>(id: string): T => document.getElementById(id) as T;

/** A new element that holds a drawing, which is a constant text. */
export function drawn(className: string, drawing: string): HTMLSpanElement {
  const el = h('span', className);
  el.innerHTML = markup(drawing);
  return el;
}

/** Gives an absolutely placed element its place and size. */
export function placeAt(el: HTMLElement, { x, y, w, h: height }: Frame): void {
  Object.assign(el.style, { left: `${x}px`, top: `${y}px`, width: `${w}px`, height: `${height}px` });
}

type EventsOf<T> = T extends Window
  ? WindowEventMap
  : T extends Document
    ? DocumentEventMap
    : T extends HTMLElement
      ? HTMLElementEventMap
      : T extends SVGElement
        ? SVGElementEventMap
        : T extends MessagePort
          ? MessagePortEventMap
          : Record<string, Event>;

/** Listens until the returned function is called. */
export function listen<T extends EventTarget, K extends keyof EventsOf<T> & string>(
  target: T,
  type: K,
  listener: (event: EventsOf<T>[K]) => void,
  options?: AddEventListenerOptions | boolean,
): Disposer {
  const run = listener as (event: Event) => void;
  target.addEventListener(type, run, options);
  return () => target.removeEventListener(type, run, options);
}

/** Whoever is writing goes on writing after a click on these buttons. */
export function leavesKeyboard(el: HTMLElement): Disposer {
  return listen(el, 'mousedown', (event) => event.preventDefault());
}

/** Takes an event: the browser does nothing about it, and no other listener hears of it on its way. */
export function claim(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
