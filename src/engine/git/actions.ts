// Carries out what a person wants git to do, one thing at a time in each repository.
import type { GitAction, GitActionOf } from '../../shared/git-actions.ts';
import { isNetwork } from '../../shared/git-actions.ts';
import type { GitRun } from '../../shared/git.ts';
import { reasonOf } from '../../shared/protocol.ts';
import type { Said } from '../../shared/said.ts';
import type { Output } from '../child-output.ts';
import type { Disk } from '../files/disk.ts';
import { refused } from '../files/problems.ts';
import { writeText } from '../files/text-format.ts';
import { EngineError } from '../method.ts';
import { fromBytes, zeroEnded, zeroSeparated } from '../path-bytes.ts';
import type { RunOptions } from '../programs.ts';
import { committed, discard } from './discard.ts';
import { checkedName, checkedPath, Git, MODULE } from './git.ts';
import { keptSide } from './kept-side.ts';
import { withOwnIndex } from './own-index.ts';

const LONG_PATIENCE = 10 * 60_000;
const PATIENCE = 2 * 60_000;

/** Behind the sign for comments, which the person may have chosen; maybe below a line that says where to cut. */
const CONFLICT_NOTES = /\n+([^\s\w]+) (?:-+ >8 -+\n(?:\1.*\n)+?\1 )?Conflicts:\n(?:\1\t.*\n?)+$/;

/** The hooks of a commit may run every test of a project. */
const takesLong = (action: GitAction): boolean =>
  isNetwork(action) || action.kind === 'commit' || action.kind === 'concludeMerge';

/** git has refused: what it printed is the answer, and nothing that was to follow is done. */
class Refusal extends Error {
  readonly run: GitRun;

  constructor(output: string, conflicts = false) {
    super(output);
    this.run = { ok: false, output, conflicts };
  }
}

export const printedBy = ({ stdout, stderr }: Output): string =>
  [fromBytes(stdout), stderr]
    .map((text) => text.trim())
    .filter(Boolean)
    .join('\n');

/** The commits behind the stashes as the person saw them, by name: another one may have taken a name since. */
export type SeenStashes = ReadonlyMap<string, string>;

interface Branch {
  readonly name: string;
  readonly isRemote: boolean;
}

export class GitActions {
  private readonly git: Git;
  private readonly disk: Disk;
  private readonly timeout: number;
  private readonly printed: string[] = [];
  private readonly said: Said[] = [];

  private readonly stashes: SeenStashes;

  constructor(disk: Disk, top: string, action: GitAction, stashes: SeenStashes = new Map()) {
    this.stashes = stashes;
    this.disk = disk;
    this.git = new Git(disk.programs, top);
    this.timeout = takesLong(action) ? LONG_PATIENCE : PATIENCE;
  }

  async run(action: GitAction): Promise<GitRun> {
    try {
      await this.carryOut(action);
      const { said } = this;
      return { ok: true, output: this.printed.join('\n'), conflicts: false, ...(said.length > 0 && { said }) };
    } catch (error) {
      if (error instanceof Refusal) return error.run;
      if (!(error instanceof EngineError)) throw error;
      if (error.code === 'timeout') return { ok: false, output: 'timed out', conflicts: false }; // as git says it
      return { ok: false, output: '', conflicts: false, said: [reasonOf(error)] };
    }
  }

  private carryOut(action: GitAction): Promise<unknown> {
    switch (action.kind) {
      case 'pull':
        return this.pull();
      case 'push':
        return this.push();
      case 'fetch':
        return this.must(['fetch']);
      case 'commit':
        return this.commit(action);
      case 'checkout':
        return this.checkout(action.branch);
      case 'newBranch':
        return this.newBranch(action);
      case 'merge':
        return this.merge(action);
      case 'abortMerge':
        return this.must(['merge', '--abort']);
      case 'concludeMerge':
        return this.concludeMerge(action.resolved);
      case 'keep':
        return this.keep(action);
      case 'stashSave':
        return this.stashSave(action.message);
      case 'stashApply':
      case 'stashPop':
      case 'stashDrop':
        return this.useStash(action.kind.slice('stash'.length).toLowerCase(), action.ref);
      case 'discard':
        return discard(this.git, this.disk, action).then((left) => this.said.push(...left));
    }
  }

  /** Runs git with the paths behind its arguments; a refusal ends the action. */
  private async must(args: readonly string[], paths?: readonly string[], more: RunOptions = {}): Promise<string> {
    const options = { timeout: this.timeout, ...more };
    const output = await (paths ? this.git.runOn(args, paths, options) : this.git.run(args, options));
    const printed = printedBy(output);
    if (output.code !== 0) throw new Refusal(printed, await this.hasConflicts());
    if (printed) this.printed.push(printed);
    return printed;
  }

