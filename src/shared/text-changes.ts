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
/** The same where many texts are compared. */
const FEW_CELLS = 20_000;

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
  const at = allOld.slice(0, first).reduce((length, line) => length + line.length, 0);
  const changes = changesOf(old, now, at) ?? [changeBetween(before, after)];
  return changes.map((change) => (change.to > before.length ? withBreakBefore(change) : change));
}

/** What differs between two lists of pieces, the first of which begins at `at`; null when they are too long. */
function changesOf(old: readonly string[], now: readonly string[], at: number, most = MOST_CELLS): TextChange[] | null {
  if (old.length * now.length > most) return null;
  const changes: TextChange[] = [];
  let [i, j, gone, come] = [0, 0, '', ''];
  const end = (): void => {
    if (gone !== come) {
      const { from, to, insert } = changeBetween(gone, come);
      changes.push({ from: at + from, to: at + to, insert });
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

const wordsOf = (text: string): string[] => text.match(/[\p{L}\p{N}]+|[^]/gu) ?? [];

/** The same change word by word. */
const inWords = (before: string, change: TextChange, most?: number): readonly TextChange[] =>
  changesOf(wordsOf(before.slice(change.from, change.to)), wordsOf(change.insert), change.from, most) ?? [change];

const meet = (one: TextChange, other: TextChange): boolean => one.to > other.from && other.to > one.from;

/** Those that meet others word by word. */
const apart = (before: string, changes: readonly TextChange[], others: readonly TextChange[]): TextChange[] =>
  changes.flatMap((change) => (others.some((other) => meet(change, other)) ? inWords(before, change) : change));

/** In letters. */
const FEW_WORDS = 40;

/** Whether more than a few words in one place have gone, so that somebody may want them back. */
export const takesAway = (before: string, after: string): boolean =>
  changesBetween(before, after).some(({ from, to }) => to - from > FEW_WORDS);

/** Who changes a text adds more often than they delete. */
const distance = (one: string, other: string): number =>
  changesBetween(one, other)
    .flatMap((change) => inWords(one, change, FEW_CELLS))
    .reduce((sum, { from, to, insert }) => sum + 2 * (to - from) + insert.length, 0);

/** From which of some texts another one was made: from the nearest, and of equals from the last. */
export function originOf(text: string, texts: readonly string[]): string {
  if (texts.length === 1) return texts[0]!;
  const far = texts.map((one) => distance(one, text));
  return texts[far.lastIndexOf(Math.min(...far))]!;
}

/** What both add at the same place: `mine` first, unless it is the beginning of a line before which others have put theirs. */
function together(mine: string, theirs: string, beginsLine: boolean): string {
  if (mine.endsWith('\n') || theirs.startsWith('\n')) return mine + theirs;
  if (beginsLine && theirs.endsWith('\n')) return theirs + mine;
  return mine + (/\n/.test(mine + theirs) ? '\n' : '') + theirs;
}

function sides(before: string, mine: string, theirs: string): [own: TextChange[], others: TextChange[]] {
  const [own, others] = [changesBetween(before, mine), changesBetween(before, theirs)];
  return [apart(before, own, others), apart(before, others, own)];
}

/** Whether both change the same words, each in a way of their own. */
export function disagree(before: string, mine: string, theirs: string): boolean {
  const [own, others] = sides(before, mine, theirs);
  return mine !== theirs && own.some((change) => others.some((other) => meet(change, other)));
}

/** Both changes of a text in one. Of words that both change, `mine` stay. */
export function joined(before: string, mine: string, theirs: string): string {
  if (before === theirs || mine === theirs) return mine;
  if (before === mine) return theirs;
  const [own, all] = sides(before, mine, theirs);
  const others = all.filter((change) => !own.some((other) => meet(change, other)));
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
