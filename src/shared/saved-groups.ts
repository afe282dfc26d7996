// Groups of cards that were saved to be opened again, as the engine tells of them, and the small rules that the window's
// screens of them share. Dates are milliseconds since 1970.

import { unionAll } from './rects.ts';
import { searchText } from './search-text.ts';
import { date, list, num, obj, optStr, str, strings } from './validate.ts';
import { parseConnection, parseNode, type Connection, type Frame, type Node } from './workspace.ts';

export interface SavedGroup {
  readonly id: string;
  readonly name: string;
  readonly details: string;
  /** Whose saved groups list it. */
  readonly workspace: string;
  /** The workspace that listed it before, and was deleted. */
  readonly cameFrom: string | null;
  readonly savedAt: number;
  /** Each with the frame that it had. */
  readonly nodes: readonly Node[];
  readonly connections: readonly Connection[];
  /** How many conversations were copied with it. */
  readonly conversations: number;
}

/** A group on a canvas that was saved, or opened again. */
export interface SavedGroupLink {
  readonly workspace: string;
  readonly group: string;
  readonly saved: string;
}

export interface SavedGroupsList {
  readonly groups: readonly SavedGroup[];
  /** Those whose conversations are still being copied. */
  readonly copying: readonly string[];
  readonly links: readonly SavedGroupLink[];
}

export interface SavedOpened {
  readonly workspace: string;
  readonly nodes: readonly string[];
  readonly group: string;
}

export interface SavedLive {
  /** null: it is open nowhere. */
  readonly workspace: string | null;
  readonly nodes: readonly string[];
}

export function parseSavedGroup(value: unknown, path = 'group'): SavedGroup {
  const group = obj(value, path);
  return {
    id: str(group.id, `${path}.id`),
    name: str(group.name, `${path}.name`),
    details: optStr(group.details, `${path}.details`) ?? '',
    workspace: str(group.workspace, `${path}.workspace`),
    cameFrom: optStr(group.cameFrom, `${path}.cameFrom`),
    savedAt: date(group.savedAt, `${path}.savedAt`),
    nodes: list(group.nodes, `${path}.nodes`, parseNode),
    connections: list(group.connections, `${path}.connections`, parseConnection),
    conversations: group.conversations == null ? 0 : num(group.conversations, `${path}.conversations`),
  };
}

function parseLink(value: unknown, path: string): SavedGroupLink {
  const { workspace, group, saved } = obj(value, path);
  return {
    workspace: str(workspace, `${path}.workspace`),
    group: str(group, `${path}.group`),
    saved: str(saved, `${path}.saved`),
  };
}

export function parseSavedGroupsList(value: unknown, path = 'savedGroups.list'): SavedGroupsList {
  const { groups, copying, links } = obj(value, path);
  return {
    groups: list(groups, `${path}.groups`, parseSavedGroup),
    copying: strings(copying, `${path}.copying`),
    links: list(links, `${path}.links`, parseLink),
  };
}

export function parseSavedOpened(value: unknown, path = 'savedGroups.open'): SavedOpened {
  const { workspace, nodes, group } = obj(value, path);
  return {
    workspace: str(workspace, `${path}.workspace`),
    nodes: strings(nodes, `${path}.nodes`),
    group: optStr(group, `${path}.group`) ?? '',
  };
}

export function parseSavedLive(value: unknown, path = 'savedGroups.live'): SavedLive {
  const { workspace, nodes } = obj(value, path);
  return { workspace: optStr(workspace, `${path}.workspace`), nodes: strings(nodes, `${path}.nodes`) };
}

/** The room that its cards took. */
export const savedBox = ({ nodes }: Pick<SavedGroup, 'nodes'>): Frame =>
  unionAll(nodes.map((node) => node.frame)) ?? { x: 0, y: 0, w: 0, h: 0 };

/** The saved group that a group on a canvas was saved as, or opened from. */
export function linkedSaved(all: SavedGroupsList | null, workspace: string, group: string): SavedGroup | null {
  const link = all?.links.find((one) => one.workspace === workspace && one.group === group);
  return all?.groups.find(({ id }) => id === link?.saved) ?? null;
}

export const savedMatches = ({ name, details }: Pick<SavedGroup, 'name' | 'details'>, query: string): boolean =>
  searchText(`${name} ${details}`).includes(searchText(query.trim()));
