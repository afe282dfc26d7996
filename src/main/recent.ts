/** Keeps so many entries of a map: those that were added last. */
export function dropOldest(map: Map<unknown, unknown>, most: number): void {
  if (map.size > most) map.delete(map.keys().next().value);
}

/** What the program did towards the outside, for inspection: the last of each kind, in memory only. */
export class Recent<T> {
  readonly entries: T[] = [];
  private readonly most: number;

  constructor(most = 50) {
    this.most = most;
  }

  add(entry: T): void {
    this.entries.push(entry);
    if (this.entries.length > this.most) this.entries.shift();
  }
}
