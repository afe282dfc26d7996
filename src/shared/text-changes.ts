// What differs between two texts, and how two people's changes of one text go together.
import { stepsBetween } from './steps-between.ts';

export interface TextChange {
  readonly from: number;
  readonly to: number;
  readonly insert: string;
}

/** The smallest change that makes one text of the other: places in what stays alike keep theirs. */
export function changeBetween(before: string, after: string): TextChange {
  const most = Math.min(before.length, after.length);
  let start = 0;
  while (start < most && before[start] === after[start]) start++;
  let end = 0;
  while (end < most - start && before[before.length - 1 - end] === after[after.length - 1 - end]) end++;
  return { from: start, to: before.length - end, insert: after.slice(start, after.length - end) };
}

/** The table of both texts' lines grows with their product: beyond this, what differs counts as one change. */
const MOST_CELLS = 1_000_000;

/** The last line ends as all others do, so that it is still the same one when more lines follow. */
const linesOf = (text: string): string[] => text.split('\n').map((line) => `${line}\n`);

/** Behind the last line there is no break: lines there come and go with the one before them. */
const withBreakBefore = ({ from, to, insert }: TextChange): TextChange => ({
  ...{ from: from - 1, to: to - 1 },
  insert: insert && `\n${insert.slice(0, -1)}`,
});

/** In order, and apart from each other: whoever writes between two of them stays there. */
export function changesBetween(before: string, after: string): TextChange[] {
  const [old, now] = [linesOf(before), linesOf(after)];
  if (old.length * now.length > MOST_CELLS) return [changeBetween(before, after)];
  const changes: TextChange[] = [];
  let [i, j, at, gone, come] = [0, 0, 0, '', ''];
  const end = (): void => {
    if (gone !== come) {
      const { from, to, insert } = changeBetween(gone, come);
      const change = { from: at + from, to: at + to, insert };
      changes.push(change.to > before.length ? withBreakBefore(change) : change);
    }
    at += gone.length;
    gone = come = '';
  };
  for (const step of stepsBetween(old.length, now.length, (one, other) => old[one] === now[other])) {
    if (step === 'removed') gone += old[i++]!;
    else if (step === 'added') come += now[j++]!;
    else {
      end();
      at += old[i++]!.length;
      j++;
    }
  }
  end();
  return changes;
}

/**
 * Both changes of a text in one. Null when both change the same words. What `mine` adds at the same place comes first, but for
 * whole lines of `theirs`: they would go on in the line that is being written.
 */
export function joined(before: string, mine: string, theirs: string): string | null {
  const [own, others] = [changesBetween(before, mine), changesBetween(before, theirs)];
  let [text, at] = ['', 0];
  while (own.length > 0 || others.length > 0) {
    const [a, b] = [own[0], others[0]];
    if (a && b && a.to > b.from && b.to > a.from) return null;
    const isLineBefore = b?.to === a?.from && b?.insert.endsWith('\n');
    const next = (a && (!b || (a.to <= b.from && !isLineBefore)) ? own : others).shift()!;
    text += before.slice(at, next.from) + next.insert;
    at = next.to;
  }
  return text + before.slice(at);
}
