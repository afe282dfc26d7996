// A folder stacks two or more cards into one frame: they become its tabs, one of them open, the others folded away.
// Every rule leaves folders of at least two cards, the open card among them, and a card in one folder at most.
//
// A folded card keeps its own frame: that is its place on the canvas as it was when it was folded. Spreading puts it
// back there, moved by as much as the folder has moved since.

import { changeNode, changeNodes, without, type Draft } from './draft.ts';
import { inset, intersects, maxX, offset } from './rects.ts';
import { stableSorted } from './stable-sorted.ts';
import type { Folder, Frame, Node, Workspace } from './workspace.ts';

/** Frames whose tops differ by more than this stand in different rows. */
const ROW = 40;
const ROOM_AROUND_SPREAD_CARDS = 10;
const SPREAD_GAP = 40;

/** Whether one frame is read before the other. Not transitive: sort with `stableSorted`. */
export function readsBefore(one: Frame, other: Frame): boolean {
  return Math.abs(one.y - other.y) > ROW ? one.y < other.y : one.x < other.x;
}

export function isCard(node: Node | null | undefined): node is Node {
  return node != null && node.kind !== 'text' && node.kind !== 'drawing';
}

export function nodeOf(workspace: Workspace, id: string): Node | undefined {
  return workspace.nodes.find((node) => node.id === id);
}

const folderAt = (workspace: Workspace, key: string): Folder | undefined =>
  workspace.folders && Object.hasOwn(workspace.folders, key) ? workspace.folders[key] : undefined;

/** The key of the folder that holds the card. */
export function folderOf(workspace: Workspace, id: string): string | null {
  for (const key in workspace.folders) if (workspace.folders[key]!.order.includes(id)) return key;
  return null;
}

function folderHolding(workspace: Workspace, id: string): Folder | undefined {
  const key = folderOf(workspace, id);
  return key === null ? undefined : folderAt(workspace, key);
}

export function isFoldedAway(workspace: Workspace, id: string): boolean {
  const folder = folderHolding(workspace, id);
  return folder !== undefined && folder.active !== id;
}

/** The cards of a folder, in tab order. */
export function tabs(workspace: Workspace, key: string): string[] {
  return (folderAt(workspace, key)?.order ?? []).filter((id) => isCard(nodeOf(workspace, id)));
}

/** The ids without repeats, then every card that shares a folder with one of them. */
export function withFolderMates(workspace: Workspace, ids: readonly string[]): string[] {
  const all = new Set(ids);
  for (const id of [...all]) {
    const key = folderOf(workspace, id);
    if (key !== null) for (const mate of tabs(workspace, key)) all.add(mate);
  }
  return [...all];
}

/** Where the card is drawn, or would be if it were open. */
export function shownFrame(workspace: Workspace, id: string): Frame | undefined {
  return folderHolding(workspace, id)?.frame ?? nodeOf(workspace, id)?.frame;
}

/** The card's own place on the canvas: one that is folded away goes along with its folder, and is put there by spreading. */
export function ownPlace(workspace: Workspace, { id, frame: own }: Node): Frame {
  const folder = folderHolding(workspace, id);
  if (!folder) return own;
  const { active, frame, anchor = frame } = folder;
  return id === active ? frame : offset(own, frame.x - anchor.x, frame.y - anchor.y);
}

/** All nodes by their ids, with the frames that they are drawn at. `live`: where some are under the hand. */
export function drawnNodes({ nodes, folders }: Workspace, live?: ReadonlyMap<string, Frame>): Map<string, Node> {
  const drawn = new Map(
    nodes.map((node) => [node.id, live?.has(node.id) ? { ...node, frame: live.get(node.id)! } : node]),
  );
  for (const { active, order, frame } of Object.values(folders ?? {})) {
    for (const id of order) {
      const node = drawn.get(id);
      if (node) drawn.set(id, { ...node, frame: live?.get(active) ?? frame });
    }
  }
  return drawn;
}

