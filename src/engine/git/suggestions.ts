// Commit messages and merge descriptions, written by a coding agent from what has changed.
import type { GitWriter } from '../../shared/git.ts';
import type { Answer } from '../agents/asking.ts';
import type { TasksAgent } from '../agents/tasks-agent.ts';
import { COMMIT_TASK, FRAME, MERGE_TASK } from '../agents/tasks.ts';
import type { Disk } from '../files/disk.ts';
import { fromBytes } from '../path-bytes.ts';
import { nothing, OWN_DIFF } from './diff.ts';
import { checkedPath, Git } from './git.ts';

const PATIENCE_MS = 55_000;
/**
 * Given to each git call on its own, so a merge, which makes two such calls, has it twice.
 */
const MOST_DIFF = 60_000;
/**
 * Of ten added files, eight go in with the start of their text and the last two by path alone.
 */
const MOST_NEW_FILES = 8;
const MOST_OF_NEW_FILE = 3000;

export interface CommitText {
  readonly kind: 'commit';
  readonly branch: string;
  readonly paths: readonly string[];
  /** Those that git does not know yet. */
  readonly new: readonly string[];
}

export interface MergeText {
  readonly kind: 'merge';
  readonly from: string;
  readonly into: string;
}

/** Start-up files of the shell may print something around it. */
const framed = (output: string): string | null => /<resposta>\s*([^]+?)\s*<\/resposta>/.exec(output)?.[1] ?? null;

const part = (name: string, text: string): string => `<${name}>\n${text.trim()}\n</${name}>`;

export async function suggestion(
  disk: Disk,
  top: string,
  { writer, ...wanted }: (CommitText | MergeText) & { readonly writer?: GitWriter | null },
  tasks: Pick<TasksAgent, 'ask'>,
): Promise<Answer<string>> {
  const git = new Git(disk.programs, top);
  // A null answer from git becomes an empty section, so missing history does not stop the
  // suggestion.
  const before = part('mensagens-anteriores', (await git.ask('log', '-12', '--no-merges', '--format=%s')) ?? '');
  const material =
    wanted.kind === 'commit' ? await commitMaterial(git, disk, wanted) : await mergeMaterial(git, wanted);
  const task = wanted.kind === 'commit' ? COMMIT_TASK : MERGE_TASK;
  const question = [task, FRAME, before, ...material].join('\n\n');
  return tasks.ask({ question, timeout: PATIENCE_MS, read: framed }, writer);
}

async function commitMaterial(git: Git, disk: Disk, { branch, paths, new: added }: CommitText): Promise<string[]> {
  // `git diff` shows nothing for files it does not track, so the added ones are kept apart and
  // read from disk below.
  const known = paths.filter((path) => !added.includes(path)).map(checkedPath);
  const hasCommits = (await git.ask('rev-parse', '--verify', '--quiet', 'HEAD')) !== null;
  // Before the first commit HEAD cannot be resolved and a diff against it would fail.
  const old = hasCommits ? 'HEAD' : await nothing(git);
  const options = ['diff', ...OWN_DIFF, '--stat', '--patch', old];
  // A git diff without paths covers the whole tree, so with only new files chosen it must not run
  // at all.
  const changed =
    known.length > 0 ? (await git.look(options, { paths: known, most: MOST_DIFF })).stdout : Buffer.alloc(0);
  const contents = await Promise.all(
    added.slice(0, MOST_NEW_FILES).map(async (path) => {
      // A file that yields no text is still listed by its header line.
      const { text = '' } = await disk.read(disk.paths.join(git.top, checkedPath(path)));
      return `--- ${path}\n${text.slice(0, MOST_OF_NEW_FILE)}`;
    }),
  );
  return [
    part('branch', branch),
    part('mudanças', fromBytes(changed)),
    part('arquivos-novos', [...contents, ...added.slice(MOST_NEW_FILES)].join('\n')),
  ];
}

async function mergeMaterial(git: Git, { from, into }: MergeText): Promise<string[]> {
  // For `main` and `feature` this is `main..feature`: the commits that `feature` has and `main`
  // lacks.
  const range = `${await git.branch(into)}..${await git.branch(from)}`;
  const commits = await git.read(['log', '-100', '--no-merges', '--format=- %s%n%b', range, '--'], { most: MOST_DIFF });
  // Three dots compare `from` with the point where the two branches parted, so later work on
  // `into` does not show up as removed. Branch names cannot contain two dots, so the first match
  // is the separator.
  const files = await git.read(['diff', ...OWN_DIFF, '--stat', range.replace('..', '...'), '--'], { most: MOST_DIFF });
  return [part('merge', `${from} → ${into}`), part('commits', fromBytes(commits)), part('arquivos', fromBytes(files))];
}
