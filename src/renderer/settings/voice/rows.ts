import { h } from '../../ui/element.ts';
import { type Choice, Segmented } from '../../ui/forms.ts';

export const footnote = (text: string): HTMLElement => h('div', 'kest-note', text);

/** Title and detail above, the control below at full width. */
export function block(title: string, detail: string, ...controls: HTMLElement[]): HTMLElement {
  const el = h('div', 'settings-block');
  const text = h('div', 'settings-row-text');
  text.append(h('div', 'settings-row-title', title), footnote(detail));
  el.append(text, ...controls);
  return el;
}

export interface ChoiceRow {
  name: string;
  label: string;
  choices: readonly Choice[];
  value: string;
  /** In pixels; without it the control takes the room that there is. */
  width?: number;
  choose(value: string): void;
}

export function segmented({ name, label, choices, value, width, choose }: ChoiceRow): HTMLElement {
  const control = new Segmented(choices, value, name);
  control.el.ariaLabel = label;
  if (width) control.el.style.width = `${width}px`;
  control.onChange = choose;
  return control.el;
}
