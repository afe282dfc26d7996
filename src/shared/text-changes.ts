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
  if (before === after) return [];
  const [allOld, allNow] = [linesOf(before), linesOf(after)];
  const most = Math.min(allOld.length, allNow.length);
  let first = 0;
  while (first < most && allOld[first] === allNow[first]) first++;
  let last = 0;
  while (last < most - first && allOld.at(-1 - last) === allNow.at(-1 - last)) last++;
  const [old, now] = [allOld, allNow].map((lines) => lines.slice(first, lines.length - last)) as [string[], string[]];
  if (old.length * now.length > MOST_CELLS) return [changeBetween(before, after)];
  const changes: TextChange[] = [];
  let [i, j, gone, come] = [0, 0, '', ''];
  let at = allOld.slice(0, first).reduce((length, line) => length + line.length, 0);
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

/** In letters. */
const FEW_WORDS = 40;

/** Whether more than a few words in one place have gone, so that somebody may want them back. */
export const takesAway = (before: string, after: string): boolean =>
  changesBetween(before, after).some(({ from, to }) => to - from > FEW_WORDS);

/** What both add at the same place: `mine` first, unless it is the beginning of a line before which others have put theirs. */
function together(mine: string, theirs: string, beginsLine: boolean): string {
  if (mine.endsWith('\n') || theirs.startsWith('\n')) return mine + theirs;
  if (beginsLine && theirs.endsWith('\n')) return theirs + mine;
  return mine + (/\n/.test(mine + theirs) ? '\n' : '') + theirs;
}

const clash = (a: TextChange, b: TextChange): boolean => a.to > b.from && b.to > a.from;

/** Whether both change the same words, each in a way of their own. */
export function disagree(before: string, mine: string, theirs: string): boolean {
  const others = changesBetween(before, theirs);
  return mine !== theirs && changesBetween(before, mine).some((a) => others.some((b) => clash(a, b)));
}

/** Both changes of a text in one. Of words that both change, `mine` stay. */
export function joined(before: string, mine: string, theirs: string): string {
  if (before === theirs || mine === theirs) return mine;
  if (before === mine) return theirs;
  const own = changesBetween(before, mine);
  const others = changesBetween(before, theirs).filter((b) => !own.some((a) => clash(a, b)));
  let [text, at] = ['', 0];
  while (own.length > 0 || others.length > 0) {
    const [a, b] = [own[0], others[0]];
    const next = (a && (!b || a.to <= b.from) ? own : others).shift()!;
    text += before.slice(at, next.from);
    at = next.to;
    if (next === a && b && a.from === b.to) {
      others.shift();
      text += together(a.insert, b.insert, at === 0 || before[at - 1] === '\n');
    } else text += next.insert;
  }
  return text + before.slice(at);
}
