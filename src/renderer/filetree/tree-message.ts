import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';

/** Stands in the middle of a tree's rows. */
export class TreeMessage {
  readonly el = h('div', 'ft-message');
  private readonly words = h('div');
  private readonly checkKey: HTMLButtonElement;

  constructor(checkKey: () => void) {
    this.checkKey = button(t('Conferir a chave…'), 'secondary small', checkKey, 'host-key');
    this.el.append(this.words, this.checkKey);
    this.el.hidden = this.checkKey.hidden = true;
    this.el.role = 'status';
  }

  get text(): string {
    return this.words.textContent;
  }

  /** What is `passing` does not flash up. `keyWaits`: nothing comes before the person has looked at the server's key. */
  show(text: string, how?: 'passing' | 'keyWaits'): void {
    const asks = how === 'keyWaits';
    if (asks === this.checkKey.hidden) this.checkKey.hidden = !asks;
    if (text === this.text) return;
    this.words.textContent = text;
    this.el.hidden = text === '';
    this.el.classList.toggle('passing', how === 'passing');
  }
}