  private async hasConflicts(): Promise<boolean> {
    return Boolean(await this.git.ask('ls-files', '--unmerged'));
  }

  /** Branches that have gone apart are merged, unless the person has told git otherwise. */
  private async pull(): Promise<void> {
    const chosen = await this.git.ask('config', '--get-regexp', '^pull\\.(rebase|ff)$');
    const printed = await this.must([...(chosen ? [] : ['-c', 'pull.rebase=false']), 'pull']);
    if (/up[- ]to[- ]date/i.test(printed)) this.printed.push('Already up to date.');
  }

  private async push(): Promise<void> {
    const upstream = await this.git.ask('rev-parse', '--abbrev-ref', '@{upstream}');
    const branch = await this.git.currentBranch();
    if (upstream === null && branch !== null) await this.publish(branch);
    else await this.must(['push']);
  }

  private async publish(branch: string): Promise<void> {
    const remotes = (await this.git.ask('remote'))?.split('\n').filter(Boolean) ?? [];
    const wanted = (await this.git.ask('config', 'remote.pushDefault')) ?? 'origin';
    const remote = remotes.includes(wanted) ? wanted : remotes[0];
    if (!remote) throw refused('Este repositório não tem um remoto.');
    const ref = `refs/heads/${branch}`;
    await this.must(['push', '--set-upstream', checkedName(remote), `${ref}:${ref}`]);
  }

  /** Only these paths, whatever else is in the index. git refuses that while a merge waits, and then takes all. */
  private async commit({ paths, message, all }: GitActionOf<'commit'>): Promise<void> {
    const wanted = paths.map(checkedPath);
    const loose = await this.looseAmong(wanted);
    if (loose.length > 0) await this.must(['add'], loose);
    if (all) {
      await this.must(['add', '--update']);
      await this.must(['commit', `--message=${message}`]);
    } else if (wanted.length > 0) {
      await this.must(['commit', '--only', `--message=${message}`], wanted).catch((error: unknown) => {
        const isFolder = error instanceof Refusal && error.run.output.includes('does not have a commit checked out');
        if (!isFolder) throw error;
        return this.commitFolders(wanted, message);
      });
    } else throw new Refusal('nothing to commit');
  }

  /** The same for a file that has become a folder, which git takes for a submodule there. */
  private async commitFolders(wanted: readonly string[], message: string): Promise<void> {
    const stage = (how: readonly string[], paths: Iterable<string>, more: RunOptions = {}): Promise<string> =>
      this.must(['update-index', ...how, '-z', '--stdin'], undefined, { input: zeroEnded(paths), ...more });
    await withOwnIndex(this.git, this.disk, async (index) => {
      const env = { GIT_INDEX_FILE: index };
      await this.must(['read-tree', '--reset', `--index-output=${index}`, 'HEAD']);
      await stage(['--add', '--remove', '--replace'], wanted, { env });
      await this.must(['commit', `--message=${message}`], undefined, { env });
    });
    const kept = await committed(this.git, wanted);
    const gone = wanted.filter((path) => !kept.has(path));
    await stage(['--force-remove'], gone);
    await stage(['--add', '--replace'], kept.keys());
  }

  /** New files, which git does not know yet. */
  private async looseAmong(paths: readonly string[]): Promise<string[]> {
    const wanted = new Set(paths);
    const loose = zeroSeparated(await this.git.read(['ls-files', '--others', '--exclude-standard', '-z']));
    return loose.filter((path) => path !== '' && wanted.has(path));
  }

  private async checkout({ name, isRemote }: Branch): Promise<string> {
    checkedName(name);
    if (!isRemote) return this.must(['checkout', name, '--']);
    const local = name.slice(name.indexOf('/') + 1);
    const isThere = (await this.git.ask('rev-parse', '--verify', '--quiet', `refs/heads/${local}`)) !== null;
    return this.must(
      isThere ? ['checkout', local, '--'] : ['checkout', '-b', checkedName(local), '--track', name, '--'],
    );
  }

  private async newBranch({ name, switchTo, publish }: GitActionOf<'newBranch'>): Promise<void> {
    checkedName(name);
    await this.must(switchTo ? ['checkout', '-b', name] : ['branch', name]);
    if (publish) await this.publish(name);
  }

  private async merge({ branch, noFastForward, message, into }: GitActionOf<'merge'>): Promise<void> {
    const before = into && ((await this.git.currentBranch()) ?? (await this.git.ask('rev-parse', 'HEAD')));
    if (into) await this.checkout(into);
    const options = [...(noFastForward ? ['--no-ff'] : []), ...(message ? [`--message=${message}`] : [])];
    try {
      await this.must(['merge', ...options, await this.git.branch(branch)]);
    } catch (error) {
      const isStopped = error instanceof Refusal && error.run.conflicts;
      if (before && !isStopped) await this.git.run(['checkout', before, '--']);
      throw error;
    }
  }

