// How one list becomes another, with as much as possible kept in its order.

export type Step = 'kept' | 'removed' | 'added';

/**
 * `same`: whether that item of the old list is that one of the new. A table as large as the product of both lengths is made, so
 * who has long lists looks at them first.
 */
export function stepsBetween(old: number, now: number, same: (i: number, j: number) => boolean): Step[] {
  const width = now + 1;
  /** At `i * width + j`: how many items the rest from `i` and the rest from `j` share, in order. */
  const shared = new Uint32Array((old + 1) * width);
  const below = (i: number, j: number): number => shared[(i + 1) * width + j]!;
  const right = (i: number, j: number): number => shared[i * width + j + 1]!;
  for (let i = old - 1; i >= 0; i--) {
    for (let j = now - 1; j >= 0; j--) {
      shared[i * width + j] = same(i, j) ? below(i, j + 1) + 1 : Math.max(below(i, j), right(i, j));
    }
  }
  const steps: Step[] = [];
  for (let i = 0, j = 0; i < old || j < now;) {
    const isRemoved = i < old && (j === now || below(i, j) >= right(i, j));
    const step = i < old && j < now && same(i, j) ? 'kept' : isRemoved ? 'removed' : 'added';
    if (step !== 'added') i++;
    if (step !== 'removed') j++;
    steps.push(step);
  }
  return steps;
}
