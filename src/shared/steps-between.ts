// How one list becomes another, with as much as possible kept in its order.

export type Step = 'kept' | 'removed' | 'added';

/** Lists are compared in a table with a bit for each pair of items; one of this size takes some milliseconds. */
const MOST_PAIRS = 2 ** 26;
/** Bits in each number of the table: two such numbers and a carry still add up within 32. */
const WIDTH = 30;
const ALL = 2 ** WIDTH - 1;

/** Too many pairs are parted at what both lists have only once; where there is nothing like that, nothing counts as kept. */
export function stepsBetween(old: readonly unknown[], now: readonly unknown[]): Step[] {
  if (old.length * now.length <= MOST_PAIRS) return fewestSteps(old, now);
  const steps: Step[][] = [];
  let [i, j] = [0, 0];
  for (const [nextI, nextJ] of landmarks(old, now)) {
    steps.push(stepsBetween(old.slice(i, nextI), now.slice(j, nextJ)), ['kept']);
    [i, j] = [nextI + 1, nextJ + 1];
  }
  if (steps.length > 0) steps.push(stepsBetween(old.slice(i), now.slice(j)));
  else steps.push(Array(old.length).fill('removed'), Array(now.length).fill('added'));
  return steps.flat();
}

/** Where each item stands in a list that has it once; -1 for the others. */
function placesOf(items: readonly unknown[]): Map<unknown, number> {
  const places = new Map<unknown, number>();
  for (const [index, item] of items.entries()) places.set(item, places.has(item) ? -1 : index);
  return places;
}

interface Landmark {
  readonly at: readonly [i: number, j: number];
  readonly before: Landmark | undefined;
}

/** The longest row of items that each list has once, and both in the same order. */
function landmarks(old: readonly unknown[], now: readonly unknown[]): (readonly [i: number, j: number])[] {
  const there = placesOf(now);
  /** The last of the best row of each length: the one that leaves most room behind it. */
  const rows: Landmark[] = [];
  for (const [item, i] of placesOf(old)) {
    const j = there.get(item) ?? -1;
    if (i < 0 || j < 0) continue;
    let [low, high] = [0, rows.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (rows[middle]!.at[1] < j) low = middle + 1;
      else high = middle;
    }
    rows[low] = { at: [i, j], before: rows[low - 1] };
  }
  const found: (readonly [i: number, j: number])[] = [];
  for (let mark = rows.at(-1); mark; mark = mark.before) found.push(mark.at);
  return found.reverse();
}

/** Where each item of `now` stands in `old`, as bits counted from its end. */
function bitsOf(old: readonly unknown[], now: readonly unknown[], width: number): Map<unknown, Int32Array> {
  const all = new Map<unknown, Int32Array>();
  const asked = new Set(now);
  for (const [index, item] of old.entries()) {
    if (!asked.has(item)) continue;
    const place = old.length - 1 - index;
    const bits = all.get(item) ?? new Int32Array(width);
    bits[Math.floor(place / WIDTH)]! |= 1 << (place % WIDTH);
    all.set(item, bits);
  }
  return all;
}

/**
 * Row `j` of the table is about what the rest of `now` from there shares with `old`. The bit of an item of `old` is 0 where the
 * rest from this item shares one more than the rest behind it. An addition makes each row of the next one.
 */
function fewestSteps(old: readonly unknown[], now: readonly unknown[]): Step[] {
  const width = Math.ceil(old.length / WIDTH);
  const places = bitsOf(old, now, width);
  const rows: Int32Array[] = [];
  let row: Int32Array = (rows[now.length] = new Int32Array(width).fill(ALL));
  for (let j = now.length - 1; j >= 0; j--) {
    const same = places.get(now[j]);
    if (same) row = rowBefore(row, same);
    rows[j] = row;
  }
  const steps: Step[] = [];
  for (let i = 0, j = 0; i < old.length || j < now.length;) {
    const place = old.length - 1 - i;
    const isRemoved = i < old.length && ((rows[j]![Math.floor(place / WIDTH)]! >> (place % WIDTH)) & 1) === 1;
    const step = i < old.length && j < now.length && old[i] === now[j] ? 'kept' : isRemoved ? 'removed' : 'added';
    if (step !== 'added') i++;
    if (step !== 'removed') j++;
    steps.push(step);
  }
  return steps;
}

function rowBefore(row: Int32Array, same: Int32Array): Int32Array {
  const made = new Int32Array(row.length);
  for (let index = 0, carry = 0; index < row.length; index++) {
    const bits = row[index]!;
    const shared = bits & same[index]!;
    const sum = bits + shared + carry;
    carry = sum >>> WIDTH;
    made[index] = (sum & ALL) | (bits - shared);
  }
  return made;
}
