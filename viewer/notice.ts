// A bar between the head and the file: what happened to a save, and what the person can do about it.
import { button, el, wrap } from './element.ts';
import { icon } from './icons.ts';

export interface NoticeButton {
  readonly label: string;
  run(): void;
}

export class Notice {
  readonly el = el('div', 'notice');

  constructor() {
    this.el.role = 'alert';
    this.hide();
  }

  show(text: string, ...buttons: readonly NoticeButton[]): void {
    const pills = buttons.map(({ label, run }) =>
      button(label, 'small', () => {
        this.hide();
        run();
      }),
    );
    this.el.replaceChildren(icon('warning', 15), el('span', 'notice-text', text), wrap('notice-buttons', ...pills));
    this.el.hidden = false;
  }

  hide(): void {
    this.el.hidden = true;
  }
}
