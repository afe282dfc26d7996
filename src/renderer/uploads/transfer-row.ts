/*
 * Draws one row with a title, a progress bar and a button, and keeps the numbers behind it. A row
 * runs from its construction until finish() or fail(); until then progress() stores what has come
 * and redraws. The button stops the copy while it runs and closes the row afterwards. The row
 * never takes itself away: it calls back, and its owner removes `el`.
 */
import { t } from '../base/i18n.ts';
import { drawn, h, leavesKeyboard } from '../ui/element.ts';
import { iconButton } from '../ui/forms.ts';
import { hicon, treeIcon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';

export interface TransferActions {
  stop(): void;
  close(): void;
}

/** One copy, from its start to its end. */
export class TransferRow {
  readonly el = h('div', 'transfer');
  private readonly title: string;
  private readonly mark = drawn('transfer-icon', treeIcon('fileDown', 15));
  private readonly bar = h('div', 'progress');
  private readonly fill = h('i');
  private readonly button: HTMLButtonElement;
  private readonly text = h('div', 'transfer-text');
  private bytes = 0;
  /** 0: not known yet. */
  private total = 0;
  /**
   * Null means no failure; an empty message still counts as one, since `running` compares with
   * null.
   */
  private failure: string | null = null;
  private finished = false;

  constructor(title: string, { stop, close }: TransferActions) {
    this.title = title;
    const name = h('div', 'transfer-title cut', title);
    name.title = title;
    this.bar.role = 'progressbar';
    this.bar.ariaLabel = title;
    this.bar.append(this.fill);
    this.text.append(name, this.bar);
    // Asks for the state at each press, so one handler serves before and after the end.
    const press = () => (this.running ? stop() : close());
    this.button = iconButton(hicon('close', 11, 2.1), { title: t('Parar a cópia') }, press, 'stop');
    this.button.classList.add('transfer-close');
    leavesKeyboard(this.button); // it goes with its row
    this.el.append(this.mark, this.text, this.button);
    this.draw();
  }

  private get running(): boolean {
    return !this.finished && this.failure === null;
  }

  get state() {
    const { title, bytes, total, failure, finished } = this;
    return { title, bytes, total, failure, finished };
  }

  progress(bytes: number | null, total: number | null): void {
    this.bytes = bytes ?? this.bytes;
    // Null or 0 does not overwrite a known total, so the bar does not fall back to unknown.
    if (total !== null && total > 0) this.total = total;
    this.draw();
  }

  finish(): void {
    // Set before end(), which reads it to choose between 'done' and 'failed'.
    this.finished = true;
    this.end('commit');
    this.draw();
  }

  fail(message: string): void {
    this.failure = message;
    this.end('warning');
    const text = h('div', 'transfer-failure', message);
    text.role = 'alert';
    text.title = message;
    this.bar.replaceWith(text);
  }

  private end(symbol: string): void {
    this.el.classList.add(this.finished ? 'done' : 'failed');
    this.mark.innerHTML = markup(treeIcon(symbol, 15));
    this.button.name = 'close';
    tip(this.button, { title: t('Fechar') });
  }

  private draw(): void {
    const { bar, bytes, fill, finished, total } = this;
    const unknown = !finished && total === 0;
    bar.classList.toggle('unknown', unknown);
    // 30 of 20 bytes is held at 1, so the bar stops at 100%. The `|| 1` only avoids dividing by
    // zero; with an unknown total neither the width nor the value uses the result.
    const part = finished ? 1 : Math.min(1, bytes / (total || 1));
    fill.style.width = unknown ? '' : `${100 * part}%`;
    bar.ariaValueNow = unknown ? null : String(Math.round(100 * part));
  }
}
