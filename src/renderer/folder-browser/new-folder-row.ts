/*
 * Draws a text field with a line for a problem below it, and calls back when the person leaves the
 * field. The owner puts el into the document, then calls start, and brackets the request with
 * creating so that losing focus meanwhile does not close the row.
 */
import { t } from '../base/i18n.ts';
import { listen, drawn, h } from '../ui/element.ts';
import { textInput } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';

/** The row in which a new folder gets its name. */
export class NewFolderRow {
  readonly el = h('div', 'fb-new');
  readonly input: HTMLInputElement;
  private readonly problem = h('div', 'fb-problem');
  private busy = false;

  constructor(name: string, left: () => void) {
    this.input = textInput({ name: 'folder-name', value: name, placeholder: t('Nome da pasta') });
    this.input.ariaLabel = t('Nome da pasta');
    this.problem.role = 'alert';
    this.problem.hidden = true;
    this.el.append(drawn('fb-icon', treeIcon('folder', 15)), this.input, this.problem);
    listen(this.input, 'input', () => this.explain(''));
    listen(this.input, 'blur', () =>
      setTimeout(() => {
        // Runs after the blur, once focus has settled. When the whole window loses focus the input
        // stays the active element, so the row stays.
        if (this.el.isConnected && !this.busy && document.activeElement !== this.input) left();
      }),
    );
  }

  start(): void {
    this.input.focus();
    this.input.select();
  }

  creating(on: boolean): void {
    this.busy = on;
    this.el.classList.toggle('busy', on);
  }

  explain(problem: string): void {
    this.problem.textContent = problem;
    this.problem.hidden = problem === '';
  }
}
