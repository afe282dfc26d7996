/** Adds to a list that holds only so many: the oldest goes. */
export function keepLast<T>(list: T[], entry: T, most: number): void {
  list.push(entry);
  if (list.length > most) list.shift();
}
