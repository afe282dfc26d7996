/*
 * Shows one sheet with a save form above the list of stored stashes. The sheet opens first and the
 * list is requested afterwards, and again after a drop. Saving, applying, popping and dropping go
 * through the frame's run; a truthy result closes the sheet, except after a drop. draw derives the
 * rows and the disabled states from the fields, and the frame gets it as its redraw callback. The
 * report taken at opening serves the sheet for its whole life.
 */
import { parseStashes, type GitReport, type GitStash } from '../../shared/git.ts';
import { report as reportError } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { button, field, textInput } from '../ui/forms.ts';
import { changeCount, GitSheet, repositoryPlace, type GitSheetContext } from './git-sheet.ts';
import { relativeTime } from './relative-time.ts';

/** Puts changes aside, and brings them back. */
export async function openStashSheet(context: GitSheetContext): Promise<void> {
  const report = context.report();
  // Without a report there is neither a repository path nor a branch to show, so no sheet is
  // built.
  if (report) await new StashSheet(context, report).open();
}

class StashSheet {
  private readonly context: GitSheetContext;
  private readonly report: GitReport;
  private readonly frame: GitSheet;
  private readonly message = textInput({ name: 'stash-message', placeholder: t('experimento com o modelo v5') });
  private readonly save = button(t('Guardar mudanças'), 'primary primary-action', () => this.keep(), 'save');
  private readonly title = h('div', 'kest-label');
  private readonly list = h('div', 'git-list');
  private stashes: readonly GitStash[] = [];

  constructor(context: GitSheetContext, report: GitReport) {
    this.context = context;
    this.report = report;
    this.frame = new GitSheet(context, {
      icon: 'stash',
      title: t('Stash em %@', report.status.branch ?? 'HEAD'),
      subtitle: repositoryPlace(context, report),
      width: 560,
      name: 'git-stash',
      // Submitting the sheet and pressing the save button both end in keep, which does its own
      // check.
      submit: () => this.keep(),
      redraw: () => this.draw(),
    });
    const note = t('Guarda todas as mudanças (os arquivos novos também) e deixa a pasta como no último commit.');
    const saved = h('div', 'kest-field');
    saved.append(this.title, this.list);
    this.frame.fill(field(t('Mensagem (opcional)'), this.message, note).el, saved);
    this.frame.sheet.footerRight.append(this.save);
    // Drawn before any reply has come: with no stashes yet, the title reads "Nada guardado." and
    // the list is hidden.
    this.draw();
  }

  async open(): Promise<void> {
    // Opened before the request is awaited, so a slow reply does not hold the sheet back.
    this.frame.sheet.open(this.message);
    await this.load();
  }

  private async load(): Promise<void> {
    const { context, report } = this;
    const reply = await context.request('git.stashes', { target: context.target, top: report.top });
    // An error reply gives an empty list, which draws like a repository without stashes.
    this.stashes = 'ok' in reply ? parseStashes(reply.ok) : [];
    this.draw();
  }

  private draw(): void {
    const { frame, list, report, stashes, title } = this;
    // keep reads this flag back, so it is the one place that decides whether saving is allowed.
    this.save.disabled = frame.busy || changeCount(report) === 0;
    title.textContent = stashes.length > 0 ? t('Guardados') : t('Nada guardado.');
    list.hidden = stashes.length === 0;
    list.replaceChildren(...stashes.map((stash) => this.row(stash)));
  }

  private row({ date, message, ref }: GitStash): HTMLElement {
    const el = h('div', 'stash-row');
    const text = h('div', 'stash-text');
    const name = h('div', 'cut', message);
    name.title = message;
    const where = h('div', 'kest-note');
    const when = relativeTime(date);
    // An empty time appends an empty string, so no lone dot follows the ref.
    where.append(h('code', '', ref), when && ` · ${when}`);
    text.append(name, where);
    const act = (label: string, kind: 'stashApply' | 'stashPop' | 'stashDrop') => {
      const run = () => void this.use(kind, ref).catch(reportError);
      const press = button(label, kind === 'stashDrop' ? 'small ghost destructive' : 'small secondary', run, kind);
      press.ariaLabel = `${label} ${ref}`;
      // Read once for each row built; a change of the busy state needs another draw to reach the
      // buttons.
      press.disabled = this.frame.busy;
      return press;
    };
    el.append(
      text,
      act(t('Aplicar'), 'stashApply'),
      act(t('Aplicar e apagar'), 'stashPop'),
      act(t('Apagar'), 'stashDrop'),
    );
    return el;
  }

  private async use(kind: 'stashApply' | 'stashPop' | 'stashDrop', ref: string): Promise<void> {
    // When the action did not go through, the sheet stays open with its list as it was.
    if (!(await this.frame.run({ kind, ref }))) return;
    // Git numbers stashes by position: once stash@{1} is dropped, the former stash@{2} takes that
    // name. The rows hold refs from the last load, so they must be loaded again before the next
    // press.
    if (kind === 'stashDrop') await this.load();
    else this.frame.sheet.close();
  }

  private keep(): void {
    // A submit need not come from the button, so its disabled state has to be checked here too.
    if (this.save.disabled) return;
    const done = this.frame.run({ kind: 'stashSave', message: this.message.value.trim() });
    void done.then((saved) => saved && this.frame.sheet.close()).catch(reportError);
  }
}
