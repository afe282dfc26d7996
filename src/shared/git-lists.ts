// What git tells of single files, of its branches and its stashes, and of what it has done.

import { ifAbsent, keyed, listOf, recordOf, withDefault, wordOf, type Parser } from './record.ts';
import { parseSaid, type Said } from './said.ts';
import { arr, bool, list, num, obj, optStr, str } from './validate.ts';

/** An added line, a removed one, or context. */
export interface DiffLine {
  readonly k: 'a' | 'r' | 'c';
  readonly t: string;
  /** Its number in the old file. */
  readonly o?: number;
  /** Its number in the new file. */
  readonly n?: number;
}

export interface DiffHunk {
  readonly header: string;
  readonly lines: readonly DiffLine[];
}

export interface FileDiff {
  readonly hunks: readonly DiffHunk[];
  readonly binary: boolean;
  readonly added: number;
  readonly removed: number;
}

export interface GitBranch {
  /** A remote one begins with its remote and "/". */
  readonly name: string;
  readonly isRemote: boolean;
  readonly isCurrent: boolean;
  readonly upstream: string | null;
  /** Seconds since 1970. */
  readonly date: number | null;
}

export interface GitStash {
  readonly ref: string;
  readonly message: string;
  /** Seconds since 1970. */
  readonly date: number | null;
}

/** What the commit sheet tells of each file. */
export interface CommitRows {
  /** Added and removed lines. */
  readonly counts: Readonly<Record<string, readonly [number, number]>>;
  readonly sizes: Readonly<Record<string, number>>;
}

/** A model that can write commit messages. */
export interface GitWriter {
  readonly provider: string;
  readonly model: string;
  readonly name: string;
}

export interface GitRun {
  readonly ok: boolean;
  /** What git itself said. */
  readonly output: string;
  /** What else the person should know. */
  readonly said?: readonly Said[];
  /** A merge stopped at conflicts. */
  readonly conflicts: boolean;
}

const optNum = withDefault(num, null);
const count = ifAbsent(num, 0);

function parseDiffLine(value: unknown, path: string): DiffLine {
  const { k, t, o, n } = obj(value, path);
  return {
    k: wordOf('a', 'r', 'c')(k, `${path}.k`),
    t: str(t, `${path}.t`),
    ...(o != null && { o: num(o, `${path}.o`) }),
    ...(n != null && { n: num(n, `${path}.n`) }),
  };
}

const parseHunk = recordOf({ header: str, lines: withDefault(listOf(parseDiffLine), []) });
const parseDiffRecord = recordOf({
  hunks: withDefault(listOf(parseHunk), []),
  binary: bool,
  added: count,
  removed: count,
});

export const parseDiff = (value: unknown): FileDiff => parseDiffRecord(value, 'result');

/** The list that is an answer's only field. */
const listIn =
  <T>(field: string, parser: Parser<T>) =>
  (value: unknown): readonly T[] =>
    withDefault(listOf(parser), [])(obj(value, 'result')[field], `result.${field}`);

export const parseBranches: (value: unknown) => readonly GitBranch[] = listIn(
  'branches',
  recordOf({ name: str, isRemote: bool, isCurrent: bool, upstream: optStr, date: optNum }),
);

export const parseStashes: (value: unknown) => readonly GitStash[] = listIn(
  'stashes',
  recordOf({ ref: str, message: str, date: optNum }),
);

export const parseWriter: Parser<GitWriter> = recordOf({ provider: str, model: withDefault(str, ''), name: str });

export const parseWriters: (value: unknown) => readonly GitWriter[] = listIn('writers', parseWriter);

function parseCounts(value: unknown, path: string): readonly [number, number] {
  const [added, removed] = arr(value, path);
  return [num(added, `${path}[0]`), num(removed, `${path}[1]`)];
}

export function parseCommitRows(value: unknown): CommitRows {
  const { counts, sizes } = obj(value, 'result');
  return { counts: keyed(parseCounts)(counts, 'result.counts'), sizes: keyed(num)(sizes, 'result.sizes') };
}

export function parseGitRun(value: unknown): GitRun {
  const { ok, output, conflicts, said } = obj(value, 'result');
  return {
    ok: bool(ok, 'result.ok'),
    output: optStr(output, 'result.output') ?? '',
    conflicts: bool(conflicts, 'result.conflicts'),
    ...(said != null && { said: list(said, 'result.said', parseSaid) }),
  };
}
