/*
 * Takes a git action to the engine and brings its result back to the tree. `run` shows a failure
 * in the window, while a sheet acts through `context` and gets the failure as text. Both go
 * through `perform`, which keeps `card.gitBusy` set from the request until the listing has been
 * refreshed, and only then words the toast or the notice from the new report.
 */
import { conflictsOf, parseGitRun, type GitRun } from '../../shared/git.ts';
import type { GitAction } from '../../shared/git-actions.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { report } from '../../shared/report.ts';
import { parsed, saidText } from '../base/engine-text.ts';
import { t } from '../base/i18n.ts';
import type { GitNotice } from '../git/git-error.ts';
import type { GitSheetContext } from '../git/git-sheet.ts';
import { busyText, explain, failureTitle, filesWord, successText } from '../git/git-texts.ts';
import type { FileTreeCard } from './card.ts';
import { confirmAbort } from './operations/file-questions.ts';

export interface GitActionResult {
  readonly ok: boolean;
  readonly output: string;
  /** Of a failure that the person has not seen yet. */
  readonly notice?: GitNotice;
}

/** Runs git in the repository of a tree: one action at a time, which is over once the tree shows what came of it. */
export class GitRunner {
  private readonly card: FileTreeCard;

  constructor(card: FileTreeCard) {
    this.card = card;
  }

  get busy(): boolean {
    return this.card.gitBusy !== null;
  }

  /** A failure shows in the window's notice. */
  async run(action: GitAction): Promise<void> {
    // The question comes before `perform`, so the card is not busy while it is open; `perform`
    // makes its own checks after the answer.
    if (action.kind === 'abortMerge' && !(await confirmAbort(this.card.model.git?.merging ?? ''))) return;
    const { notice } = await this.perform(action);
    if (notice) this.card.host.showGitError(notice);
  }

  async perform(action: GitAction): Promise<GitActionResult> {
    const { card } = this;
    const { host, listing, model, spec, stats } = card;
    const { git } = model;
    // Refused without a notice, so `run` stays silent and a sheet gets its general text. Nothing
    // is awaited between this check and `setBusy`, so two calls cannot both pass.
    if (!git || this.busy) return { ok: false, output: '' };
    // Taken before the request, because the refresh can replace `model.git` and the success text
    // needs both states.
    const { top, status: before } = git;
    const { target } = spec;
    this.setBusy(busyText(action));
    let run: GitRun;
    let isLost = false;
    try {
      const reply = await host.request('git.run', { target, top, action });
      // After a lost link or a timeout nobody knows whether git finished, so the explanation
      // differs from that of a plain failure.
      isLost = 'err' in reply && ['lost', 'timeout'].includes(reply.err.code);
      run = read(reply);
      const { ok, output } = run;
      stats.gitRuns.push({ action: action.kind, ok, output });
      // Awaited while still busy, so that the status read below is normally the one after the
      // action. The wait is bounded: rows held for long do not block it forever.
      await listing.refreshNow();
    } finally {
      this.setBusy(null);
    }
    const { ok, output, conflicts } = run;
    const said = run.said?.map(saidText).join(' ') ?? '';
    const after = model.git?.status ?? null;
    // A pull counts as a merge only if the refreshed report says that one is in progress.
    const merges = action.kind === 'merge' || (action.kind === 'pull' && Boolean(model.git?.merging));
    if (ok) host.toast([successText(action, before, after, output, run.said?.length), said].join(' ').trim());
    else if (merges && conflicts) {
      const count = after ? conflictsOf(after).length : 0;
      const text = 'Merge com conflito em %lld %@: resolva os vermelhos (ou peça a um agente) e conclua.';
      host.toast(t(text, count, filesWord(count)));
    } else {
      const title = `${failureTitle(action)} · ${host.machineName(target)}`;
      const explanation = isLost
        ? t('O git pode ter continuado sozinho: confira antes de tentar de novo.')
        : explain(output, action);
      const notice = { title, output: output || said, explanation, target, folder: top };
      return { ok, output: isLost ? explanation : notice.output, notice }; // "try again" alone could do it twice
    }
    // A merge stopped by conflicts ends here too: its toast has told the person, so the caller
    // gets `ok: true` and no notice.
    return { ok: true, output };
  }

  private setBusy(text: string | null): void {
    this.card.gitBusy = text;
    this.card.showGit();
  }

  concludeMerge(): void {
    const { git } = this.card.model;
    if (git) void this.run({ kind: 'concludeMerge', resolved: conflictsOf(git.status) }).catch(report);
  }

  /** What a git sheet gets. */
  get context(): GitSheetContext {
    const { host, model, spec } = this.card;
    const { target } = spec;
    return {
      // A function, so an open sheet reads the current report at each call.
      report: () => model.git,
      target,
      machine: host.machineName(target),
      request: host.request,
      tasks: host.tasksAgent(),
      run: async (action) => {
        const { ok, output } = await this.perform(action);
        return ok ? null : output || t('O git recusou.');
      },
      push: () => void this.run({ kind: 'push' }).catch(report),
    };
  }
}

function read(reply: EngineReply): GitRun {
  const answer = parsed(reply, parseGitRun);
  return 'err' in answer ? { ok: false, output: answer.err.msg, conflicts: false } : answer.ok;
}
