// The changes of one file since the last commit.
import type { DiffLine, FileDiff } from '../../shared/git.ts';
import { readText } from '../files/text-format.ts';
import { checkedPath, type Git } from './git.ts';

export interface DiffRequest {
  readonly path: string;
  readonly renamedFrom?: string | null;
  readonly hasCommits: boolean;
}

/** More than a person reads, and it must fit into one frame. */
const MOST_BYTES = 4 * 1024 * 1024;
const MOST_LINES = 60_000;

/** Neither programs that compare files for git, nor a look into submodules with settings of their own. */
export const OWN_DIFF = [
  '--no-ext-diff',
  '--no-textconv',
  '--no-color',
  '--submodule=short',
  '--ignore-submodules=dirty',
];
const PLAIN = [...OWN_DIFF, '--no-prefix', '--unified=3'];

export async function fileDiff(git: Git, { path, renamedFrom, hasCommits }: DiffRequest): Promise<FileDiff> {
  checkedPath(path);
  const isRenamed = hasCommits && renamedFrom != null;
  const old = isRenamed ? `HEAD:${checkedPath(renamedFrom)}` : hasCommits ? 'HEAD' : await nothing(git);
  return parseDiff(await git.read(['diff', ...PLAIN, old], { paths: [path], most: MOST_BYTES }));
}

/** The tree without files, which every repository knows. */
export const nothing = async (git: Git): Promise<string> =>
  (await git.read(['hash-object', '-t', 'tree', '--stdin'], { input: new Uint8Array() })).toString().trim();

export function parseDiff(printed: Buffer): FileDiff {
  const text = readText(printed)?.text ?? printed.toString('latin1');
  const hunks: { header: string; lines: DiffLine[] }[] = [];
  let [o, n] = [0, 0];
  let binary = false;
  for (const line of text.split('\n').slice(0, MOST_LINES)) {
    const [header, old, now] = /^@@ -(\d+)(?:,\d+)? \+(\d+)(?:,\d+)? @@.*/.exec(line) ?? [];
    const hunk = hunks.at(-1);
    if (header) {
      [o, n] = [Number(old), Number(now)];
      hunks.push({ header, lines: [] });
    } else if (!hunk) binary ||= /^Binary files .* differ$/.test(line);
    else {
      const t = line.slice(1).replace(/\r$/, '');
      if (line.startsWith('+')) hunk.lines.push({ k: 'a', t, n: n++ });
      else if (line.startsWith('-')) hunk.lines.push({ k: 'r', t, o: o++ });
      else if (line.startsWith(' ')) hunk.lines.push({ k: 'c', t, o: o++, n: n++ });
    }
  }
  const count = (kind: DiffLine['k']): number =>
    hunks.reduce((sum, { lines }) => sum + lines.filter(({ k }) => k === kind).length, 0);
  return { hunks, binary, added: count('a'), removed: count('r') };
}
