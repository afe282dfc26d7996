import type { ConflictLines } from '../../../shared/viewer.ts';

/** Where git left both sides of a conflict in a text, with what stands behind the first and the last marker. */
export interface ConflictMark extends ConflictLines {
  readonly ours: string;
  readonly theirs: string;
}

const OURS = '<<<<<<<';
const BASE = '|||||||';
const SEPARATOR = '=======';
const THEIRS = '>>>>>>>';

/** Markers that stand in another order are text. */
export function findConflicts(text: string): ConflictMark[] {
  const found: ConflictMark[] = [];
  if (!text.includes(OURS)) return found;
  let open: { start: number; ours: string; base?: number; separator?: number } | null = null;
  for (const [index, line] of text.split('\n').entries()) {
    const number = index + 1;
    if (line.startsWith(OURS)) open = { start: number, ours: line.slice(OURS.length).trim() };
    else if (!open) continue;
    else if (open.separator === undefined) {
      if (line.startsWith(BASE)) open.base = number;
      else if (line.startsWith(SEPARATOR)) open.separator = number;
    } else if (line.startsWith(THEIRS)) {
      found.push({ ...open, separator: open.separator, end: number, theirs: line.slice(THEIRS.length).trim() });
      open = null;
    }
  }
  return found;
}
