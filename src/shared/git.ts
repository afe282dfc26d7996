// What the engine tells of a repository. Its paths are relative to the repository's top folder and always use "/"; the top
// itself is the empty path.

import { ifAbsent, keyed, recordOf, withDefault, wordOf, type Parser } from './record.ts';
import { bool, num, obj, optStr, str, strings } from './validate.ts';

export * from './git-lists.ts';

const CHANGES = ['untracked', 'added', 'deleted', 'renamed', 'conflicted', 'ignored', 'modified'] as const;

export type GitChange = (typeof CHANGES)[number];

type Changes = Readonly<Record<string, GitChange>>;

export interface GitStatus {
  /** null: no branch is checked out. */
  readonly branch: string | null;
  /** null: there is no commit yet. */
  readonly oid: string | null;
  readonly upstream: string | null;
  /** Commits that are not there yet. */
  readonly ahead: number;
  /** Commits that are not here yet. */
  readonly behind: number;
  readonly changes: Changes;
  /** The old path of each renamed one. */
  readonly renamedFrom: Readonly<Record<string, string>>;
  /** Submodules with changes of their own, which no commit here takes along. */
  readonly modules: readonly string[];
  readonly staged: readonly string[];
  readonly ignoredFiles: readonly string[];
  readonly ignoredFolders: readonly string[];
  /** What each folder shows of what it holds. */
  readonly folders: Changes;
}

export interface GitReport {
  /** The repository's folder, in the form of its machine. */
  readonly top: string;
  /** From there to the asked folder: empty, or ending in "/". */
  readonly prefix: string;
  /** The branch that comes in while a merge is under way. */
  readonly merging: string | null;
  /** Conflicted files that still hold conflict markers, or for which somebody has to choose a side. */
  readonly marked: readonly string[];
  readonly stashes: number;
  readonly hasRemote: boolean;
  readonly status: GitStatus;
}

/** The folders that hold a path, the nearest first; not the top. */
function* above(path: string): Generator<string> {
  for (let end = path.lastIndexOf('/'); end > 0; end = path.lastIndexOf('/', end - 1)) yield path.slice(0, end);
}

/** Every folder above a change shows it, and a conflict before anything else. So does a changed submodule. */
export function foldersOf(changes: Changes, modules: readonly string[] = []): Changes {
  const folders = Object.create(null) as Record<string, GitChange>;
  const inside = modules.map((module): [string, GitChange] => [`${module}/.`, 'modified']);
  for (const [path, change] of [...Object.entries(changes), ...inside]) {
    for (const folder of above(path.endsWith('/') ? path.slice(0, -1) : path)) {
      if (folders[folder] === 'conflicted') break;
      folders[folder] = change === 'conflicted' ? change : 'modified';
    }
  }
  return folders;
}

type Ignored = Pick<GitStatus, 'ignoredFiles' | 'ignoredFolders'>;
const ignoredSets = new WeakMap<Ignored, { files: ReadonlySet<string>; folders: ReadonlySet<string> }>();

/** A tree asks this for each of its rows. */
export function isIgnored(status: Ignored, path: string): boolean {
  let sets = ignoredSets.get(status);
  if (!sets) {
    sets = { files: new Set(status.ignoredFiles), folders: new Set(status.ignoredFolders) };
    ignoredSets.set(status, sets);
  }
  const { files, folders } = sets;
  if (files.has(path) || folders.has(path)) return true;
  for (const folder of above(path)) if (folders.has(folder)) return true;
  return false;
}

const at = (changes: Changes, path: string): GitChange | undefined =>
  Object.hasOwn(changes, path) ? changes[path] : undefined;

export function fileChange(status: GitStatus, path: string): GitChange | null {
  return at(status.changes, path) ?? (isIgnored(status, path) ? 'ignored' : null);
}

export function folderChange(status: GitStatus, path: string): GitChange | null {
  return at(status.folders, path) ?? fileChange(status, path);
}

export function conflictsOf({ changes }: Pick<GitStatus, 'changes'>): string[] {
  return Object.keys(changes)
    .filter((path) => changes[path] === 'conflicted')
    .toSorted();
}

/** A merge can be concluded when there are none left. */
export function openConflicts({ status, marked }: GitReport): string[] {
  return conflictsOf(status).filter((path) => marked.includes(path));
}

const LETTERS: Readonly<Record<GitChange, string>> = {
  modified: 'M',
  added: 'A',
  deleted: 'D',
  renamed: 'R',
  untracked: 'U',
  conflicted: 'C',
  ignored: '',
};

export const changeLetter = (change: GitChange): string => LETTERS[change];

const count = ifAbsent(num, 0);
const parseChanges = keyed(wordOf(...CHANGES));

function parseStatus(value: unknown, path: string): GitStatus {
  const status = obj(value, path);
  const changes = parseChanges(status.changes, `${path}.changes`);
  const modules = strings(status.modules, `${path}.modules`);
  return {
    branch: optStr(status.branch, `${path}.branch`),
    oid: optStr(status.oid, `${path}.oid`),
    upstream: optStr(status.upstream, `${path}.upstream`),
    ahead: count(status.ahead, `${path}.ahead`),
    behind: count(status.behind, `${path}.behind`),
    changes,
    renamedFrom: keyed(str)(status.renamedFrom, `${path}.renamedFrom`),
    modules,
    staged: strings(status.staged, `${path}.staged`),
    ignoredFiles: strings(status.ignoredFiles, `${path}.ignoredFiles`),
    ignoredFolders: strings(status.ignoredFolders, `${path}.ignoredFolders`),
    folders: status.folders == null ? foldersOf(changes, modules) : parseChanges(status.folders, `${path}.folders`),
  };
}

export const parseReport: Parser<GitReport> = recordOf({
  top: str,
  prefix: withDefault(str, ''),
  merging: optStr,
  marked: strings,
  stashes: withDefault(num, 0),
  hasRemote: withDefault(bool, true),
  status: parseStatus,
});

export const parseGitReport = (value: unknown, path = 'git'): GitReport => parseReport(value, path);
