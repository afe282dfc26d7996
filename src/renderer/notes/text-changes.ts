// What differs between two texts, and how two people's changes of one text go together.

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

/** Both changes of a text in one. Null when both change the same words. What `mine` adds at the same place comes first. */
export function joined(before: string, mine: string, theirs: string): string | null {
  const [own, other] = [changeBetween(before, mine), changeBetween(before, theirs)];
  const [first, second] = own.to <= other.from ? [own, other] : [other, own];
  if (first.to > second.from) return null;
  return (
    before.slice(0, first.from) +
    first.insert +
    before.slice(first.to, second.from) +
    second.insert +
    before.slice(second.to)
  );
}
