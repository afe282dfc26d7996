/*
 * Shows the commands handed to `toggle`, narrows them as the person types, and runs the chosen
 * one. Typing goes through `search`, which sets `query`, `shown` and `index` together before
 * `render` draws them; the arrow keys change only `index` and draw again. Row numbers are
 * positions in `shown`, so a drawing and `shown` must belong together. Enter and a press on a row
 * both end in `run`, which closes the palette first.
 */
import { searchText } from '../../shared/search-text.ts';
import { t } from '../base/i18n.ts';
import { afterPaint } from './after-paint.ts';
import { claim, drawn, h, listen } from './element.ts';
import { icon } from './icons.ts';
import { borrowKeyboard } from './keyboard.ts';

export interface PaletteCommand {
  id: string;
  label: string;
  /** The shortcut as it is shown; empty for none. */
  keys: string;
  run(): void;
}

/** Some more than fit. The others follow when these are on screen. */
const FIRST_ROWS = 12;

/** A search box over a list of commands. The list is the one given when it opens. */
export class Palette {
  readonly el = h('div', 'palette panel');
  private readonly input = h('input', 'palette-input');
  private readonly list = h('div', 'palette-list');
  private commands: readonly PaletteCommand[] = [];
  private shown: readonly PaletteCommand[] = [];
  private query = '';
  private index = 0;
  /**
   * Does nothing until the first opening. Each opening replaces it, and `close` calls it.
   */
  private giveKeyboardBack = (): void => {};

  constructor(parent: HTMLElement) {
    this.el.hidden = true;
    this.input.placeholder = t('Buscar uma ação');
    this.input.ariaLabel = this.input.placeholder;
    this.input.spellcheck = false;
    this.input.role = 'combobox';
    this.input.ariaExpanded = 'true';
    this.list.role = 'listbox';
    this.list.ariaLabel = this.input.placeholder;
    this.el.append(drawn('palette-glass', icon('search', 18)), this.input, this.list);
    parent.append(this.el);
    listen(this.input, 'input', () => this.search());
    listen(this.input, 'keydown', (event) => this.key(event));
    // During `blur` the document does not yet name the newly focused element, so the check waits
    // for a timeout. If the whole window loses focus, the field stays the active element and the
    // palette stays open.
    listen(this.input, 'blur', () => setTimeout(() => this.closeWhenLeft()));
  }

  get open(): boolean {
    return !this.el.hidden;
  }

  toggle(commands: readonly PaletteCommand[]): void {
    if (this.open) return this.close();
    this.commands = commands;
    // Borrowed before the field takes the focus below, while the earlier element still has it.
    this.giveKeyboardBack = borrowKeyboard(this.el);
    this.el.hidden = false;
    this.input.value = '';
    this.search();
    this.input.focus();
  }

  close(): void {
    // Hiding the focused field can itself cause a `blur`, whose late check may come here again.
    // This line keeps the keyboard from being given back twice.
    if (!this.open) return;
    this.el.hidden = true;
    this.giveKeyboardBack();
  }

  private closeWhenLeft(): void {
    if (!this.el.contains(document.activeElement)) this.close();
  }

  private search(): void {
    this.query = searchText(this.input.value.trim());
    // Label and query pass through the same `searchText`, so they are compared in the same form.
    // An empty query is part of every label and leaves the whole list.
    this.shown = this.commands.filter(({ label }) => searchText(label).includes(this.query));
    this.index = 0;
    this.render(FIRST_ROWS);
  }

  /** `count`: as many rows as are wanted at once. */
  private render(count = Infinity): void {
    // `search` makes a new array each time, so holding this one lets the delayed part below notice
    // that the list has changed since.
    const { shown } = this;
    const rows = shown.slice(0, count).map((command, index) => this.row(command, index));
    this.list.replaceChildren(
      ...(rows.length > 0 ? rows : [h('div', 'palette-empty', t('Nenhuma ação com esse nome'))]),
    );
    // The field keeps the real focus, so the current row is made known by its id. With no rows the
    // attribute becomes empty.
    const current = rows[this.index];
    current?.scrollIntoView({ block: 'nearest' });
    this.input.setAttribute('aria-activedescendant', current?.id ?? '');
    // With 30 commands, a search draws rows 0 to 11 now and 12 to 29 after the paint.
    if (rows.length === shown.length) return;
    afterPaint(() => {
      if (this.shown !== shown || this.list.childElementCount !== rows.length) return; // it was drawn anew meanwhile
      this.list.append(...shown.slice(rows.length).map((command, index) => this.row(command, rows.length + index)));
    });
  }

  /**
   * `index` must be the row's place in `shown`, not in the batch being drawn: the id, the
   * highlight and the press all use it.
   */
  private row({ label, keys }: PaletteCommand, index: number): HTMLElement {
    const current = index === this.index;
    const row = h('div', current ? 'palette-row current' : 'palette-row');
    row.id = `palette-${index}`;
    row.role = 'option';
    row.ariaSelected = String(current);
    row.append(this.marked(label));
    if (keys) row.append(h('kbd', '', keys));
    listen(row, 'pointerdown', (event) => {
      event.preventDefault(); // the field keeps the keyboard until the command runs
      this.run(index);
    });
    return row;
  }

  /** The label, with what was searched for standing out. */
  private marked(label: string): HTMLElement {
    const el = h('span', 'grow cut', label);
    const { length } = this.query;
    const text = searchText(label);
    // The position is found in the converted text but cuts the original label, which only works if
    // both have the same length. Otherwise the label stays unmarked. For `org` in `Organizar` the
    // position is 0 and `Org` is marked.
    const at = length > 0 && text.length === label.length ? text.indexOf(this.query) : -1;
    if (at >= 0)
      el.replaceChildren(label.slice(0, at), h('mark', '', label.slice(at, at + length)), label.slice(at + length));
    return el;
  }

  private key(event: KeyboardEvent): void {
    // While an input method composes a word, Enter and the arrows belong to it and must not run or
    // move anything.
    if (event.isComposing) return;
    const actions: Readonly<Record<string, () => void>> = {
      Escape: () => this.close(),
      ArrowDown: () => this.step(1),
      ArrowUp: () => this.step(-1),
      Enter: () => this.run(this.index),
      Tab: () => {}, // the field is the only stop: the next one would be a button of the window
    };
    const action = actions[event.key];
    // Other keys go on to the field as ordinary typing.
    if (!action) return;
    claim(event);
    action();
  }

  private step(by: number): void {
    const count = this.shown.length;
    if (count === 0) return;
    // Wraps at both ends. Adding `count` keeps the remainder from going negative: up from 0 in a
    // list of 5 gives (0 - 1 + 5) % 5 = 4.
    this.index = (this.index + by + count) % count;
    // Draws all rows, because the new index may lie beyond the first batch.
    this.render();
  }

  private run(index: number): void {
    const command = this.shown[index];
    // Enter on an empty result finds no command, and the palette stays open.
    if (!command) return;
    // Closing comes first, so that a command that moves the focus is not undone by the keyboard
    // going back.
    this.close();
    command.run();
  }
}
