import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { hicon } from '../ui/icons.ts';
import { pill } from '../ui/panel.ts';
import { toastBox } from '../ui/toast-box.ts';

/** As long as the engine surely keeps the sessions of cards that were closed. */
export const ARCHIVE_GRACE_MS = 8000;

/** The notice after cards were closed: it offers to take that back. */
export class ArchiveToast {
  readonly el: HTMLElement;
  private timer = 0;

  constructor(parent: HTMLElement) {
    this.el = toastBox(parent, 'archive-toast');
  }

  get shown(): boolean {
    return !this.el.hidden;
  }

  /** A newer notice takes the place of the one before, and with it the offer to undo that one. */
  show(text: string, undo: () => void, history: () => void, ms = ARCHIVE_GRACE_MS): void {
    const choose = (run: () => void) => () => {
      this.hide();
      run();
    };
    this.el.replaceChildren(
      drawn('toast-icon', hicon('archive', 14, 1.8)),
      h('span', 'cards-toast-text', text),
      pill(t('Desfazer'), choose(undo), { name: 'undo' }),
      pill(t('Ver histórico'), choose(history), { name: 'history', filled: true }),
    );
    this.el.hidden = false;
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.hide(), ms);
  }

  hide(): void {
    clearTimeout(this.timer);
    this.el.hidden = true;
  }
}
