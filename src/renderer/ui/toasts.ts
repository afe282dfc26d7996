import { t } from '../base/i18n.ts';
import { ARM_MS, typingNow, watchTyping } from '../base/typing-watch.ts';
import { drawn, h, leavesKeyboard, listen } from './element.ts';
import { ICONS, moreIcon } from './icons.ts';
import { pill } from './panel.ts';
import { ask, currentSheet } from './sheet.ts';

export type Tone = 'info' | 'error';

export interface ToastAction {
  label: string;
  run(): void;
}

/** How every part of the window tells the person something in one sentence. */
export type Toast = (text: string, tone?: Tone, action?: ToastAction) => void;

const SHORT_MS = 4000;
const LONG_MS = 8000;
const KEPT = 50;
const ERROR_SHEET = 'error';

/** One notice at a time. An error becomes a question that waits, unless the person is writing or filling a sheet. */
export class Toasts {
  readonly texts: string[] = [];
  private readonly el: HTMLElement;
  private timer = 0;

  constructor(el: HTMLElement) {
    this.el = el;
    listen(el, 'click', () => this.hide());
    leavesKeyboard(el);
    watchTyping();
  }

  readonly show: Toast = (text, tone = 'info', action) => {
    this.texts.push(text);
    if (this.texts.length > KEPT) this.texts.shift();
    const sheet = currentSheet();
    const busy = sheet ? sheet.name !== ERROR_SHEET : typingNow();
    if (tone === 'error' && !busy) return void this.alert(text);

    const icon = drawn('toast-icon', tone === 'error' ? ICONS.warning : moreIcon('info', 16));
    this.el.replaceChildren(icon, h('span', 'toast-text', text), ...(action ? [this.pill(action)] : []));
    this.el.dataset.tone = tone;
    this.el.hidden = false;
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.hide(), action || tone === 'error' ? LONG_MS : SHORT_MS);
  };

  /** What the person reads now: the error question first, else the notice. */
  get shown(): string | null {
    const sheet = currentSheet();
    if (sheet?.name === ERROR_SHEET) return sheet.body.textContent;
    return this.el.hidden ? null : (this.el.querySelector('.toast-text')?.textContent ?? null);
  }

  hide(): void {
    clearTimeout(this.timer);
    this.el.hidden = true;
  }

  private pill({ label, run }: ToastAction): HTMLElement {
    return pill(label, () => {
      this.hide();
      run();
    });
  }

  private alert(text: string): Promise<number> {
    return ask({
      icon: ICONS.warning,
      title: t('Algo deu errado'),
      message: text,
      danger: true,
      name: ERROR_SHEET,
      armMs: ARM_MS,
      buttons: [{ label: 'OK', kind: 'primary' }],
    });
  }
}
