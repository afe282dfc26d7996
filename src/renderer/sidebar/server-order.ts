// Where a dragged server or group ends up. Every server of the book is in the order that results, also those that a
// closed folder hides.

import type { ServerBook } from '../../shared/machine-records.ts';
import { allServerSections, type ServerPlace } from '../machines/book.ts';

export interface ServerOrder {
  servers: ServerPlace[];
  groups: string[];
}

/** The rows that take part in a drag: servers, the heads of groups, and what an empty group shows. */
export type RowKey = `s:${string}` | `g:${string}` | `e:${string}`;

export const serverKey = (id: string): RowKey => `s:${id}`;
export const groupKey = (group: string): RowKey => `g:${group}`;
export const emptyKey = (group: string): RowKey => `e:${group}`;

interface Section {
  group: string | null;
  ids: string[];
}

const sectionsOf = (book: ServerBook): Section[] =>
  allServerSections(book).map(({ group, servers }) => ({ group, ids: servers.map(({ id }) => id) }));

const orderOf = (sections: readonly Section[]): ServerOrder => ({
  servers: sections.flatMap(({ group, ids }) => ids.map((id) => ({ id, group }))),
  groups: sections.flatMap(({ group }) => group ?? []),
});

/** The server goes right below the row `after`; without one it becomes the first without a group. */
export function placeServer(
  book: ServerBook,
  id: string,
  after: string | undefined,
  isClosed: (group: string) => boolean,
): ServerOrder & { group: string | null } {
  const sections = sectionsOf(book);
  for (const section of sections) section.ids = section.ids.filter((other) => other !== id);
  const below = after?.slice(2) ?? '';
  const section =
    sections.find(({ group, ids }) => (after?.startsWith('s:') ? ids.includes(below) : group === below)) ??
    sections[0]!;
  const first = !after?.startsWith('g:') || !isClosed(below);
  const at = after?.startsWith('s:') ? section.ids.indexOf(below) + 1 : first ? 0 : section.ids.length;
  section.ids.splice(at, 0, id);
  return { ...orderOf(sections), group: section.group };
}

/** The group goes before another, or last. */
export function placeGroup(book: ServerBook, group: string, before: string | undefined): ServerOrder {
  const { servers, groups } = orderOf(sectionsOf(book));
  const rest = groups.filter((name) => name !== group);
  const at = before === undefined ? -1 : rest.indexOf(before);
  return { servers, groups: at < 0 ? [...rest, group] : rest.toSpliced(at, 0, group) };
}
