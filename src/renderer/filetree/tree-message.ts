import { h } from '../ui/element.ts';

/** Stands in the middle of a tree's rows. */
export class TreeMessage {
  readonly el = h('div', 'ft-message');

  constructor() {
    this.el.hidden = true;
    this.el.role = 'status';
  }

  get text(): string {
    return this.el.textContent;
  }

  /** What only lasts an instant does not flash up. */
  show(text: string, passing = false): void {
    if (text === this.text) return;
    this.el.textContent = text;
    this.el.hidden = text === '';
    this.el.classList.toggle('passing', passing);
  }
}
