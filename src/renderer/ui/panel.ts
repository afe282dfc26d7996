// The pieces that side panels and their lists share.

import { drawn, h, listen } from './element.ts';
import { iconButton, onClick } from './forms.ts';
import { hicon } from './icons.ts';
import { markup } from './markup.ts';

/**
 * The keys are the colour names that `rolePill` takes. `gray` has to stay, since it is the
 * fallback there for unknown names.
 */
export const ROLE_COLORS: ReadonlyMap<string, string> = new Map([
  ['orange', '#FF9F0A'],
  ['red', '#FF453A'],
  ['blue', '#0A84FF'],
  ['green', '#30D158'],
  ['purple', '#BF5AF2'],
  ['pink', '#FF375F'],
  ['teal', '#40C8E0'],
  ['yellow', '#FFD60A'],
  ['indigo', '#5E5CE6'],
  ['gray', '#B4B7CC'],
]);

export function closeButton(title: string, run: () => void): HTMLButtonElement {
  const el = iconButton(hicon('close', 15), { title }, run);
  el.classList.add('hp-close');
  return el;
}

export interface PanelHead {
  /** An icon's name, or a drawing of its own. */
  icon: string;
  title: string;
  subtitle?: string;
  closeTitle: string;
  close(): void;
}

export function panelHeader({ icon, title, subtitle, closeTitle, close }: PanelHead): HTMLElement {
  const el = h('div', 'hp-head');
  const titles = h('div', 'hp-titles');
  titles.append(h('div', 'hp-title', title));
  // Only a missing subtitle leaves the line out; an empty string still makes an empty one.
  if (subtitle !== undefined) titles.append(h('div', 'hp-subtitle', subtitle));
  el.append(drawn('hp-head-ico', drawingOf(icon)), titles, closeButton(closeTitle, close));
  return el;
}

/** An icon's name, or a drawing of its own. */
const drawingOf = (icon: string): string => (icon.startsWith('<') ? icon : hicon(icon, 17, 1.6));

/** What stands in a list as long as it has nothing. */
export function emptyNote(icon: string, text: string): HTMLElement {
  // `icon` may be a name or a drawing that begins with `<`, as in `panelHeader`.
  const el = h('div', 'empty');
  el.append(drawn('', drawingOf(icon)), h('span', '', text));
  return el;
}

export function filterField(
  placeholder: string,
  onInput: (text: string) => void,
): { el: HTMLElement; input: HTMLInputElement } {
  // Being a `label` around the field, the whole box, icon included, puts the focus in the field
  // when clicked.
  const el = h('label', 'filter-box hp-filter');
  const ico = drawn('filter-ico', hicon('search', 16, 1.8));
  const input = h('input', 'filter');
  input.placeholder = input.ariaLabel = placeholder;
  input.spellcheck = false;
  // Hears what the person types. A value set by code on the returned `input` fires no such event,
  // so the caller must then apply the filter itself.
  listen(input, 'input', () => onInput(input.value));
  el.append(ico, input);
  return { el, input };
}

export function sectionTitle(text: string): HTMLElement {
  return h('div', 'hp-section-title', text);
}

export interface PillOptions {
  filled?: boolean;
  name?: string;
  icon?: string;
}

export function pill(label: string, run: () => void, { filled, name, icon }: PillOptions = {}): HTMLButtonElement {
  const el = h('button', filled ? 'hp-pill filled' : 'hp-pill');
  // Without this a button inside a form would submit it.
  el.type = 'button';
  // Puts the name in `data-action`, where the pill can be found without its label.
  if (name) el.dataset.action = name;
  // Has to come before the label is appended, because setting `innerHTML` replaces all content.
  if (icon) el.innerHTML = markup(hicon(icon, 11, 2.2));
  // Appended as a string, the label becomes plain text, so any `<` in it shows as written.
  el.append(label);
  onClick(el, (event) => {
    event.stopPropagation(); // it often stands in a row that can be pressed itself
    run();
  });
  return el;
}

export function rolePill(name: string, color: string): HTMLElement {
  const el = h('span', 'hp-role badge', name);
  // The colour is handed to the style sheet as the property `--badge`. A name not in the map gets
  // the gray one.
  el.style.setProperty('--badge', ROLE_COLORS.get(color) ?? ROLE_COLORS.get('gray')!);
  return el;
}

export function maestroPill(): HTMLElement {
  return h('span', 'hp-role badge maestro', 'Maestro');
}
