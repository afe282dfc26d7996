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
  return changesOf(old, now, at).map((change) => (change.to > before.length ? withBreakBefore(change) : change));
}

/** What differs between two lists of pieces, the first of which begins at `at`. */
function changesOf(old: readonly string[], now: readonly string[], at: number): TextChange[] {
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
  for (const step of stepsBetween(old, now)) {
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
const inWords = (before: string, { from, to, insert }: TextChange): TextChange[] =>
  changesOf(wordsOf(before.slice(from, to)), wordsOf(insert), from);

const meet = (one: TextChange, other: TextChange): boolean => one.to > other.from && other.to > one.from;

/** Those that meet others word by word. */
const apart = (before: string, changes: readonly TextChange[], others: readonly TextChange[]): TextChange[] =>
  changes.flatMap((change) => (others.some((other) => meet(change, other)) ? inWords(before, change) : change));

/** In letters. */
const FEW_WORDS = 40;

/** Whether more than a few words in one place have gone, so that somebody may want them back. */
export const takesAway = (before: string, after: string): boolean =>
  changesBetween(before, after).some(({ from, to }) => to - from > FEW_WORDS);

const wordChanges = (before: string, after: string): TextChange[] =>
  changesBetween(before, after).flatMap((change) => inWords(before, change));

const moved = ({ from, to, insert }: TextChange, by: number): TextChange => ({ from: from + by, to: to + by, insert });

const growth = (changes: readonly TextChange[]): number =>
  changes.reduce((sum, { from, to, insert }) => sum + insert.length - (to - from), 0);

/** In letters: whatever stands so near to a change may go with other words than before. */
const NEAR = 100;

/** What makes `text` of `one`, when `changes` make it of `other`: only around what differs between these two is it compared anew. */
function changesFrom(one: string, other: string, text: string, changes: readonly TextChange[]): TextChange[] {
  const differs = changeBetween(other, one);
  const [near, far] = [Math.max(differs.from - NEAR, 0), Math.min(differs.to + NEAR, other.length)];
  const before = changes.filter(({ to }) => to < near);
  const behind = changes.filter(({ from }) => from > far);
  const around = changes.slice(before.length, changes.length - behind.length);
  const from = Math.min(near, around[0]?.from ?? near);
  const to = Math.max(far, around.at(-1)?.to ?? far);
  const at = from + growth(before);
  const longer = growth([differs]);
  const insert = text.slice(at, at + to - from + growth(around));
  const anew = inWords(one, { from, to: to + longer, insert });
  return [...before, ...anew, ...behind.map((change) => moved(change, longer))];
}

/** Who changes a text adds more often than they delete. */
const sizeOf = (changes: readonly TextChange[]): number =>
  changes.reduce((sum, { from, to, insert }) => sum + 2 * (to - from) + insert.length, 0);

/** From which of some texts another one was made: from the nearest, and of equals from the last. */
export function originOf(text: string, texts: readonly string[]): string {
  let other = texts.at(-1)!;
  if (texts.length === 1) return other;
  let changes = wordChanges(other, text);
  let [nearest, least] = [other, sizeOf(changes)];
  for (const one of texts.slice(0, -1).reverse()) {
    changes = changesFrom(one, other, text, changes);
    other = one;
    const size = sizeOf(changes);
    if (size < least) [nearest, least] = [one, size];
  }
  return nearest;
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