/** The card that is drawn where this one is. */
export function shownCard(workspace: Workspace, id: string): string {
  return folderHolding(workspace, id)?.active ?? id;
}

/** The key of the folder whose open card this is. */
export function folderShownBy(workspace: Workspace, id: string): string | null {
  const key = folderOf(workspace, id);
  return key !== null && folderAt(workspace, key)?.active === id ? key : null;
}

export function setFolders(draft: Draft, folders: Readonly<Record<string, Folder>>): void {
  if (Object.keys(folders).length > 0) draft.folders = folders;
  else delete draft.folders;
}

function setFolder(draft: Draft, key: string, folder: Folder | null): void {
  const folders = new Map(Object.entries(draft.folders ?? {}));
  if (folder) folders.set(key, folder);
  else folders.delete(key);
  setFolders(draft, Object.fromEntries(folders));
}

const setFrame = (draft: Draft, id: string, frame: Frame) => changeNode(draft, id, (node) => ({ ...node, frame }));

/** Gives cards the frames that they are drawn at: the open card of a folder moves the folder. */
export function setShownFrames(draft: Draft, frames: ReadonlyMap<string, Frame>): void {
  const open = new Set<string>();
  const folders = Object.entries(draft.folders ?? {}).map(([key, folder]) => {
    const frame = frames.get(folder.active);
    if (frame) open.add(folder.active);
    return [key, frame ? { ...folder, frame } : folder] as const;
  });
  if (open.size > 0) setFolders(draft, Object.fromEntries(folders));
  changeNodes(
    draft,
    (node) => frames.has(node.id) && !open.has(node.id),
    (node) => ({ ...node, frame: frames.get(node.id)! }),
  );
}

export function setShownFrame(draft: Draft, id: string, frame: Frame): void {
  setShownFrames(draft, new Map([[id, frame]]));
}

/** Drops the names of groups that no node uses. */
export function dropGroupNames(draft: Draft): void {
  const names = Object.entries(draft.groups);
  if (names.length === 0) return;
  const used = new Set(draft.nodes.map((node) => node.group));
  const kept = names.filter(([id]) => used.has(id));
  if (kept.length < names.length) draft.groups = Object.fromEntries(kept);
}

export function joinGroup(draft: Draft, ids: Iterable<string>, group: string | null): void {
  const members = new Set(ids);
  changeNodes(
    draft,
    (node) => members.has(node.id) && node.group !== group,
    (node) => ({ ...node, group }),
  );
}

export function fold(draft: Draft, ids: readonly string[], active: string | undefined, key: string): string | null {
  const cards = new Set(withFolderMates(draft, ids).filter((id) => isCard(nodeOf(draft, id))));
  for (const id of cards) {
    const folder = folderOf(draft, id);
    if (folder !== null) spread(draft, folder);
  }
  if (cards.size < 2) return null;
  const members = draft.nodes.filter((node) => cards.has(node.id));
  const highest = members.reduce((top, node) => (node.z > top.z ? node : top));
  const open = members.find((node) => node.id === active) ?? highest;
  const { frame, group } = open;
  joinGroup(draft, cards, group);
  changeNodes(
    draft,
    ({ id }) => cards.has(id) && id !== open.id, // else one would be back at the window's edge when it leaves the folder
    (node) => without(node, 'dock'),
  );
  setFolder(draft, key, {
    active: open.id,
    order: stableSorted(members, (one, other) => readsBefore(one.frame, other.frame)).map((node) => node.id),
    frame,
    anchor: { x: frame.x, y: frame.y },
  });
  dropGroupNames(draft);
  return key;
}