  private async concludeMerge(resolved: readonly string[]): Promise<void> {
    if (resolved.length > 0) await this.must(['add', '--all'], resolved.map(checkedPath));
    await this.dropNotes();
    await this.must(['commit', '--no-edit']);
  }

  /** Below the merge's message git lists the conflicts, for whoever edits it. Nobody does here. */
  private async dropNotes(): Promise<void> {
    const file = await this.git.ask('rev-parse', '--git-path', 'MERGE_MSG');
    if (file === null) return;
    const place = this.disk.paths.resolve(this.git.top, file);
    const { text = '', version = 'any', ...format } = await this.disk.read(place);
    const message = text.replace(CONFLICT_NOTES, '\n');
    if (message !== text) await this.disk.write(place, writeText(message, format), version);
  }

  /** A side without the file has deleted it. What is no text is taken from that side as it is. */
  private async keep({ side, path }: GitActionOf<'keep'>): Promise<void> {
    checkedPath(path);
    const versions = await this.git.unmerged([path]);
    if (versions.length === 0) throw refused('%@ não tem mais conflito.', path);
    const stage = side === 'ours' ? '2' : '3';
    const [mode, object = ''] =
      versions.map((version) => version.split(/[ \t]/, 3)).find(([, , number]) => number === stage) ?? [];
    if (mode === MODULE) return this.keepModule(path, object, versions);
    if (await this.keepInText(side, path)) return void (await this.must(['add'], [path]));
    if (mode !== undefined) {
      await this.must(['checkout', `--${side}`], [path]);
      await this.must(['add'], [path]);
    } else await this.remove(path);
  }

  /** Without force git leaves a submodule that holds uncommitted files, but also one that only stands at another commit. */
  private async remove(path: string): Promise<void> {
    const inside = new Git(this.disk.programs, this.disk.paths.join(this.git.top, path));
    const changes = await inside.ask('status', '--porcelain');
    await this.must(['rm', '--quiet', ...(changes === '' ? ['--force'] : [])], [path]).catch((error: unknown) => {
      throw changes ? refused('%@ tem mudanças sem commit: faça o commit delas ou descarte-as antes.', path) : error;
    });
  }

  /** The submodule goes to that commit too: what stands in its folder is what the next commit takes. */
  private async keepModule(path: string, commit: string, versions: readonly string[]): Promise<void> {
    const none = `0 ${'0'.repeat(commit.length)}\t${path}`;
    const index = (...entries: readonly string[]): Promise<string> =>
      this.must(['update-index', '-z', '--index-info'], undefined, { input: zeroEnded([none, ...entries]) });
    await index(`${MODULE} ${commit}\t${path}`);
    const update = ['submodule', 'update', '--checkout'];
    try {
      const { code } = await this.git.runOn([...update, '--no-fetch'], [path], { timeout: this.timeout });
      if (code !== 0) await this.must(update, [path]); // the commit may not be here yet
    } catch (error) {
      await index(...versions); // changes in it are in the way: the conflict stays
      throw error;
    }
  }

  private async keepInText(side: 'ours' | 'theirs', path: string): Promise<boolean> {
    const place = this.disk.paths.join(this.git.top, path);
    const { text, link, version = 'any', ...format } = await this.disk.read(place);
    if (link !== undefined) return false; // the text is another file's
    const isLarge = text === undefined && (await this.git.withMarkers([path])).length > 0; // a text all the same
    const settled = isLarge ? null : keptSide(text ?? '', side);
    if (settled === undefined) return false;
    if (settled === null)
      throw refused('Não dá para separar os dois lados em %@: resolva os conflitos no texto.', path);
    await this.disk.write(place, writeText(settled, format), version);
    return true;
  }

  private async useStash(verb: string, ref: string): Promise<void> {
    const commit = await this.git.ask('rev-parse', '--verify', '--quiet', checkedName(ref));
    if (commit === null) throw new Refusal('no stash entries');
    if ((this.stashes.get(ref) ?? commit) !== commit) throw refused('O stash mudou desde então. Abra a lista de novo.');
    await this.must(['stash', verb, '--quiet', ref]);
  }

  private async stashSave(message: string): Promise<void> {
    const named = message ? [`--message=${message}`] : [];
    const printed = await this.must(['stash', 'push', '--include-untracked', ...named]);
    if (printed.includes('No local changes')) throw new Refusal(printed);
  }
}
