import { t } from '../i18n.ts';
import { h, listen } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { hicon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { filterField } from '../ui/panel.ts';
import { tip } from '../ui/tip.ts';

/** The text field that narrows the sidebar's lists by name. */
export class Filter {
  readonly el: HTMLElement;
  private readonly input: HTMLInputElement;
  private readonly changed: () => void;
  private readonly clear = h('button', 'icon-button filter-clear');

  constructor(changed: () => void) {
    this.changed = changed;
    const { el, input } = filterField(t('Filtrar'), () => this.update());
    this.el = el;
    this.input = input;
    input.ariaLabel = t('Filtrar');
    const { clear } = this;
    clear.type = 'button';
    clear.hidden = true;
    clear.innerHTML = markup(hicon('close', 12, 2));
    tip(clear, { title: t('Limpar') });
    onClick(clear, () => this.reset());
    listen(input, 'keydown', (event) => {
      if (event.key === 'Escape' && input.value) this.reset();
    });
    el.append(clear);
  }

  /** Blanks alone filter nothing. */
  get active(): boolean {
    return this.query !== '';
  }

  matches(text: string): boolean {
    return text.toLocaleLowerCase().includes(this.query);
  }

  private get query(): string {
    return this.input.value.trim().toLocaleLowerCase();
  }

  private reset(): void {
    this.input.value = '';
    this.update();
    this.input.focus();
  }

  private update(): void {
    this.clear.hidden = this.input.value === '';
    this.changed();
  }
}
