// What the page says over the whiteboard.
import { el } from '../src/framed/element.ts';
import { text } from './parameters.ts';

class Notice {
  private readonly el: HTMLElement;

  constructor(className: string, words: string) {
    this.el = el('p', className, words);
    this.el.hidden = true;
    this.el.role = 'status';
  }

  show(on: boolean): void {
    if (on && !this.el.isConnected) document.body.append(this.el);
    this.el.hidden = !on;
  }
}

/** Where nothing has been drawn yet. */
export const hint = new Notice('hint', text('hint'));
export const tooBig = new Notice('too-big', text('tooBig'));
