/** What the program did towards the outside, for inspection: the last 50 of each kind, in memory only. */
export class Recent<T> {
  readonly entries: T[] = [];

  add(entry: T): void {
    this.entries.push(entry);
    if (this.entries.length > 50) this.entries.shift();
  }
}
