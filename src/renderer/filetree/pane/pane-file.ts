// One reading of the open file: what git says of it, and the record that its page shows.

import { FilePath } from '../../../shared/file-paths.ts';
import type { ViewerContent } from '../../../shared/files.ts';
import { changeLetter, parseDiff, type FileDiff, type GitChange, type GitReport } from '../../../shared/git.ts';
import { report } from '../../../shared/report.ts';
import type { PaneConflict, PaneFile } from '../../../shared/viewer.ts';
import { t } from '../../base/i18n.ts';
import { changeWords } from '../../git/change-words.ts';
import { shownContent } from '../../viewer/shown-content.ts';
import type { FileTreeCard } from '../card.ts';
import type { TreeModel } from '../model.ts';
import { allAdded } from './all-added.ts';
import { findConflicts, type ConflictMark } from './conflicts.ts';

/** What git knows of a file, as a text to be compared: when it changes, the file shows anew. */
export function gitKey(git: GitReport | null, repoPath: string | null): string | null {
  // Null stands for a tree without git or a path outside the repository. `PaneReading.read` skips
  // showing again only for a key that is not null, so such a file shows anew at each completed
  // reading.
  if (!git || repoPath === null) return null;
  const { changes, oid } = git.status;
  // `Object.hasOwn` keeps a path such as `constructor` from finding an inherited property; `-`
  // stands for a file without a change.
  const change = Object.hasOwn(changes, repoPath) ? changes[repoPath] : '-';
  // An unchanged file in a repository with no commits and no merge gives `-|||false`. A new commit
  // changes `oid`, so the file is shown anew even when its own change stays the same.
  return [change, oid ?? '', git.merging ?? '', git.marked.includes(repoPath)].join('|');
}

export interface GitView {
  /** As the tree's row shows it. */
  readonly change: GitChange | null;
  readonly untracked: boolean;
  readonly diff: FileDiff | null;
  readonly conflicts: readonly ConflictMark[];
}

/** A pull names the side that comes in by its commit. */
const COMMIT = /^[\da-f]{40,}$/;

const NO_GIT: GitView = { change: null, untracked: false, diff: null, conflicts: [] };

function shownChange(model: TreeModel, path: string, raw: GitChange | null): GitChange | null {
  // Ghosts are looked through first, so one with this path wins over a listed item. Without
  // either, the change that git reports stands.
  const ghost = [...model.ghosts.values()].flat().find(({ entry }) => entry.path === path);
  const item = ghost ?? model.items.get(path);
  return item ? model.change(item) : raw;
}

/** A diff that does not come, or cannot be understood, is left out. */
export async function readGit(
  { host, model, spec }: FileTreeCard,
  path: string,
  content: ViewerContent,
): Promise<GitView> {
  const { git } = model;
  const repoPath = model.repoPath(path);
  if (!git || repoPath === null) return NO_GIT;
  const { changes, oid, renamedFrom } = git.status;
  const raw = Object.hasOwn(changes, repoPath) ? changes[repoPath]! : null;
  const { kind, text } = content;
  // A file that is missing and has no change in git gets no mark, whatever the tree's row still
  // says.
  const change = kind === 'missing' && raw === null ? null : shownChange(model, path, raw);
  // No diff is asked for here, but the change of the row is kept.
  if (raw === null || raw === 'ignored') return { ...NO_GIT, change };
  const conflicts = raw === 'conflicted' ? conflictsIn(content, git, repoPath) : [];
  if (raw === 'untracked') {
    return { change, conflicts, untracked: true, diff: text === undefined ? null : allAdded(text) };
  }
  const reply = await host.request('git.diff', {
    target: spec.target,
    top: git.top,
    path: repoPath,
    renamedFrom: (raw === 'renamed' && renamedFrom[repoPath]) || null,
    hasCommits: oid !== null,
  });
  return { change, conflicts, untracked: false, diff: 'ok' in reply ? readDiff(reply.ok) : null };
}

/** What is no text is one conflict as a whole: it has no lines. */
function conflictsIn({ text }: ViewerContent, { marked, merging }: GitReport, path: string): ConflictMark[] {
  if (text !== undefined) return findConflicts(text);
  const whole = { start: 1, separator: 0, end: 0, ours: 'HEAD', theirs: merging ?? t('outra branch') };
  // A file without text counts as in conflict only while git lists it among the marked ones.
  return marked.includes(path) ? [whole] : [];
}

function readDiff(answer: unknown): FileDiff | null {
  try {
    return parseDiff(answer);
  } catch (error) {
    // A diff that cannot be parsed is reported and dropped, so the file itself still shows.
    report(error);
    return null;
  }
}

export interface Shown {
  readonly path: string;
  readonly content: ViewerContent;
  readonly git: GitView;
  readonly keepPosition: boolean;
  /** The page has this very text. */
  readonly unchanged: boolean;
}

export async function paneFile(card: FileTreeCard, shown: Shown): Promise<PaneFile> {
  const { content, path, unchanged } = shown;
  const { host, id, model, spec } = card;
  const name = FilePath.name(path);
  // Outside a repository the path within the tree is used, and the bare name when that is empty.
  const relative = model.repoPath(path) ?? (model.relative(path) || name);
  // `src/a.ts` gives `src`, which becomes `dir`; `a.ts` gives `.`, which leaves `dir` empty.
  const folder = relative.includes('/') ? FilePath.parent(relative) : '.';
  return {
    ...(await shownContent(content, path, unchanged)),
    name,
    relative,
    dir: folder === '.' || folder === name ? '' : folder,
    mode: spec.showsDiff ? 'diff' : 'file',
    keepPosition: shown.keepPosition,
    agents: host.askable(id),
    branch: model.git?.status.branch ?? 'HEAD',
    ...gitFields(shown, relative, model.git),
  };
}

function gitFields({ git }: Shown, relative: string, report: GitReport | null): Partial<PaneFile> {
  const { change, conflicts, diff, untracked } = git;
  const shown = change !== null && change !== 'ignored';
  // Spreading false or null adds nothing, so a field that does not apply is absent. A diff without
  // hunks counts only when it is binary.
  return {
    ...(shown && { change, letter: changeLetter(change), changeWords: changeWords(change) }),
    ...(diff &&
      (diff.hunks.length > 0 || diff.binary) && {
        diff,
        diffCommand: untracked ? t('arquivo novo, fora do git') : `git diff HEAD -- ${relative}`,
      }),
    ...(conflicts.length > 0 && { conflicts: conflicts.map((mark) => labelled(mark, report)) }),
  };
}

function labelled({ ours, theirs, ...lines }: ConflictMark, report: GitReport | null): PaneConflict {
  const branch = report?.status.branch;
  // A commit of 40 or more hex digits shows as the report's `merging`, or else as its first seven
  // digits; another name stays as the marker has it.
  const entering = COMMIT.test(theirs) ? (report?.merging ?? theirs.slice(0, 7)) : theirs;
  return {
    ...lines,
    oursLabel: branch ? t('o seu (%@)', branch) : ours,
    theirsLabel: t('o que entra (%@)', entering),
  };
}
