// The find bar of a terminal: it searches the screen and the scroll-back, and the emulator selects what it finds.

import type { Terminal } from '@xterm/xterm';
import { t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { lucide } from '../ui/icons/lucide.ts';
import { markup } from '../ui/markup.ts';
import { type PastLines, TerminalSearch } from './search.ts';

/** The last text searched in any terminal: a bar opened elsewhere starts from it. */
let findText = '';

const FILLED_CROSS =
  '<circle cx="12" cy="12" r="9" fill="currentColor" stroke="none"/><path stroke="var(--surface)" d="m9 9 6 6M15 9l-6 6"/>';

type Option = 'caseSensitive' | 'regex' | 'wholeWord';

/**
 * Typing, the option boxes, Enter and the arrow buttons all end in `run`, the one place that
 * starts a search; an emptied field clears the search instead.
 */
export class TerminalFind {
  readonly el = h('div', 'term-find');
  readonly field = h('input', 'tf-input');
  private readonly giveBack: () => void;
  private readonly search: TerminalSearch;
  private readonly clear: HTMLButtonElement;
  private readonly boxes = new Map<Option, HTMLInputElement>();
  /**
   * What `run` searched last in this bar; empty after `hide` or an emptied field, so that the next
   * forward search counts as a new text.
   */
  private searched = '';

  /** `giveBack` returns the keyboard to the terminal. */
  constructor(term: Terminal, giveBack: () => void, past?: PastLines) {
    this.search = new TerminalSearch(term, past);
    this.giveBack = giveBack;
    this.el.hidden = true;
    const box = this.el.appendChild(h('label', 'tf-field'));
    box.innerHTML = markup(drawing(lucide.search, 14));
    this.field.placeholder = this.field.ariaLabel = t('Buscar');
    this.field.spellcheck = false;
    this.field.name = 'find';
    this.clear = this.button(FILLED_CROSS, t('Limpar'), () => this.setText(''));
    this.clear.classList.add('tf-clear');
    box.append(this.field, this.clear);
    this.el.append(
      this.button(lucide['chevron-up'], t('Anterior'), () => this.find(false)),
      this.button(lucide['chevron-down'], t('Próximo'), () => this.find(true)),
      this.option('caseSensitive', 'Aa', t('Diferenciar maiúsculas de minúsculas')),
      this.option('regex', '.*', t('Expressão regular')),
      this.option('wholeWord', t('Palavra'), t('Só palavras inteiras')),
      this.button(lucide.x, t('Fechar'), () => this.hide()),
    );
    this.clear.hidden = true;
    listen(this.field, 'input', (event) => {
      if (!(event as InputEvent).isComposing) this.changed(); // an accent alone is no letter yet
    });
    listen(this.field, 'compositionend', () => this.changed());
    listen(this.el, 'keydown', (event) => this.key(event));
    // Presses and wheel turns in the bar go no farther up the page, where the elements around it
    // could take them for their own. Their default effect stays, so the listeners can be passive.
    for (const type of ['pointerdown', 'mousedown', 'dblclick', 'wheel'] as const) {
      listen(this.el, type, (event) => event.stopPropagation(), { passive: true });
    }
  }

  private button(icon: string, label: string, run: () => void): HTMLButtonElement {
    const button = h('button', 'icon-button');
    button.type = 'button';
    button.tabIndex = -1;
    button.title = label;
    button.ariaLabel = label;
    button.innerHTML = markup(drawing(icon, 14));
    listen(button, 'click', (event) => {
      event.preventDefault();
      run();
    });
    return button;
  }

  private option(option: Option, label: string, title: string): HTMLElement {
    const el = h('label', 'tf-option');
    const box = h('input');
    box.type = 'checkbox';
    el.title = title;
    el.append(box, h('span', '', label));
    this.boxes.set(option, box);
    // The text is mostly the one searched last, and then `run` is not incremental: the search
    // moves on from the present match. An empty field needs nothing, as `run` reads the boxes anew
    // each time.
    listen(box, 'change', () => {
      if (this.field.value !== '') this.run(this.field.value, true);
    });
    return el;
  }

  get shown(): boolean {
    return !this.el.hidden;
  }

  show(): void {
    this.el.hidden = false;
    // A selection in the terminal goes before the last searched text. `setText` then searches at
    // once, before a key is pressed.
    const start = this.search.selection || findText;
    if (start !== '') this.setText(start);
    this.field.focus();
    this.field.select();
  }

  hide(): void {
    // Hiding a hidden bar must not call `giveBack`, which would pull the keyboard to the terminal
    // from wherever it is.
    if (this.el.hidden) return;
    this.el.hidden = true;
    this.searched = ''; // opened again, the bar begins on the screen
    this.giveBack();
  }

  private setText(text: string): void {
    this.field.value = text;
    this.changed();
    this.field.focus();
  }

  private changed(): void {
    const text = this.field.value;
    this.clear.hidden = text === '';
    if (text !== '') return this.run(text, true);
    // `findText` stays, so an emptied bar still offers the last text when it is shown again.
    this.searched = '';
    this.search.clear();
  }

  /**
   * While a letter is being composed, Enter and Escape belong to the input method. The listener
   * sits on the whole bar, so both keys also work from its checkboxes.
   */
  private key(event: KeyboardEvent): void {
    if (event.isComposing) return;
    if (event.key === 'Escape') {
      event.stopPropagation();
      this.hide();
    } else if (event.key === 'Enter') {
      event.preventDefault();
      this.find(!event.shiftKey);
    }
  }

  find(forward: boolean): void {
    // A hidden bar may hold an old text, so stepping without it uses the last text of any
    // terminal.
    const text = this.shown ? this.field.value : findText;
    if (text !== '') this.run(text, forward);
  }

  /** A text that grows keeps extending the match it found; the same text again moves on to the next one. */
  private run(text: string, forward: boolean): void {
    findText = text;
    // Typing `fo` and then `foo` is incremental both times; Enter on `foo` is not, as `searched`
    // is already `foo`. Going backwards never is.
    const incremental = forward && text !== this.searched;
    this.searched = text;
    const chosen = Object.fromEntries([...this.boxes].map(([option, box]) => [option, box.checked]));
    this.search.run(text, forward, { ...chosen, incremental });
  }

  dispose(): void {
    this.search.dispose();
  }
}
