/*
 * Turns a description of a bar button into an element, and its click hands that same element back
 * to `run`. Separators are plain elements known again only by their class.
 */
import { h, listen } from './element.ts';
import { markup } from './markup.ts';
import { tip } from './tip.ts';
import { TIPS } from './tips.ts';

export interface Button {
  action: string;
  icon: string;
  title: string;
  tip: keyof typeof TIPS;
  lit?: boolean;
  /** A switch, which tells whether it is on. */
  pressed?: boolean;
  run(button: HTMLElement): void;
}

export const separator = () => h('i', 'bar-sep');
export const isSeparator = (el: Element | undefined) => el?.classList.contains('bar-sep') ?? false;

export function button({ action, icon: drawing, title, tip: entry, lit, pressed, run }: Button): HTMLButtonElement {
  const el = h('button', lit || pressed ? 'ab-button active' : 'ab-button');
  el.dataset.action = action;
  el.innerHTML = markup(drawing);
  // An undefined `pressed` leaves the attribute out, while false writes "false": only a switch
  // tells a state.
  if (pressed !== undefined) el.setAttribute('aria-pressed', String(pressed));
  tip(el, TIPS[entry](), title);
  listen(el, 'click', (event) => {
    event.preventDefault();
    run(el);
  });
  return el;
}
