import { isFolderLike, type Entry } from './files.ts';

/** One language for engine and window, whichever they run in: a tree shows what the engine has ordered. */
const names = new Intl.Collator('pt-BR', { numeric: true, sensitivity: 'base' });

/** Folders first; numbers by their value, case and accents only where nothing else tells two names apart. */
export function sortEntries<T extends Pick<Entry, 'name' | 'kind'>>(entries: readonly T[]): T[] {
  return entries.toSorted(
    (one, other) =>
      Number(isFolderLike(other)) - Number(isFolderLike(one)) ||
      names.compare(one.name, other.name) ||
      Number(one.name > other.name) - Number(one.name < other.name),
  );
}