export function spread(draft: Draft, key: string): void {
  const folder = folderAt(draft, key);
  if (!folder) return;
  const { frame } = folder;
  const placed = [frame];
  setFrame(draft, folder.active, frame);
  for (const id of tabs(draft, key)) {
    if (id === folder.active) continue;
    const home = ownPlace(draft, nodeOf(draft, id)!);
    const grown = inset(home, -ROOM_AROUND_SPREAD_CARDS, -ROOM_AROUND_SPREAD_CARDS);
    const taken = placed.some((other) => intersects(grown, other));
    const place = taken ? { ...home, x: Math.max(...placed.map(maxX)) + SPREAD_GAP, y: frame.y } : home;
    setFrame(draft, id, place);
    placed.push(place);
  }
  setFolder(draft, key, null);
}

export function addToFolder(draft: Draft, ids: readonly string[], target: string, key: string): string | null {
  const card = nodeOf(draft, target);
  if (!isCard(card)) return null;
  const home = folderOf(draft, target);
  const collected = new Set<string>();
  for (const id of ids) {
    if (id === target) continue;
    const folder = folderOf(draft, id);
    if (folder !== null && folder !== home) {
      for (const mate of tabs(draft, folder)) if (mate !== id) collected.add(mate);
      spread(draft, folder);
    }
    collected.add(id);
  }
  const held = home === null ? [] : folderAt(draft, home)!.order;
  const added = [...collected].filter((id) => isCard(nodeOf(draft, id)) && !held.includes(id));
  const open = added.at(-1);
  if (open === undefined) return null;

  const names = draft.groups;
  if (home === null) fold(draft, [target, ...added], open, key);
  joinGroup(draft, [target, ...added], card.group);
  draft.groups = names; // `fold` put all into the open card's group, and may have dropped the name of this one
  const { frame } = card;
  const folder: Folder =
    home === null
      ? { active: open, order: [target, ...added], frame, anchor: { x: frame.x, y: frame.y } }
      : { ...folderAt(draft, home)!, active: open, order: [...held, ...added] };
  setFolder(draft, home ?? key, folder);
  pruneFolders(draft);
  dropGroupNames(draft);
  return folderOf(draft, target);
}

export function takeOutOfFolder(draft: Draft, id: string, frame: Frame): void {
  const key = folderOf(draft, id);
  if (key === null) return;
  keepDocked(draft, new Set([id]));
  const folder = folderAt(draft, key)!;
  const order = folder.order.filter((other) => other !== id);
  setFrame(draft, id, frame);
  setFolder(draft, key, { ...folder, order, active: folder.active === id ? (order[0] ?? id) : folder.active });
  pruneFolders(draft);
}

/** A docked folder whose open card is about to leave stays at the window's edge, with the card that opens instead. */
export function keepDocked(draft: Draft, leaving: ReadonlySet<string>): void {
  for (const { active, order } of Object.values(draft.folders ?? {})) {
    if (!leaving.has(active) || !nodeOf(draft, active)?.dock) continue;
    const next = order.find((id) => !leaving.has(id));
    if (next !== undefined) openTab(draft, next);
  }
}

/** A folder that is docked at the window's edge stays there: the card that opens takes that place over. */
export function openTab(draft: Draft, id: string): void {
  const key = folderOf(draft, id);
  const folder = key === null ? undefined : folderAt(draft, key);
  if (!folder || folder.active === id) return;
  const dock = nodeOf(draft, folder.active)?.dock;
  setFolder(draft, key!, { ...folder, active: id });
  changeNode(draft, folder.active, (node) => without(node, 'dock'));
  changeNode(draft, id, (node) => (dock ? { ...node, dock } : without(node, 'dock')));
}

/** Takes missing cards out of every folder; one that is left with a single card dissolves, the card in its frame. */
export function pruneFolders(draft: Draft): void {
  for (const [key, folder] of Object.entries(draft.folders ?? {})) {
    const order = tabs(draft, key);
    if (order.length < 2) {
      if (order[0] !== undefined) setFrame(draft, order[0], folder.frame);
      setFolder(draft, key, null);
    } else if (order.length < folder.order.length || !order.includes(folder.active)) {
      setFolder(draft, key, { ...folder, order, active: order.includes(folder.active) ? folder.active : order[0]! });
    }
  }
}
