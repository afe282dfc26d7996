/*
 * Lets the person pick changed files, write or request a message, and commit, with a push after it
 * if wanted. The rows hold the ticks and the text box holds the message; draw() derives the
 * buttons, the count and the kept message from them, so whatever changes either must end in
 * draw(). The sheet opens at once, and sizes and line counts follow when the engine replies.
 * Sending goes through the frame, which shows a failure and leaves the sheet open.
 */
import { byteCount } from '../../shared/byte-count.ts';
import { openConflicts, parseCommitRows, type GitReport, type GitWriter } from '../../shared/git.ts';
import { report as reportError } from '../../shared/report.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { claim, h, listen } from '../ui/element.ts';
import { button, textArea } from '../ui/forms.ts';
import { CommitRow } from './commit-row.ts';
import { GitSheet, repositoryPlace, type GitSheetContext } from './git-sheet.ts';
import { filesWord } from './git-texts.ts';
import { suggest, SuggestedText, Suggestion } from './suggestion.ts';

/** What changed, which of it goes into the commit, and its message. */
export async function openCommitSheet(context: GitSheetContext): Promise<void> {
  const report = context.report();
  if (report) await new CommitSheet(context, report).open();
}

/**
 * Messages of sheets that were closed without a commit, for instance to mend what a hook has refused. Each belongs to the
 * commit that it was to follow.
 */
const unsent = new Map<string, string>();

class CommitSheet {
  private readonly context: GitSheetContext;
  private readonly report: GitReport;
  private readonly rows: readonly CommitRow[];
  private readonly frame: GitSheet;
  private readonly text: SuggestedText;
  private readonly count = h('span', 'kest-label');
  private readonly all = button('', 'small ghost', () => this.toggleAll(), 'toggle-all');
  private readonly commit = button('Commit', 'secondary', () => this.send(false), 'commit');
  private readonly push = button(t('Commit e Push'), 'primary primary-action', () => this.send(true), 'commit-push');
  /** Files that still hold conflicts. */
  private readonly problem: string | null;
  /** Under which the message is kept. */
  private readonly place: string;

  constructor(context: GitSheetContext, report: GitReport) {
    this.context = context;
    this.report = report;
    const { merging, status } = report;
    const { changes, renamedFrom } = status;
    this.rows = Object.keys(changes)
      .filter((path) => changes[path] !== 'ignored')
      .toSorted((one, other) => (one < other ? -1 : 1))
      .map((path) => {
        const change = changes[path]!;
        // During a merge only untracked files can be left out.
        const locked = merging !== null && change !== 'untracked'; // git takes them all into the merge
        // Looks at own properties only, so that a file named “constructor” does not get something
        // inherited as its old name.
        const old = Object.hasOwn(renamedFrom, path) ? renamedFrom[path] : undefined;
        return new CommitRow({ path, change, locked, old }, () => this.draw());
      });
    const open = openConflicts(report).length; // a stash that came back leaves some too
    const problem =
      merging === null
        ? t('Ainda há conflito em %lld %@: resolva antes do commit.', open, filesWord(open))
        : t('Ainda há conflito em %lld %@: resolva antes de concluir o merge.', open, filesWord(open));
    this.problem = open > 0 ? problem : null;

    this.frame = new GitSheet(context, {
      icon: 'commit',
      title: merging === null ? t('Commit em %@', this.branch) : t('Concluir o merge de %@', merging),
      subtitle: repositoryPlace(context, report),
      width: 600,
      name: 'git-commit',
      redraw: () => this.draw(),
    });
    // The commit id is part of the key, so once another commit is made a kept message no longer
    // turns up. JSON keeps the fields apart.
    this.place = JSON.stringify([context.target, report.top, status.oid, merging]);
    // A kept empty text wins over the default, so a merge message that the person has deleted
    // stays deleted.
    const value = unsent.get(this.place) ?? (merging === null ? '' : `Merge da branch ${merging}`);
    const box = textArea({ rows: 3, name: 'message', value });
    const suggestion = new Suggestion(
      context,
      (writer) => this.suggest(writer),
      (text) => {
        box.value = text;
        this.draw();
      },
    );
    this.text = new SuggestedText(t('Mensagem do commit'), box, suggestion);
    this.build();
  }

  private get branch(): string {
    return this.report.status.branch ?? 'HEAD';
  }

  private get checked(): readonly CommitRow[] {
    return this.rows.filter(({ checked }) => checked);
  }

  /**
   * A rename needs both sides: a.ts renamed to b.ts gives b.ts and a.ts, so that the old path's
   * removal is committed along with the new file.
   */
  private get paths(): string[] {
    return this.checked.flatMap(({ path, old }) => (old === undefined ? [path] : [path, old]));
  }

