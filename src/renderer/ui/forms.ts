// The controls that every form is made of. They hold nothing but the shown value: a change made by the person is
// reported through one callback, a value set from outside is not.

import { drawn, h, listen } from './element.ts';
import { treeIcon } from './icons.ts';
import { markup } from './markup.ts';
import { showMenu, withGroupHeaders } from './menu.ts';
import { tip, type TipText } from './tip.ts';

export interface Choice {
  /**
   * What a control compares and reports. In a Segmented it is also the key of the button's map
   * entry, so values must differ within one list.
   */
  value: string;
  label: string;
  /** A picker heads its section with it. */
  group?: string | undefined;
  /** A segment shows it before its label. */
  icon?: string | undefined;
}

export interface Field {
  el: HTMLElement;
  caption: HTMLElement;
  note: HTMLElement;
}

/**
 * What a caption can name. Checkboxes and the switch of a Toggle do not match; a Toggle names its
 * switch itself.
 */
const NAMED = 'input:not([type=checkbox]), textarea, [role=radiogroup], .picker';

/**
 * Shared by all forms and never set back, so an id made from it is not given out twice.
 */
let captions = 0;

/** Screen readers hear the caption before the control, and a click on it goes to the text. */
export function nameControl(control: HTMLElement, caption: HTMLLabelElement): void {
  // The control may be a wrapper. Then the first match inside it gets the name; with no match, the
  // caption stays unlinked.
  const named = control.matches(NAMED) ? control : control.querySelector<HTMLElement>(NAMED);
  if (!named) return;
  caption.id = `caption-${++captions}`;
  // An id that is there already is kept, since other code may look for it.
  named.id ||= `control-${captions}`;
  // aria-labelledby takes the place of a button's own text. A picker therefore names itself too,
  // as in "caption-3 control-3", or its chosen value would not be read.
  named.setAttribute('aria-labelledby', named.matches('.picker') ? `${caption.id} ${named.id}` : caption.id);
  // Not for a picker: a click on a label is passed on to its button, and would open the menu.
  if (named.matches('input, textarea')) caption.htmlFor = named.id;
}

export function field(label: string, control: HTMLElement, note = ''): Field {
  const el = h('div', 'kest-field');
  const caption = h('label', 'kest-label', label);
  nameControl(control, caption);
  const line = h('div', 'kest-note', note);
  // The line is there even without a text, so that a caller can fill it later through `note`; it
  // must then be shown as well.
  line.hidden = !note;
  el.append(caption, control, line);
  return { el, caption, note: line };
}

export function row(...children: readonly (Node | string)[]): HTMLElement {
  const el = h('div', 'kest-row');
  el.append(...children);
  return el;
}

export function section(title: string, ...children: readonly (Node | string)[]): HTMLElement {
  const el = h('div', 'kest-section');
  el.append(h('div', 'kest-section-title', title), ...children);
  return el;
}

/** Runs on a click, whose default action (submitting, say) is left out. */
export function onClick(el: HTMLElement, run: (event: MouseEvent) => void): void {
  listen(el, 'click', (event) => {
    // Comes first, so the default action is left out even if `run` throws.
    event.preventDefault();
    run(event);
  });
}

export function button(label: string, kind: string, run: () => void, name?: string): HTMLButtonElement {
  const el = h('button', `kest-button ${kind}`, label);
  // Without a type, a button inside a form submits it.
  el.type = 'button';
  if (name) el.name = name;
  onClick(el, () => run());
  return el;
}

/** A button that shows nothing but a drawing: its tooltip tells what it does. */
export function iconButton(
  drawing: string,
  text: TipText,
  run: (button: HTMLButtonElement) => void,
  name?: string,
): HTMLButtonElement {
  const el = h('button', 'icon-button');
  el.type = 'button';
  if (name) el.name = name;
  el.innerHTML = markup(drawing);
  tip(el, text);
  onClick(el, () => run(el));
  return el;
}

export interface TextOptions {
  mono?: boolean;
  value?: string;
  placeholder?: string;
  name?: string;
}

/**
 * `secret` is split off here, and the rest goes to textControl, which knows nothing of input
 * types.
 */
export function textInput({ secret, ...options }: TextOptions & { secret?: boolean } = {}): HTMLInputElement {
  const el = textControl(h('input', 'kest-input'), options);
  el.type = secret ? 'password' : 'text';
  el.autocomplete = 'off';
  return el;
}

export function textArea({ rows = 3, ...options }: TextOptions & { rows?: number } = {}): HTMLTextAreaElement {
  const el = textControl(h('textarea', 'kest-input area'), options);
  el.rows = rows;
  return el;
}

/**
 * What both text controls share. It answers the very element it was given, so each caller can go
 * on with the settings of its own kind.
 */
function textControl<T extends HTMLInputElement | HTMLTextAreaElement>(el: T, options: TextOptions): T {
  const { mono, value = '', placeholder = '', name } = options;
  if (mono) el.classList.add('mono');
  if (name) el.name = name;
  el.value = value;
  el.placeholder = placeholder;
  el.spellcheck = false;
  return el;
}

/**
 * A button that opens a menu of choices. A pick goes through `choose`, which sets the value and
 * reports it; `set` and `setChoices` only change what is shown.
 */
