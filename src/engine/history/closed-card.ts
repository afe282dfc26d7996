// A card that has left the canvas, with what it leaned on there, so that it can come back as it was.

import { relayoutArrows } from '../../shared/arrows.ts';
import { changeNodes, without, type Draft } from '../../shared/draft.ts';
import { dropGroupNames, folderOf, joinGroup, nodeOf, setFolders } from '../../shared/folders.ts';
import { offset, sameFrame, unionAll } from '../../shared/rects.ts';
import { keepSinglePlaces, withoutPlaces } from '../../shared/single-places.ts';
import type { Connection, Folder, Frame, Node, Workspace } from '../../shared/workspace.ts';
import { topmost } from '../workspaces/new-nodes.ts';
import { roomFor } from '../workspaces/room.ts';
import { arrowsAt, bindAgain } from './bound-arrows.ts';
import { putTabsBack, tabPlaceOf, type TabPlace } from './tab-places.ts';

export interface ClosedCard {
  readonly node: Node;
  readonly groupName: string | null;
  /** Its cables; each comes back when both its cards are there. */
  readonly connections: readonly Connection[];
  /** Of the board, as they were bound to it. */
  readonly arrows: readonly Node[];
  readonly folder: { readonly key: string; readonly folder: Folder } | null;
  readonly tab: TabPlace | null;
}

export function closedCard(workspace: Workspace, node: Node): ClosedCard {
  const key = folderOf(workspace, node.id);
  return {
    node,
    groupName: (node.group !== null && workspace.groups[node.group]) || null,
    connections: workspace.connections.filter(({ from, to }) => from === node.id || to === node.id),
    arrows: arrowsAt(workspace, node.id),
    folder: key === null ? null : { key, folder: workspace.folders![key]! },
    tab: tabPlaceOf(workspace, node),
  };
}

/** Everything to its old place, as far as that is still free for it. */
export function putBack(draft: Draft, cards: readonly ClosedCard[]): void {
  for (const { node, folder } of cards) {
    if (node.dock && folder?.folder.active === node.id) undock(draft, folder.folder.order);
  }
  const before = [...draft.nodes];
  for (const { node, groupName } of cards) {
    draft.nodes.push(node);
    if (node.group !== null && groupName !== null && draft.groups[node.group] === undefined) {
      draft.groups = { ...draft.groups, [node.group]: groupName };
    }
  }
  const back = new Set(cards.map(({ node }) => node.id));
  for (const card of cards) joinFolder(draft, card, back);
  dropGroupNames(draft);
  keepSinglePlaces(draft, before);
  putTabsBack(draft, cards);
  connect(draft, cards);
}

/** The other cards of its folder only stood in for one that was open at the window's edge. */
const undock = (draft: Draft, mates: readonly string[]): void =>
  changeNodes(
    draft,
    ({ id }) => mates.includes(id),
    (node) => without(node, 'dock'),
  );

/** Into another workspace: on free room, in the view when there is one. */
export function putInto(draft: Draft, cards: readonly ClosedCard[], visible: Frame | undefined): void {
  const frames = cards.map(({ node, folder }) =>
    folder?.folder.active === node.id ? folder.folder.frame : node.frame,
  );
  const box = unionAll(frames)!;
  const at = roomFor(draft, box, visible);
  const base = topmost(draft);
  cards.forEach(({ node }, index) => {
    const frame = offset(frames[index]!, at.x - box.x, at.y - box.y);
    draft.nodes.push({ ...withoutPlaces(node), group: null, frame, z: base + index });
  });
  connect(draft, cards);
}

function connect(draft: Draft, cards: readonly ClosedCard[]): void {
  const known = new Set(draft.connections.map((cable) => cable.id));
  const cables = new Map(cards.flatMap(({ connections }) => connections.map((cable) => [cable.id, cable])));
  const back = [...cables.values()].filter(
    ({ id, from, to }) => !known.has(id) && nodeOf(draft, from) && nodeOf(draft, to),
  );
  if (back.length > 0) draft.connections = [...draft.connections, ...back];
  bindAgain(draft, cards);
  relayoutArrows(draft); // what one was bound to may have gone
}

/**
 * Also a folder that fell apart when the card left it, unless the person has moved what was left of it. Its cards may be in
 * another group now.
 */
function joinFolder(draft: Draft, { node: { id }, folder: was }: ClosedCard, back: ReadonlySet<string>): void {
  if (!was) return;
  const { key, folder } = was;
  const present = draft.folders?.[key];
  const isLeft = (mate: string): boolean => {
    const frame = nodeOf(draft, mate)?.frame;
    return folderOf(draft, mate) === null && frame !== undefined && (back.has(mate) || sameFrame(frame, folder.frame));
  };
  const mates = present ? present.order : folder.order.filter((mate) => mate !== id && isLeft(mate));
  if (mates.length === 0) {
    if (folder.active !== id) return;
    draft.nodes = draft.nodes.map((node) => (node.id === id ? { ...node, frame: folder.frame } : node));
    return;
  }
  const old = folder.order.filter((card) => card === id || mates.includes(card));
  const order = [...old, ...mates.filter((card) => !old.includes(card))];
  const stayed = mates.find((mate) => !back.has(mate)) ?? mates[0]!;
  const active = folder.active === id ? id : (present?.active ?? stayed);
  setFolders(draft, { ...draft.folders, [key]: { ...(present ?? folder), order, active } });
  joinGroup(draft, order, nodeOf(draft, stayed)!.group);
}
