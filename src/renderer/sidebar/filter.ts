/*
 * Holds the text by which the sidebar narrows its lists, and calls changed after every edit so
 * that the owner can render again. The lists ask matches for each name. Typing and clearing both
 * end in update, which also shows the clear button just while the field has text.
 */
import { searchText } from '../../shared/search-text.ts';
import { t } from '../base/i18n.ts';
import { claim, listen } from '../ui/element.ts';
import { iconButton } from '../ui/forms.ts';
import { hicon } from '../ui/icons.ts';
import { filterField } from '../ui/panel.ts';

/** The text field that narrows the sidebar's lists by name. */
export class Filter {
  readonly el: HTMLElement;
  private readonly input: HTMLInputElement;
  private readonly changed: () => void;
  /**
   * Noted on each focus, so that Escape can return there.
   */
  private focusedBefore: HTMLElement | null = null;
  private readonly clear = iconButton(hicon('close', 12, 2), { title: t('Limpar') }, () => this.reset());

  constructor(changed: () => void) {
    this.changed = changed;
    const { el, input } = filterField(t('Filtrar'), () => this.update());
    this.el = el;
    this.input = input;
    const { clear } = this;
    clear.classList.add('filter-clear');
    clear.hidden = true;
    listen(input, 'keydown', (event) => {
      // During composition Escape belongs to the input method, so it must not clear the field.
      if (event.key !== 'Escape' || event.isComposing) return;
      claim(event);
      // The first Escape empties the field and stays in it; the next one, with the field empty,
      // goes back to where the person was, or just leaves if that element is gone from the page.
      if (input.value) this.reset();
      else if (this.focusedBefore?.isConnected) this.focusedBefore.focus({ preventScroll: true });
      else input.blur();
    });
    listen(input, 'focus', ({ relatedTarget }) => {
      this.focusedBefore = relatedTarget as HTMLElement | null;
    });
    el.append(clear);
  }

  /** Blanks alone filter nothing. */
  get active(): boolean {
    return this.query !== '';
  }

  matches(text: string): boolean {
    // Both sides go through searchText, so they compare alike. An empty query is contained in any
    // text and lets everything pass.
    return searchText(text).includes(this.query);
  }

  private get query(): string {
    return searchText(this.input.value.trim());
  }

  private reset(): void {
    this.input.value = '';
    // Setting value from code fires no input event, so the update has to be called here.
    this.update();
    this.input.focus();
  }

  private update(): void {
    this.clear.hidden = this.input.value === '';
    this.changed();
  }
}
