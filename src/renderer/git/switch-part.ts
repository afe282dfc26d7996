/*
 * Lists the branches under a text filter, local ones above remote ones, and offers a checkout of
 * the chosen one. A click on a row and an arrow key in the filter both set the choice and then ask
 * the repository to redraw. update builds the rows anew from the filter text and the choice. label
 * and action are computed from the same choice when read, so they need no update of their own.
 */
import type { GitBranch } from '../../shared/git.ts';
import type { GitAction } from '../../shared/git-actions.ts';
import { t } from '../base/i18n.ts';
import { claim, h, listen } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { filterField } from '../ui/panel.ts';
import { shownName } from './branch-names.ts';
import type { BranchesPart, Repository } from './branches-part.ts';
import { changeCount } from './git-sheet.ts';
import { relativeTime } from './relative-time.ts';

/** Goes to another branch. */
export class SwitchPart implements BranchesPart {
  readonly el = h('div', 'branches-form');
  readonly first: HTMLInputElement;
  private readonly repository: Repository;
  private readonly list = h('div', 'git-list branch-list');
  private readonly warning = h('div', 'git-warning');
  /** In the order of the list. */
  private shown: readonly GitBranch[] = [];
  /**
   * Outlives a change of the filter: a chosen branch whose row is filtered out stays chosen, and
   * action still names it.
   */
  private chosen: GitBranch | null = null;

  constructor(repository: Repository) {
    this.repository = repository;
    const filter = filterField(t('Filtrar branches'), () => repository.redraw());
    filter.input.name = 'filter';
    filter.input.ariaLabel = filter.input.placeholder;
    this.first = filter.input;
    listen(filter.input, 'keydown', (event) => {
      // While an input method is composing, the arrows belong to its list of candidates.
      if (event.isComposing || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return;
      claim(event);
      this.step(event.key === 'ArrowDown' ? 1 : -1);
    });
    const count = changeCount(repository.report);
    this.warning.hidden = count === 0;
    this.warning.textContent =
      count === 1
        ? t(
            'Você tem 1 mudança sem commit. Ela vai junto para a outra branch; se conflitar, o git recusa a troca e nada muda.',
          )
        : t(
            'Você tem %lld mudanças sem commit. Elas vão junto para a outra branch; se alguma conflitar, o git recusa a troca e nada muda.',
            count,
          );
    this.el.append(filter.el, this.list, this.warning);
  }

  get label(): string {
    return this.chosen ? t('Trocar para %@', shownName(this.chosen)) : t('Trocar');
  }

  get action(): GitAction | null {
    const { chosen } = this;
    // Null stands for nothing to do: no choice yet, or the branch that is already checked out.
    if (!chosen || chosen.isCurrent) return null;
    return { kind: 'checkout', branch: { name: chosen.name, isRemote: chosen.isRemote } };
  }

  /** The keyboard stays in the filter, where Enter goes to the chosen branch. */
  private step(by: 1 | -1): void {
    const { chosen, list, shown } = this;
    // Compared by name and side instead of by identity, since the list may hold new objects for
    // the same branches. The name alone is not enough, as a local and a remote branch could share
    // it.
    const at = shown.findIndex(({ name, isRemote }) => name === chosen?.name && isRemote === chosen.isRemote);
    // With the third of five chosen, down gives index 3 and up index 1. Past either end the lookup
    // is undefined and the choice stays. If the choice is not in the list, both keys take the
    // first row; an empty list changes nothing.
    this.chosen = shown[at < 0 ? 0 : at + by] ?? chosen;
    this.repository.redraw();
    // Looked up after the redraw, because update replaces the rows and an element found earlier
    // could be detached.
    list.querySelector('[aria-pressed=true]')?.scrollIntoView({ block: 'nearest' });
  }

  update(): void {
    const text = this.first.value.trim().toLowerCase();
    // An empty filter is contained in every name, so it lets all branches through.
    const found = this.repository.branches.filter(({ name }) => name.toLowerCase().includes(text));
    const local = found.filter(({ isRemote }) => !isRemote);
    const remote = found.filter(({ isRemote }) => isRemote);
    // Must follow the order of the rows below, or the arrow keys would jump about on the screen.
    this.shown = [...local, ...remote];
    const title = (label: string) => h('div', 'git-list-title', label);
    const rows = [
      ...(local.length > 0 ? [title(t('Locais')), ...local.map((branch) => this.row(branch))] : []),
      ...(remote.length > 0 ? [title(t('Remotas')), ...remote.map((branch) => this.row(branch))] : []),
    ];
    // Replacing the rows loses the scroll position and the focus, so both are noted first and put
    // back afterwards.
    const { scrollTop } = this.list;
    const focused = (document.activeElement as HTMLElement | null)?.dataset.branch;
    this.list.replaceChildren(...(rows.length > 0 ? rows : [this.empty(text)]));
    this.list.scrollTop = scrollTop;
    // Found by its key, as the focused element itself is gone. If the filter removed that branch,
    // no row takes the focus.
    if (focused) rows.find((row) => row.dataset.branch === focused)?.focus({ preventScroll: true });
  }

  private empty(text: string): HTMLElement {
    return h('div', 'git-list-empty', text ? t('Nenhuma branch com “%@”', text) : t('Nenhuma branch'));
  }

  private row(branch: GitBranch): HTMLElement {
    const { date, isCurrent, isRemote, name } = branch;
    const el = h('button', 'branch-row');
    el.type = 'button';
    // Side and name together, such as "false main", make the key by which update finds the focused
    // row again.
    el.dataset.branch = `${isRemote} ${name}`;
    // Also the mark by which step finds the row to scroll to.
    el.ariaPressed = String(this.chosen?.name === name && this.chosen.isRemote === isRemote);
    const text = h('span', 'cut', name);
    text.title = name;
    el.append(text);
    if (isCurrent) el.append(h('span', 'branch-current', t('atual')));
    el.append(h('span', 'branch-date', relativeTime(date)));
    onClick(el, () => {
      this.chosen = branch;
      this.repository.redraw();
    });
    return el;
  }
}
