// A stable sort that merges natural runs. Tabs are ordered by a test that is not transitive (cards on about the same
// height go by `x`, others by `y`), so the result depends on the sequence of comparisons: whoever orders tabs must use
// this very scheme, else the window and the engine arrive at different orders.

type Less<T> = (one: T, other: T) => boolean;

/** The part of the list from `start` up to, not including, `end`. */
interface Run {
  readonly start: number;
  readonly end: number;
}

const INSERTION_LIMIT = 20;

const length = (run: Run) => run.end - run.start;

export function stableSorted<T>(items: readonly T[], less: Less<T>): T[] {
  const list = [...items];
  if (list.length <= INSERTION_LIMIT) {
    insertFrom(list, less, { start: 0, end: list.length }, 1);
    return list;
  }
  const shortest = minimumRun(list.length);
  const runs: Run[] = [];
  for (let start = 0; start < list.length;) {
    const natural = naturalRun(list, less, start);
    const run = { start, end: Math.max(natural, Math.min(list.length, start + shortest)) };
    insertFrom(list, less, run, natural);
    runs.push(run);
    start = run.end;
    mergeUneven(list, less, runs);
  }
  while (runs.length > 1) mergeAt(list, less, runs, runs.length - 2);
  return list;
}

/** A short list is its own minimum; else its 6 highest bits, rounded up. */
function minimumRun(count: number): number {
  let rest = 0;
  while (count >= 64) {
    rest |= count & 1;
    count >>= 1;
  }
  return count + rest;
}

/** Where the run that begins at `start` ends; a descending one is turned round. */
function naturalRun<T>(list: T[], less: Less<T>, start: number): number {
  if (start + 1 >= list.length) return list.length;
  const descending = less(list[start + 1]!, list[start]!);
  let end = start + 2;
  while (end < list.length && less(list[end]!, list[end - 1]!) === descending) end++;
  if (descending) list.splice(start, end - start, ...list.slice(start, end).reverse());
  return end;
}

/** Sorts a run whose elements before `next` are in order. */
function insertFrom<T>(list: T[], less: Less<T>, run: Run, next: number): void {
  for (let sorted = next; sorted < run.end; sorted++) {
    for (let at = sorted; at > run.start && less(list[at]!, list[at - 1]!); at--) {
      [list[at - 1], list[at]] = [list[at]!, list[at - 1]!];
    }
  }
}

/** Merges while the newest runs are out of balance, so that only a few runs wait at any time. */
function mergeUneven<T>(list: T[], less: Less<T>, runs: Run[]): void {
  while (runs.length > 1) {
    const last = runs.length - 1;
    const [w, x, y, z] = [last - 3, last - 2, last - 1, last].map((index) =>
      runs[index] ? length(runs[index]) : null,
    );
    const threeUneven = (w != null && w <= x! + y!) || (x != null && x <= y! + z!);
    if (threeUneven) mergeAt(list, less, runs, x! < z! ? last - 2 : last - 1);
    else if (y! <= z!) mergeAt(list, less, runs, last - 1);
    else return;
  }
}

function mergeAt<T>(list: T[], less: Less<T>, runs: Run[], at: number): void {
  const lower = runs[at]!;
  const upper = runs[at + 1]!;
  if (length(lower) < length(upper)) mergeForward(list, less, lower, upper);
  else mergeBackward(list, less, lower, upper);
  runs.splice(at, 2, { start: lower.start, end: upper.end });
}

function mergeForward<T>(list: T[], less: Less<T>, lower: Run, upper: Run): void {
  const aside = list.slice(lower.start, lower.end);
  let to = lower.start;
  let from = upper.start;
  for (let waiting = 0; waiting < aside.length; to++) {
    const takeUpper = from < upper.end && less(list[from]!, aside[waiting]!);
    list[to] = takeUpper ? list[from++]! : aside[waiting++]!;
  }
}

function mergeBackward<T>(list: T[], less: Less<T>, lower: Run, upper: Run): void {
  const aside = list.slice(upper.start, upper.end);
  let to = upper.end - 1;
  let from = lower.end - 1;
  for (let waiting = aside.length - 1; waiting >= 0; to--) {
    const takeLower = from >= lower.start && less(aside[waiting]!, list[from]!);
    list[to] = takeLower ? list[from--]! : aside[waiting--]!;
  }
}
