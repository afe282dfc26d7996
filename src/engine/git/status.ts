// Reads what `git status` prints in its second porcelain format, with a zero byte behind each path.
import type { GitChange, GitStatus } from '../../shared/git.ts';
import { STAGE } from '../files/stage.ts';
import { zeroSeparated } from '../path-bytes.ts';
import { Pauses } from '../pauses.ts';

/** Files of submodules would be compared with those ones' own settings: see `modules.ts`. */
export const STATUS = [
  ...['-c', 'status.relativePaths=false', '-c', 'core.quotePath=false'],
  ...['status', '--porcelain=v2', '--branch', '-z', '--untracked-files=all', '--ignored=matching'],
  '--ignore-submodules=dirty',
];

/** The window works out `folders` itself. */
export type PlainStatus = Omit<GitStatus, 'folders' | 'modules'>;

/** A report must fit into one frame; whoever has more new files than this has forgotten to have them ignored. */
const MOST_LOOSE = 60_000;

const PIECE = 1000;

/** git's letters for a change since the last commit, and for one since then; null when nothing has come of both. */
function changeOf(index: string, disk: string): GitChange | null {
  const isNew = /[ARC]/.test(index);
  if (disk === 'D') return isNew ? null : 'deleted';
  if (index === 'D' && disk === '.') return 'deleted';
  if (index === 'R' || disk === 'R') return 'renamed';
  return isNew || /[AC]/.test(disk) ? 'added' : 'modified';
}

/** What comes behind so many fields. */
function behind(record: string, fields: number): string {
  let at = 0;
  for (let field = 0; field < fields; field++) at = record.indexOf(' ', at) + 1;
  return record.slice(at);
}

class StatusReader {
  readonly changes = Object.create(null) as Record<string, GitChange>;
  readonly renamedFrom = Object.create(null) as Record<string, string>;
  readonly staged: string[] = [];
  readonly ignoredFiles: string[] = [];
  readonly ignoredFolders: string[] = [];
  readonly head = new Map<string, string>();
  private loose = 0;

  read(record: string, next: () => string): void {
    switch (record[0]) {
      case '#': {
        const [, name, value] = /^# (\S+) (.*)$/s.exec(record) ?? [];
        if (name) this.head.set(name, value!);
        return;
      }
      case '1':
        return this.change(record, behind(record, 8), null);
      case '2':
        return this.change(record, behind(record, 9), next());
      case 'u':
        this.changes[behind(record, 10)] = 'conflicted';
        return;
      case '?':
      case '!':
        if (this.loose++ < MOST_LOOSE) this.untracked(record[0] === '!', record.slice(2));
    }
  }

  private change(record: string, path: string, old: string | null): void {
    const [index, disk] = [record[2]!, record[3]!];
    if (index !== '.') this.staged.push(path);
    const change = changeOf(index, disk);
    if (change) this.changes[path] = change;
    if (old === null || (index !== 'R' && disk !== 'R')) return;
    if (change) this.renamedFrom[path] = old;
    else this.changes[old] = 'deleted'; // its new place is gone too
  }

  private untracked(isIgnored: boolean, path: string): void {
    if (path.startsWith(STAGE) || path.includes(`/${STAGE}`)) return; // half a copy is nothing to commit
    if (!isIgnored) {
      // taken out of the index, but still there: against the last commit it has only changed
      this.changes[path] = this.changes[path] === 'deleted' ? 'modified' : 'untracked';
    } else if (path.endsWith('/')) this.ignoredFolders.push(path.slice(0, -1));
    else this.ignoredFiles.push(path);
  }
}

/** null: git did not print a status. */
export async function parseStatus(printed: Buffer): Promise<PlainStatus | null> {
  const records = zeroSeparated(printed);
  const reader = new StatusReader();
  const pauses = new Pauses();
  for (let at = 0; at < records.length; at++) {
    if (records[at]) reader.read(records[at]!, () => records[++at] ?? '');
    if (at % PIECE === 0) await pauses.pause();
  }
  const { head, changes, renamedFrom, staged, ignoredFiles, ignoredFolders } = reader;
  const [oid, branch] = [head.get('branch.oid'), head.get('branch.head')];
  if (oid === undefined) return null;
  const [, ahead = 0, behindBy = 0] = /^\+(\d+) -(\d+)$/.exec(head.get('branch.ab') ?? '') ?? [];
  return {
    branch: branch === undefined || branch === '(detached)' ? null : branch,
    oid: oid === '(initial)' ? null : oid,
    upstream: head.get('branch.upstream') ?? null,
    ahead: Number(ahead),
    behind: Number(behindBy),
    ...{ changes, renamedFrom, staged, ignoredFiles, ignoredFolders },
  };
}