  private build(): void {
    const { frame, report, text } = this;
    const head = h('div', 'git-text-head');
    head.append(this.count, ...(report.merging === null ? [this.all] : []));
    const list = h('div', 'git-list commit-rows');
    list.append(...this.rows.map(({ el }) => el));
    const changes = h('div', 'kest-field');
    changes.append(head, list);
    frame.fill(changes, text.el);
    frame.fail(this.problem);

    const { ahead, upstream } = report.status;
    if (upstream !== null && ahead > 0) {
      const waiting = ahead === 1 ? t('commit seu ainda não foi enviado') : t('commits seus ainda não foram enviados');
      frame.sheet.footerLeft.append(h('span', 'kest-note', `↑${t('%lld %@.', ahead, waiting)}`));
    }
    frame.sheet.footerRight.append(this.commit, this.push);
    listen(text.box, 'input', () => this.draw());
    // Listens on the whole sheet, so Ctrl+Enter or Cmd+Enter works from the rows as well as from
    // the text box. It pushes too, unless the push button is hidden.
    listen(frame.sheet.el, 'keydown', (event) => {
      if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
      claim(event);
      this.send(!this.push.hidden);
    });
    this.draw();
  }

  async open(): Promise<void> {
    const { context, frame, report, rows } = this;
    frame.sheet.open(this.text.box);
    // A deleted file has no content left to measure.
    const paths = rows.filter(({ change }) => change !== 'deleted').map(({ path }) => path);
    const reply = await context.request('git.commitRows', { target: context.target, top: report.top, paths });
    // Without the measurements the sheet still works: the rows keep their ticks and both buttons
    // stay.
    if ('err' in reply) return;
    const { counts, remote, sizes } = parseCommitRows(reply.ok);
    if (!remote) this.commitAlone();
    for (const row of rows)
      row.measured(counts[row.path], sizes[row.path], (size) => byteCount(size, currentLanguage()));
    this.draw();
  }

  /** There is nowhere to push to. */
  private commitAlone(): void {
    // The keyboard shortcut reads this flag as well, so it then commits without pushing. The
    // remaining button takes over the look of the main one.
    this.push.hidden = true;
    this.commit.className = this.push.className;
  }

  /**
   * The single condition for both buttons and for submit(). A message of nothing but spaces counts
   * as empty.
   */
  private get possible(): boolean {
    const { checked, frame, problem, text } = this;
    return !frame.busy && problem === null && checked.length > 0 && text.box.value.trim() !== '';
  }

  private draw(): void {
    const { checked, frame, rows, text } = this;
    // Each redraw keeps the text, so closing the sheet needs no saving step of its own.
    unsent.set(this.place, text.box.value);
    this.count.textContent = t('Mudanças · %lld de %lld marcadas', checked.length, rows.length);
    this.all.textContent = checked.length === rows.length ? t('Desmarcar todas') : t('Marcar todas');
    this.commit.disabled = this.push.disabled = !this.possible;
    for (const row of rows) row.setBusy(frame.busy);
    text.suggestion.setDisabled(checked.length === 0);
  }

  /**
   * Clears the ticks only when all rows have one: with 2 of 5 ticked, it ticks all 5. The rows
   * then count as decided, so measurements that come later do not untick big files.
   */
  private toggleAll(): void {
    const on = this.checked.length < this.rows.length;
    for (const row of this.rows) row.decide(on);
    this.draw();
  }

  /**
   * Untracked files appear in both lists, in paths like the other ticked files and in new on their
   * own.
   */
  private suggest(writer: GitWriter | null): Promise<string> {
    const added = this.checked.filter(({ change }) => change === 'untracked').map(({ path }) => path);
    return suggest(this.context, { kind: 'commit', branch: this.branch, paths: this.paths, new: added }, writer);
  }

  private send(push: boolean): void {
    this.submit(push).catch(reportError);
  }

  private async submit(push: boolean): Promise<void> {
    if (!this.possible) return;
    // The paths are read before the wait, so the commit takes the rows as they were ticked at the
    // moment of sending.
    const { frame, paths, report, text } = this;
    const message = text.box.value.trim();
    if (!(await frame.run({ kind: 'commit', paths, message, all: report.merging !== null }))) return;
    // Must come after run(): the frame redraws when its busy state ends, and draw() would store
    // the message again.
    unsent.delete(this.place);
    frame.sheet.close(); // the commit is made, whatever becomes of the push
    if (push) this.context.push();
  }
}
