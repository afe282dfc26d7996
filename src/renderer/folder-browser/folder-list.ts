/*
 * Shows a folder's subfolders as buttons, with a notice beside them for an empty list, a wait or a
 * failure. `show` sets the rows and `tell` the notice; both skip work when nothing has changed, so
 * the panel can call them at every draw.
 */
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { button, onClick } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';

/** The folders in the folder, or why none show. */
export class FolderList {
  readonly el = h('div', 'fb-list');
  private readonly rows = h('div', 'fb-rows');
  private readonly notice = h('div', 'fb-notice');
  private readonly actions: { open(name: string): void; retry(): void };
  private shown = '';

  constructor(actions: FolderList['actions']) {
    this.actions = actions;
    this.notice.role = 'status';
    this.el.append(this.rows, this.notice);
  }

  /** `first` stands above the folders. */
  show(names: readonly string[], first: HTMLElement | null): void {
    // Rows are rebuilt only for other names. `shown` starts as an empty text, which no JSON list
    // equals, so the first call builds even for no names.
    const key = JSON.stringify(names);
    if (key !== this.shown) {
      this.shown = key;
      this.rows.replaceChildren(...names.map((name) => this.row(name)));
    }
    const above = this.rows.querySelector(':scope > .fb-new');
    // A row that stands there already is not moved, since taking it out of the page would cost its
    // input the focus.
    if (above === first) return;
    above?.remove();
    if (first) this.rows.prepend(first);
  }

  private row(name: string): HTMLElement {
    const el = h('button', 'fb-row');
    el.type = 'button';
    const label = h('span', 'cut', name);
    el.append(drawn('fb-icon', treeIcon('folder', 15)), label, drawn('fb-chevron', treeIcon('chevronRight', 12)));
    onClick(el, () => this.actions.open(name));
    return el;
  }

  tell(text: string, failed: boolean): void {
    this.notice.hidden = text === '';
    // After a failure the old rows may still be there, but they take no clicks or focus until a
    // later call without one.
    this.rows.inert = failed;
    if (this.notice.textContent === text && !failed) return;
    this.notice.replaceChildren(h('span', '', text));
    if (!failed) return;
    this.notice.prepend(drawn('fb-warning', treeIcon('warning', 20)));
    this.notice.append(button(t('Tentar de novo'), 'small secondary', () => this.actions.retry(), 'retry'));
  }

  toTop(): void {
    this.el.scrollTop = 0;
  }
}
