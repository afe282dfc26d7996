// The cards of a saved group: how they are taken from a canvas, and how they come onto one again.

import { randomUUID } from 'node:crypto';
import { changeNode, type Draft } from '../../shared/draft.ts';
import { setFolders } from '../../shared/folders.ts';
import { offset, unionAll } from '../../shared/rects.ts';
import { bringTabs, resolvedTabs, savedEntry, single } from '../../shared/tabs.ts';
import { outlineOf } from '../../shared/tabs-placement.ts';
import { obj } from '../../shared/validate.ts';
import {
  parseFolders,
  type Folder,
  type Frame,
  type Node,
  type TabPane,
  type Workspace,
} from '../../shared/workspace.ts';
import { addCopies, clipOf, parseClip, type Clip } from '../workspaces/copies.ts';
import { roomFor } from '../workspaces/room.ts';
import type { Launch } from '../workspaces/storage.ts';

export interface SavedCards extends Clip {
  readonly folders: Readonly<Record<string, Folder>>;
  /** As they stood in the tabs view, if it had shown them. */
  readonly tabs?: readonly TabPane[];
}

export function parseSavedCards(value: unknown): SavedCards {
  const { folders, tabs } = obj(value, 'cards');
  return {
    ...parseClip(value)!,
    folders: parseFolders(folders, 'cards.folders'),
    ...(tabs !== undefined && { tabs: tabs as readonly TabPane[] }),
  };
}

export function cardsOf(workspace: Workspace, group: string, launchOf: (node: string) => Launch): SavedCards {
  const members = workspace.nodes.filter((node) => node.group === group).map((node) => node.id);
  const own = Object.entries(workspace.folders ?? {}).filter(([, { active }]) => members.includes(active));
  return {
    ...clipOf(workspace, members, launchOf),
    folders: Object.fromEntries(own),
    ...(savedEntry(workspace, group) && { tabs: resolvedTabs(workspace, group).tabs }),
  };
}

export interface OpenedCards {
  readonly group: string;
  /** In the order of the saved cards. */
  readonly ids: readonly string[];
  readonly launches: ReadonlyMap<string, Launch>;
}

/** A new group in free room, laid out as it was saved. */
export function openCards(draft: Draft, saved: SavedCards, name: string, visible: Frame | undefined): OpenedCards {
  const group = randomUUID();
  const hidden = new Set(
    Object.values(saved.folders).flatMap(({ order, active }) => order.filter((id) => id !== active)),
  );
  const box = unionAll(saved.nodes.filter((node) => !hidden.has(node.id)).map((node) => node.frame))!;
  const outline = outlineOf(box);
  const at = roomFor(draft, outline, visible);
  const [dx, dy] = [at.x - outline.x, at.y - outline.y];
  const nodes = saved.nodes.map((node) => ({ ...node, group }));
  const { ids, launches } = addCopies(draft, { ...saved, nodes }, dx, dy);
  const idOf = new Map(saved.nodes.map((node, index) => [node.id, ids[index]!]));
  for (const node of saved.nodes) keepPlaceInTeam(draft, node, idOf);
  const folders = Object.values(saved.folders).map(
    (folder) => [randomUUID(), movedFolder(folder, idOf, dx, dy)] as const,
  );
  if (folders.length > 0) setFolders(draft, { ...draft.folders, ...Object.fromEntries(folders) });
  draft.groups = { ...draft.groups, [group]: name };
  if (saved.tabs) bringTabs(draft, group, { tabs: saved.tabs.map((pane) => paneOf(pane, idOf)) });
  return { group, ids, launches };
}

const paneOf = (pane: TabPane, idOf: ReadonlyMap<string, string>): TabPane =>
  pane.card === undefined
    ? { ...pane, children: (pane.children ?? []).map((child) => paneOf(child, idOf)) }
    : single(idOf.get(pane.card)!);

/** Copies of single cards lose their part in a group; here the whole group is there again. */
function keepPlaceInTeam(draft: Draft, { id, pinned, terminal }: Node, idOf: ReadonlyMap<string, string>): void {
  const recruiter = terminal?.recruiter && idOf.get(terminal.recruiter);
  if (!pinned && !terminal?.maestro && !recruiter) return;
  changeNode(draft, idOf.get(id)!, (node) => ({
    ...node,
    ...(pinned && { pinned }),
    ...(node.terminal && {
      terminal: { ...node.terminal, ...(terminal?.maestro && { maestro: true }), ...(recruiter && { recruiter }) },
    }),
  }));
}

function movedFolder(folder: Folder, idOf: ReadonlyMap<string, string>, dx: number, dy: number): Folder {
  const { active, order, frame, anchor } = folder;
  return {
    active: idOf.get(active)!,
    order: order.flatMap((id) => idOf.get(id) ?? []),
    frame: offset(frame, dx, dy),
    ...(anchor && { anchor: { x: anchor.x + dx, y: anchor.y + dy } }),
  };
}
