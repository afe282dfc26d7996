// What the window asks of git, here and on servers.
import { parseGitAction } from '../../shared/git-actions.ts';
import { parseWriter, type GitRun, type GitWriter } from '../../shared/git.ts';
import { oneOf, optional, recordOf } from '../../shared/record.ts';
import { machineKey, parseTarget, type Target } from '../../shared/target.ts';
import { bool, obj, optStr, str, strings } from '../../shared/validate.ts';
import type { TasksAgent } from '../agents/tasks-agent.ts';
import { mustBeAbsolute, type Disks } from '../files/disks.ts';
import type { Disk } from '../files/disk.ts';
import { Turns } from '../gate.ts';
import { method, noParams, params, type EngineArea } from '../method.ts';
import { GitActions } from './actions.ts';
import { fileDiff } from './diff.ts';
import { Git } from './git.ts';
import { branches, commitRows, mergeCount, stashes } from './lists.ts';
import { suggestion, type CommitText, type MergeText } from './suggestions.ts';

/**
 * Spread into each parser that names a repository. Here top has to be no more than a string; open
 * checks that it is absolute, since that depends on the disk.
 */
const WHERE = { target: parseTarget, top: str };

interface Where {
  readonly target: Target;
  readonly top: string;
}

const TEXTS = {
  commit: recordOf({ ...WHERE, branch: str, paths: strings, new: strings, writer: optional(parseWriter) }),
  merge: recordOf({ ...WHERE, from: str, into: str, writer: optional(parseWriter) }),
};

/**
 * Reads kind first, because it chooses which parser goes over the same value again: 'merge' asks
 * for from and into, 'commit' for branch, paths and new. The records do not list kind, so it is
 * put back by hand, and the cast ties it to its fields for the compiler.
 */
function parseWanted(value: unknown): Where & (CommitText | MergeText) {
  const kind = oneOf('commit', 'merge')(obj(value, 'params').kind, 'params.kind');
  return { kind, ...TEXTS[kind](value, 'params') } as Where & (CommitText | MergeText);
}

export interface GitAreaOptions {
  readonly disks: Disks;
  /** Writes texts. */
  readonly tasks: Pick<TasksAgent, 'ask' | 'writers'>;
}

export function gitArea({ disks, tasks }: GitAreaOptions): EngineArea {
  // Only git.run takes a turn, under the key of machine and top. The reading methods go ahead
  // without one.
  const turns = new Turns();
  // For each repository, the commit behind each stash ref as last listed. Refs move: after a new
  // stash, stash@{0} means another one, and the commit tells which was meant.
  const seen = new Map<string, ReadonlyMap<string, string>>();
  const keyOf = ({ target, top }: Where): string => `${machineKey(target)} ${top}`;
  const open = async ({ target, top }: Where): Promise<{ disk: Disk; git: Git }> => {
    const disk = await disks.of(target);
    return { disk, git: new Git(disk.programs, mustBeAbsolute(disk, top)) };
  };
  let looking: Promise<readonly GitWriter[]> | null = null; // it starts the person's shell
  // Calls that come while a search is under way share its promise. It is cleared on success and on
  // failure alike, so a later call looks again and no failure is kept.
  const writers = () => (looking ??= tasks.writers().finally(() => (looking = null)));
  return {
    methods: {
      'git.run': method(params({ ...WHERE, action: parseGitAction }), async ({ action, ...where }): Promise<GitRun> => {
        const { disk, git } = await open(where);
        const key = keyOf(where);
        // The stashes are looked up inside the callback, when the turn comes, so a listing that
        // finished during the wait counts. Without any listing this is undefined.
        return turns.take(key, () => new GitActions(disk, git.top, action, seen.get(key)).run(action));
      }),
      'git.diff': method(
        params({ ...WHERE, path: str, renamedFrom: optStr, hasCommits: bool }),
        async ({ target, top, ...request }) => fileDiff((await open({ target, top })).git, request),
      ),
      'git.branches': method(params(WHERE), async (where) => ({ branches: await branches((await open(where)).git) })),
      'git.stashes': method(params(WHERE), async (where) => {
        const found = await stashes((await open(where)).git);
        // Replaces the whole map, so refs of an older listing do not linger. The commits stay
        // here, and the answer leaves them out.
        seen.set(keyOf(where), new Map(found.map(({ ref, commit }) => [ref, commit])));
        return { stashes: found.map(({ ref, message, date }) => ({ ref, message, date })) };
      }),
      'git.commitRows': method(params({ ...WHERE, paths: strings }), async ({ paths, ...where }) => {
        const { disk, git } = await open(where);
        return commitRows(git, disk, paths);
      }),
      'git.mergeCount': method(params({ ...WHERE, from: str, into: str }), async ({ from, into, ...where }) => ({
        count: await mergeCount((await open(where)).git, from, into),
      })),
      'git.writers': method(noParams, async () => ({ writers: await writers() })),
      'git.suggest': method(parseWanted, async ({ target, top, ...wanted }) => {
        const { disk, git } = await open({ target, top });
        const { answer, agent } = await suggestion(disk, git.top, wanted, tasks);
        return { text: answer, agent };
      }),
    },
  };
}
