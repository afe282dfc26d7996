// What the pages of the settings are made of.

import { FONT_RANGE } from '../../shared/settings.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { iconButton, nameControl, onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';

export interface SettingsParts {
  section(title: string, ...children: readonly HTMLElement[]): HTMLElement;
  /** The title with its note at the left, one control at the right. */
  row(title: string, detail: string | HTMLElement, control: HTMLElement): HTMLElement;
}

export const settingsParts: SettingsParts = {
  section(title, ...children) {
    const el = h('section', 'settings-section');
    el.append(h('h2', 'settings-section-title', title), ...children);
    return el;
  },
  row(title, detail, control) {
    const el = h('div', 'settings-row');
    const text = h('div', 'settings-row-text');
    const caption = h('label', 'settings-row-title', title);
    nameControl(control, caption);
    text.append(caption);
    // A text becomes a note and an empty one adds nothing. An element goes in as it is, which lets
    // the general page put its font sample there.
    if (detail) text.append(typeof detail === 'string' ? h('div', 'kest-note', detail) : detail);
    el.append(text, control);
    return el;
  },
};

/**
 * Draws both buttons around a value fixed at drawing time. It keeps no count: at 13 the buttons
 * offer 12 and 14, and a further step needs the control to be built again with the stored value.
 */
export function stepper(value: number, change: (value: number) => void): HTMLElement {
  const { min, max } = FONT_RANGE;
  const step = (by: number, name: string, label: string) => {
    const take = () => change(Math.min(max, Math.max(min, value + by)));
    const el = iconButton(icon(by < 0 ? 'minus' : 'plus', 14), { title: label }, take, name);
    // A button is off when its step would leave the range: at the maximum only the smaller one
    // works. The clamp above keeps the value in range in any case.
    el.disabled = value + by < min || value + by > max;
    return el;
  };
  const el = h('div', 'stepper');
  el.append(step(-1, 'font-smaller', t('Menor')), h('span', '', `${value} pt`), step(1, 'font-bigger', t('Maior')));
  return el;
}

export interface OptionCard {
  title: string;
  detail: string;
  selected: boolean;
  name: string;
  choose(): void;
}

/**
 * A card shows its choice from the flag it was built with; a click only calls back and marks
 * nothing. The caller must put the cards in a radio group and draw them again after a change.
 */
export function optionCard({ title, detail, selected, name, choose }: OptionCard): HTMLElement {
  const el = h('button', selected ? 'option-card chosen' : 'option-card');
  el.type = 'button';
  el.name = name;
  el.role = 'radio';
  el.ariaChecked = String(selected);
  el.append(h('span', 'toggle-title', title), h('span', 'kest-note', detail));
  onClick(el, choose);
  return el;
}
