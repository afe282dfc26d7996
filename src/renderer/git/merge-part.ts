/*
 * Shows the merge form and turns its state into a merge action. The direction, the branch picked
 * for it and the repository's report are put together into a MergePlan whenever they are needed,
 * and the functions of merge-plan.ts derive the label, the warning, the explanation and the action
 * from it. A change of direction or branch goes through endsChanged, which drops what belonged to
 * the former merge, asks for a new commit count and redraws. The count arrives later and counts
 * only if the ends are still the same.
 */
import type { GitWriter } from '../../shared/git.ts';
import type { GitAction } from '../../shared/git-actions.ts';
import { report as reportError } from '../../shared/report.ts';
import { isRecord } from '../../shared/validate.ts';
import { t } from '../base/i18n.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { Picker, Segmented, textArea } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';
import type { BranchesPart, Repository } from './branches-part.ts';
import { changeCount, Check } from './git-sheet.ts';
import {
  endsOf,
  explanation,
  mergeAction,
  mergeLabel,
  takeProblem,
  type MergePlan,
  type MergeWay,
} from './merge-plan.ts';
import { suggest, SuggestedText, Suggestion } from './suggestion.ts';

/** Brings two branches together. */
export class MergePart implements BranchesPart {
  readonly el = h('div', 'branches-form');
  private readonly repository: Repository;
  private readonly way = new Segmented(
    [
      { value: 'take', label: t('Levar para outra') },
      { value: 'bring', label: t('Trazer de outra') },
    ],
    'bring',
    'merge-way',
  );
  private readonly picker = new Picker([], '', 'merge-branch');
  private readonly ends = h('div', 'merge-ends');
  private readonly told = h('p', 'sheet-message');
  private readonly problem = h('div', 'git-warning');
  private readonly box = textArea({ rows: 5, name: 'merge-message' });
  private readonly always = new Check('', false, (on) => void (this.noFastForward = on), 'no-ff');
  /**
   * What the person chose, apart from what the box shows: a description forces the tick without
   * touching this, so the choice is back once the description is empty.
   */
  private noFastForward = false;
  /** The branch at the other end, for each way. */
  private readonly picked: Record<MergeWay, string> = { take: '', bring: '' };
  /**
   * How many commits the merge brings; null while that is being asked, or when the reply held no
   * number.
   */
  private count: number | null = null;
  /** What an agent wrote, and about which merge. */
  private suggested: { text: string; ends: string } | null = null;

  constructor(repository: Repository) {
    this.repository = repository;
    const suggestion = new Suggestion(
      repository.context,
      (writer) => this.suggest(writer),
      (text) => {
        // A value set by code fires no input event, so the listener below does not run and the
        // redraw has to be asked for here.
        this.box.value = text;
        // The ends are kept with the text, so that endsChanged can tell when it is about another
        // merge.
        this.suggested = { text, ends: this.endsKey };
        repository.redraw();
      },
    );
    const text = new SuggestedText(t('Descrição do merge (opcional)'), this.box, suggestion);
    this.way.el.classList.add('small');
    this.picker.el.ariaLabel = t('Escolha a branch…');
    this.el.append(this.way.el, this.ends, this.problem, this.told, text.el, this.always.el);
    this.way.onChange = () => this.endsChanged();
    this.picker.onChange = (value) => {
      // Stored under the current way, so going to the other direction and back finds the earlier
      // pick again.
      this.picked[this.plan.way] = value;
      this.endsChanged();
    };
    listen(this.box, 'input', () => repository.redraw());
  }

  /**
   * Built anew at each read, so it follows the form and the latest report. A picked branch that is
   * no longer in the list gives `other` as null.
   */
  private get plan(): MergePlan {
    const { branches, report } = this.repository;
    const way = this.way.value as MergeWay;
    const other = branches.find((branch) => keyOf(branch) === this.picked[way]) ?? null;
    return { way, current: report.status.branch, other, changes: changeCount(report) };
  }

  /**
   * Names a merge by its two ends, such as “pix>main”, to compare it with an earlier one; empty
   * while an end is missing.
   */
  private get endsKey(): string {
    const ends = endsOf(this.plan);
    return ends ? `${ends.from}>${ends.into}` : '';
  }

  get label(): string {
    return mergeLabel(this.plan);
  }

  /**
   * Null while an end is missing or something stands against taking the branch. The description is
   * trimmed, so one of blanks alone counts as none and forces no merge commit.
   */
  get action(): GitAction | null {
    const { box, noFastForward, plan } = this;
    const ends = endsOf(plan);
    return ends && takeProblem(plan) === null ? mergeAction(plan, ends, box.value.trim(), noFastForward) : null;
  }