export class Picker {
  choices: readonly Choice[];
  value: string;
  onChange?: (value: string) => void;
  readonly el = h('button', 'kest-input picker');
  readonly label = h('span', 'picker-label');
  private readonly name: string;
  /**
   * The menu opened last. It is not cleared when that menu closes, so whether it is still open is
   * asked of `isConnected`.
   */
  private menu: HTMLElement | null = null;

  constructor(choices: readonly Choice[], value: string, name = '') {
    this.choices = choices;
    this.value = value;
    this.name = name;
    const { el } = this;
    el.type = 'button';
    el.ariaHasPopup = 'menu';
    if (name) el.name = name;
    el.append(this.label, drawn('picker-chevron', treeIcon('updown', 10, { stroke: 2.1 })));
    onClick(el, () => this.openMenu());
    listen(el, 'keydown', (event) => {
      // Enter needs no case of its own: it clicks the button, and the click opens the menu.
      if (event.key !== 'ArrowDown' && event.key !== ' ') return;
      event.preventDefault();
      this.openMenu();
    });
    this.render();
  }

  /** Choices may come while their menu is open already. */
  setChoices(choices: readonly Choice[], value = this.value): void {
    // Compared by content and before the old list is replaced: an equal list in a new array must
    // not open the menu anew.
    const isNew = JSON.stringify(choices) !== JSON.stringify(this.choices);
    this.choices = choices;
    const stays = choices.some((choice) => choice.value === value);
    // A value that is no longer offered gives way to the first choice: with a and b to choose
    // from, c becomes a. An empty list keeps the value. Nothing is reported, so a caller that
    // needs the outcome reads `value`.
    this.set(stays ? value : (choices[0]?.value ?? value));
    if (isNew && this.menu?.isConnected) this.openMenu();
  }

  set(value: string): void {
    this.value = value;
    this.render();
  }

  render(): void {
    // A value that no choice has shows an empty label.
    this.label.textContent = this.choices.find((choice) => choice.value === this.value)?.label ?? '';
  }

  openMenu(): void {
    // Built anew at each opening, so the tick and the entries follow the present value and
    // choices.
    const entries = withGroupHeaders(this.choices, ({ label, value }) => ({
      label,
      checked: value === this.value,
      run: () => this.choose(value),
    }));
    const at = this.el.getBoundingClientRect();
    this.menu = showMenu(entries, { at, minWidth: at.width });
    this.menu.dataset.picker = this.name;
  }

  /**
   * The value is set before the callback, which may thus read it from the picker. Picking the same
   * value again is reported too. The keyboard goes back to the button last.
   */
  private choose(value: string): void {
    this.set(value);
    this.onChange?.(value);
    this.el.focus();
  }
}

export class Segmented {
  value = '';
  onChange?: (value: string) => void;
  readonly el = h('div', 'kest-segmented');
  readonly buttons = new Map<string, HTMLButtonElement>();

  constructor(choices: readonly Choice[], value: string, name?: string) {
    this.el.role = 'radiogroup';
    if (name) this.el.dataset.name = name;
    // Needs the name in the dataset already, as `segment` reads it from there; `set` comes after,
    // since it marks only buttons that are in the map.
    for (const choice of choices) this.el.append(this.segment(choice));
    this.set(value);
  }

  /**
   * Goes through all buttons, so the one chosen before is cleared too. A value without a button
   * leaves none chosen.
   */
  set(value: string): void {
    this.value = value;
    for (const [key, segment] of this.buttons) {
      segment.classList.toggle('chosen', key === value);
      segment.ariaChecked = String(key === value);
    }
  }

  private segment({ value, label, icon: svg }: Choice): HTMLButtonElement {
    const el = h('button', 'segment');
    el.type = 'button';
    el.role = 'radio';
    el.dataset.value = value;
    const { name } = this.el.dataset;
    if (name) el.name = `${name}-${value}`; // the settings give it the keyboard back by this
    if (svg) el.innerHTML = markup(svg);
    el.append(label);
    onClick(el, () => {
      this.set(value);
      this.onChange?.(value);
    });
    this.buttons.set(value, el);
    return el;
  }
}

export class Toggle {
  on = false;
  onChange?: (on: boolean) => void;
  readonly el = h('div', 'kest-toggle-row');
  readonly input = h('button', 'kest-switch');

  constructor(title: string, note: string, on: boolean, name?: string) {
    const text = h('div', 'toggle-text');
    text.append(h('div', 'toggle-title', title), h('div', 'kest-note', note));
    const { input } = this;
    input.type = 'button';
    input.role = 'switch';
    // The switch has no text of its own for a screen reader to find.
    input.ariaLabel = title;
    if (name) input.name = name;
    onClick(input, () => {
      // Turned first, so the callback gets the new state.
      this.set(!this.on);
      this.onChange?.(this.on);
    });
    // Listens on the text and not on the whole row: a click on the switch would otherwise bubble
    // up here and turn it twice.
    listen(text, 'click', () => input.click()); // as on the caption of a box
    this.el.append(text, input);
    this.set(on);
  }

  set(on: boolean): void {
    this.on = on;
    this.input.classList.toggle('on', on);
    this.input.ariaChecked = String(on);
  }
}
