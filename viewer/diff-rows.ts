// A diff as one text, with what stands beside each of its lines.
import type { DiffHunk, DiffLine, FileDiff } from '../src/shared/git.ts';

export interface DiffRow extends DiffLine {
  /** Of the hunk that begins here. */
  readonly header?: string;
}

export function rowsOf({ hunks }: FileDiff): DiffRow[] {
  return hunks.flatMap(({ header, lines }) => lines.map((line, index) => (index === 0 ? { ...line, header } : line)));
}

/** What the file was before: the hunks undone in the text that it has now. */
export function textBefore(now: readonly string[], hunks: readonly DiffHunk[]): string[] {
  const before: string[] = [];
  let next = 0;
  for (const { lines } of hunks) {
    const first = lines.find(({ n }) => n !== undefined)?.n;
    // a hunk that only removes names no line of the new text: the old number and what came so far tell its place
    const old = lines.find(({ o }) => o !== undefined)?.o ?? 1;
    const start = first === undefined ? next + (old - 1 - before.length) : first - 1;
    before.push(...now.slice(next, start));
    next = start;
    for (const { k, t } of lines) {
      if (k !== 'a') before.push(t);
      if (k !== 'r') next++;
    }
  }
  return [...before, ...now.slice(next)];
}
