// The search strip at the top right of a card. Its owner searches and tells the result with `say`.

import { t } from '../base/i18n.ts';
import { drawn, h, listen } from './element.ts';
import { iconButton } from './forms.ts';
import { drawing } from './icons/drawing.ts';

/**
 * What the bar asks of its owner. The bar itself never searches.
 */
export interface FindHooks {
  /** `fresh`: the text has just changed or the bar has just opened, so the search starts from the current place. */
  find(text: string, forward: boolean, fresh: boolean): void;
  closed(): void;
}

/**
 * With no hits `count` is 0, and `index` is then not shown.
 */
export interface FindResult {
  /** The hit in view, from 1. */
  index: number;
  count: number;
}

const glyph = (body: string, size = 14) => drawing(body, size, { stroke: 1.6, grid: 16 });

const GLASS = glyph('<circle cx="7" cy="7" r="4.5"/><path d="m10.4 10.4 3.1 3.1"/>', 13);
const UP = glyph('<path d="m4 10 4-4 4 4"/>');
const DOWN = glyph('<path d="m4 6 4 4 4-4"/>');
const CROSS = glyph('<path d="m4.3 4.3 7.4 7.4M11.7 4.3l-7.4 7.4"/>');

/**
 * Holds the field, the count and the buttons, and turns typing and keys into calls of the hooks.
 * The owner puts `el` in place and answers each search through `say`.
 */
export class FindBar {
  readonly hooks: FindHooks;
  readonly el = h('div', 'card-find');
  readonly field = h('input', 'cf-field');
  readonly count = h('span', 'cf-count');
  readonly previous: HTMLButtonElement;
  readonly next: HTMLButtonElement;

  constructor(hooks: FindHooks, placeholder: string, name: string) {
    this.hooks = hooks;
    const { el, field } = this;
    el.hidden = true;
    el.dataset.test = name;
    const glass = drawn('cf-glass', GLASS);
    field.type = 'text';
    field.placeholder = placeholder;
    field.ariaLabel = placeholder;
    field.spellcheck = false;
    this.previous = this.button('previous', t('Anterior (Shift+Enter)'), UP, () => this.step(false));
    this.next = this.button('next', t('Próximo (Enter)'), DOWN, () => this.step(true));
    const close = this.button('close', t('Fechar (Esc)'), CROSS, () => this.hide());
    el.append(glass, field, this.count, this.previous, this.next, close);
    // Nothing is searched yet: this leaves the count blank and both step buttons disabled.
    this.say();

    for (const type of ['pointerdown', 'mousedown', 'dblclick', 'wheel'] as const) {
      listen(el, type, (event) => event.stopPropagation(), { passive: true }); // the card and the canvas stay still
    }
    listen(field, 'input', () => hooks.find(field.value, true, true));
    listen(field, 'keydown', (event) => this.key(event));
  }

  get shown(): boolean {
    return !this.el.hidden;
  }

  /**
   * The bar must be visible before its field can take the focus. Without `initial` the text of the
   * last search stays, selected so that typing replaces it, and is searched afresh.
   */
  show(initial = ''): void {
    this.el.hidden = false;
    if (initial) this.field.value = initial;
    this.field.focus();
    this.field.select();
    if (this.field.value) this.hooks.find(this.field.value, true, true);
  }

  hide(): void {
    // Keeps `closed` to one call for each time the bar was open.
    if (!this.shown) return;
    this.el.hidden = true;
    this.hooks.closed();
  }

  say(result?: FindResult): void {
    // A result that arrives after the field was emptied is dropped, so no old count stays beside
    // an empty field.
    const searched = this.field.value ? result : undefined;
    if (!searched) this.count.textContent = '';
    else if (searched.count === 0) this.count.textContent = t('Nada encontrado');
    else this.count.textContent = t('%@ de %@', searched.index, searched.count);
    this.el.classList.toggle('missing', searched?.count === 0);
    // One hit leaves nowhere to step, so the buttons need at least two. Enter and the arrows still
    // ask the owner.
    this.previous.disabled = this.next.disabled = !searched || searched.count < 2;
  }

  step(forward: boolean): void {
    if (this.field.value) this.hooks.find(this.field.value, forward, false);
  }

  private key(event: KeyboardEvent): void {
    // No key typed here reaches listeners further up, not even one the bar has no use for.
    event.stopPropagation();
    // While an input method composes a word, Enter and Escape belong to it.
    if (event.isComposing) return;
    const { key } = event;
    if (key === 'Enter') this.step(!event.shiftKey);
    else if (key === 'ArrowDown' || key === 'ArrowUp') this.step(key === 'ArrowDown');
    else if (key === 'Escape') this.hide();
    else return;
    // Reached only by the keys handled above; all others keep their effect in the field.
    event.preventDefault();
  }

  private button(name: string, label: string, svg: string, run: () => void): HTMLButtonElement {
    const el = iconButton(svg, { title: label }, () => {
      run();
      // A click takes the focus from the field, so it is given back and Enter goes on stepping.
      this.field.focus();
    });
    el.classList.add('cf-button', `cf-${name}`);
    return el;
  }
}

/** Ctrl+F, or Command+F on a Mac, by the key's place on the keyboard. */
export function isFindKey({ code, altKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  // The other modifier must be up, so Ctrl and Command together do not count. Shift is not looked
  // at.
  const [wanted, other] = navigator.platform.startsWith('Mac') ? [metaKey, ctrlKey] : [ctrlKey, metaKey];
  return code === 'KeyF' && wanted && !other && !altKey;
}
