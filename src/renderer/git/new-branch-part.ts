/*
 * Shows the form for a new branch and turns it into an action. The name is read from the field
 * whenever it is needed, and the two ticks are kept in fields. Typing asks the repository for a
 * redraw; update then shows what is wrong with the name, while `action` stays null until nothing
 * is.
 */
import type { GitAction } from '../../shared/git-actions.ts';
import { t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { field, textInput } from '../ui/forms.ts';
import { branchNameProblem } from './branch-names.ts';
import type { BranchesPart, Repository } from './branches-part.ts';
import { Check } from './git-sheet.ts';

/** Makes a branch of the current commit. */
export class NewBranchPart implements BranchesPart {
  readonly el = h('div', 'branches-form');
  readonly first = textInput({ mono: true, name: 'branch-name', placeholder: t('feature/nova-ideia') });
  private readonly repository: Repository;
  private readonly problem = h('div', 'kest-note warn');
  private switchTo = true;
  private publish = false;
  private readonly publishing = new Check('', false, (on) => void (this.publish = on), 'publish');

  constructor(repository: Repository) {
    this.repository = repository;
    const from = repository.report.status.branch ?? 'HEAD';
    const note = t('A partir de %@ (o commit atual). As mudanças sem commit vão junto.', from);
    const name = field(t('Nome da branch'), this.first, note);
    this.problem.role = 'alert';
    name.note.before(this.problem);
    const switching = new Check(t('Trocar para ela agora'), true, (on) => void (this.switchTo = on), 'switch');
    const checks = h('div', 'git-checks');
    checks.append(switching.el, this.publishing.el);
    this.el.append(name.el, checks);
    listen(this.first, 'input', () => repository.redraw());
  }

  readonly label = t('Criar branch');

  /**
   * Trimmed in one place, so the name that is checked is also the one that is handed on.
   */
  private get name(): string {
    return this.first.value.trim();
  }

  /**
   * An upstream or one remote branch in the list is enough to count as having a remote.
   */
  private get hasRemote(): boolean {
    const { branches, report } = this.repository;
    return report.status.upstream !== null || branches.some(({ isRemote }) => isRemote);
  }

  get action(): GitAction | null {
    const { hasRemote, name, publish, repository, switchTo } = this;
    // Compared with null and not by truth: an empty name gives an empty text, which must stop the
    // action too.
    if (branchNameProblem(name, repository.branches) !== null) return null;
    // A tick for publishing set earlier has no effect while no remote is known.
    return { kind: 'newBranch', name, switchTo, publish: publish && hasRemote };
  }

  update(): void {
    const { first, hasRemote, name, problem, publish, publishing, repository } = this;
    // Null and the empty text both end up as no words and no mark, so a field still empty is not
    // shown as wrong.
    const wrong = branchNameProblem(name, repository.branches) ?? '';
    problem.textContent = wrong;
    first.classList.toggle('invalid', wrong !== '');
    publishing.show(t('Publicar no remoto (push -u)'), publish && hasRemote, !hasRemote);
  }
}
