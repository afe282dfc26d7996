// Undo and redo take the difference between two earlier states over to the present one. What has changed since by other
// hands (a title given by an agent, a card raised) stays.

import { relayoutArrows } from '../../shared/arrows.ts';
import { draftOf, type Draft } from '../../shared/draft.ts';
import { dropGroupNames, pruneFolders, setFolders } from '../../shared/folders.ts';
import { keepSinglePlaces, withoutPlaces } from '../../shared/single-places.ts';
import { joined } from '../../shared/text-changes.ts';
import { isRecord } from '../../shared/validate.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';

type Table<T> = Readonly<Record<string, T>>;

type Carry<T> = (now: T | undefined, from: T | undefined, to: T) => T;

/** The entries that differ between the two tables, put into the present one. */
function carriedTable<T>(
  now: Table<T>,
  from: Table<T>,
  to: Table<T>,
  carry: Carry<T> = (_, __, next) => next,
): Table<T> {
  if (from === to) return now;
  const table = new Map(Object.entries(now));
  for (const key of new Set([...Object.keys(from), ...Object.keys(to)])) {
    if (from[key] === to[key]) continue;
    if (Object.hasOwn(to, key)) table.set(key, carry(now[key], from[key], to[key]!));
    else table.delete(key);
  }
  return Object.fromEntries(table);
}

const byId = <T extends { readonly id: string }>(list: readonly T[]): Table<T> =>
  Object.fromEntries(list.map((item) => [item.id, item]));

const carriedRecord: Carry<unknown> = (now, from, to) =>
  isRecord(now) && isRecord(from) && isRecord(to) ? carriedTable(now, from, to) : to;

/**
 * Only the fields that differ, also of the records in it; a field missing in `to` goes. A card may have grown since it was
 * moved, and a portal that was renamed may show another page. Of a note's text only the words that differ are carried over.
 */
export function carriedNode(now: Node, from: Node, to: Node): Node {
  const node = carriedTable<unknown>(now as never, from as never, to as never, carriedRecord) as unknown as Node;
  if (!node.note || !now.note || !from.note || !to.note || from.note.text === to.note.text) return node;
  return { ...node, note: { ...node.note, text: joined(from.note.text, to.note.text, now.note.text) } };
}

/** The card as it is now, where it stood in another workspace. */
export const inPlaceOf = (now: Node, { frame, z, group, dock, pinned }: Node): Node => ({
  ...withoutPlaces(now),
  ...{ frame, z, group },
  ...(dock && { dock }),
  ...(pinned && { pinned }),
});

function carryNodes(draft: Draft, from: readonly Node[], to: readonly Node[]): void {
  const before = new Map(from.map((node) => [node.id, node]));
  const after = new Map(to.map((node) => [node.id, node]));
  const present = new Set(draft.nodes.map((node) => node.id));
  draft.nodes = draft.nodes.flatMap((node) => {
    const old = before.get(node.id);
    const next = after.get(node.id);
    if (old === next || !old) return node;
    return next ? carriedNode(node, old, next) : [];
  });
  for (const node of to) if (!before.has(node.id) && !present.has(node.id)) draft.nodes.push(node);
}

export function carryOver(now: Workspace, from: Workspace, to: Workspace): Workspace {
  const draft = draftOf(now);
  carryNodes(draft, from.nodes, to.nodes);
  if (from.connections !== to.connections) {
    draft.connections = Object.values(
      carriedTable(byId(now.connections), byId(from.connections), byId(to.connections)),
    );
  }
  const nodes = new Set(draft.nodes.map((node) => node.id));
  const joined = draft.connections.filter((cable) => nodes.has(cable.from) && nodes.has(cable.to));
  if (joined.length < draft.connections.length) draft.connections = joined; // a card that goes may have got cables since
  draft.groups = carriedTable(now.groups, from.groups, to.groups);
  if (from.folders !== to.folders)
    setFolders(draft, carriedTable(now.folders ?? {}, from.folders ?? {}, to.folders ?? {}));
  if (from.tabs !== to.tabs) {
    const groups = carriedTable(now.tabs?.groups ?? {}, from.tabs?.groups ?? {}, to.tabs?.groups ?? {});
    draft.tabs = { ...now.tabs, groups };
  }
  if (from.groupOrder !== to.groupOrder) {
    if (to.groupOrder) draft.groupOrder = to.groupOrder;
    else delete draft.groupOrder;
  }
  dropGroupNames(draft);
  pruneFolders(draft);
  keepSinglePlaces(draft, now.nodes);
  relayoutArrows(draft);
  return draft;
}