  /** A branch of one's own usually goes into the main one. */
  loaded(): void {
    const { branches, report } = this.repository;
    const { branch } = report.status;
    // Local branches only: a remote one called main does not count.
    const named = (name: string) => branches.find((found) => !found.isRemote && found.name === name);
    const main = named('main') ?? named('master');
    // Without a main branch, with no branch checked out, or on the main one itself, the form stays
    // at bringing another branch in.
    if (!main || branch === null || branch === main.name) return;
    // Set before endsChanged runs, since the plan that it reads looks up the pick for the way.
    this.picked.take = keyOf(main);
    this.way.set('take');
    this.endsChanged();
  }

  private endsChanged(): void {
    const { box, endsKey, suggested } = this;
    // A suggestion goes only if it is about other ends and still stands exactly as it was written.
    // Text that the person has edited stays.
    if (suggested && suggested.ends !== endsKey && box.value === suggested.text) box.value = '';
    // Cleared before the redraw, or the number of the former merge would be read as that of the
    // new one.
    this.count = null;
    // Not awaited: the form redraws at once without a number, and loadCount redraws it when the
    // reply is there.
    void this.loadCount(endsKey).catch(reportError);
    this.repository.redraw();
  }

  private async loadCount(key: string): Promise<void> {
    const { plan, repository } = this;
    const ends = endsOf(plan);
    if (!ends) return;
    const { context, report } = repository;
    // HEAD stands for the current branch, which is the source when taking and the target when
    // bringing. Taking pix to main asks from HEAD into main; bringing main asks from main into
    // HEAD.
    const [from, into] = plan.way === 'take' ? ['HEAD', ends.into] : [ends.from, 'HEAD'];
    const reply = await context.request('git.mergeCount', { target: context.target, top: report.top, from, into });
    // The ends may have changed during the request. Without this check a slow reply would put its
    // number on the wrong merge.
    if (key !== this.endsKey) return; // about another merge
    // The reply is checked before use: an error, or a count that is not a number, leaves null, and
    // the explanation then leaves out its sentence about commits.
    const count = 'ok' in reply && isRecord(reply.ok) ? reply.ok.count : null;
    this.count = typeof count === 'number' ? count : null;
    repository.redraw();
  }

  private suggest(writer: GitWriter | null): Promise<string> {
    const { plan, repository } = this;
    const ends = endsOf(plan);
    const take = plan.way === 'take';
    if (ends) return suggest(repository.context, { kind: 'merge', ...ends, take }, writer);
    return Promise.reject(new Error(take ? t('Escolha para qual branch levar.') : t('Escolha a branch que entra.')));
  }

  update(): void {
    const { always, box, count, ends: row, picker, plan, problem, repository, told } = this;
    const { current, way } = plan;
    // The current branch cannot be the other end. Number turns false into 0, so local branches
    // come first, and the stable sort keeps the order within both groups.
    const others = repository.branches
      .filter(({ isCurrent }) => !isCurrent)
      .toSorted((a, b) => Number(a.isRemote) - Number(b.isRemote)); // each group once
    const choices = others.map((branch) => ({
      value: keyOf(branch),
      label: branch.name,
      group: branch.isRemote ? t('Remotas') : t('Locais'),
    }));
    picker.setChoices([{ value: '', label: t('Escolha a branch…') }, ...choices], this.picked[way]);

    const here = h('span', 'merge-here cut', current ?? 'HEAD');
    const arrow = drawn('merge-arrow', treeIcon('arrowRight', 14));
    // Read before replaceChildren, which takes the picker out of the page for a moment and with
    // that its focus. Someone choosing by keyboard would otherwise lose their place at each
    // redraw.
    const hadKeyboard = document.activeElement === picker.el;
    row.replaceChildren(...(way === 'take' ? [here, arrow, picker.el] : [picker.el, arrow, here]));
    if (hadKeyboard) picker.el.focus({ preventScroll: true });

    const wrong = takeProblem(plan);
    problem.textContent = wrong;
    problem.hidden = wrong === null;
    const ends = endsOf(plan);
    told.textContent = ends ? explanation(plan, ends, count) : '';
    told.hidden = ends === null;
    // With a description the tick is shown set and locked, as mergeAction asks for a merge commit
    // then anyway. Without one the box shows the person's own choice.
    if (box.value.trim() === '') always.show(t('Sempre criar commit de merge (--no-ff)'), this.noFastForward);
    else always.show(t('Commit de merge com a descrição (--no-ff)'), true, true);
  }
}

/** A local branch may be called as a remote one is. */
const keyOf = ({ isRemote, name }: { readonly isRemote: boolean; readonly name: string }): string =>
  `${isRemote ? 'remote' : 'local'} ${name}`;
