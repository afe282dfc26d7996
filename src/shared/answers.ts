// What the engine answers and announces about workspaces. (Machines, alerts and sessions: `machine-records.ts` and
// `attention.ts`.)

import { num, obj, optStr, arr, str, strings, bool, groupMap } from './validate.ts';
import {
  parseConnection,
  parseFolders,
  parseFrame,
  parseNode,
  parsePoint,
  parseView,
  parseWorkspace,
  parseWorkspaceTabs,
  withGroupOrder,
  type Camera,
  type Connection,
  type Folder,
  type Frame,
  type Node,
  type Workspace,
  type WorkspaceTabs,
} from './workspace.ts';

export * from './attention.ts';
export * from './machine-records.ts';

/** What Undo and Redo would do now in a workspace: the names of the steps. */
export interface UndoState {
  readonly workspace: string;
  readonly rev: number;
  readonly undo: string | null;
  readonly redo: string | null;
  /** Cards that the step would take off the canvas. */
  readonly undoTakes: readonly string[];
  readonly redoTakes: readonly string[];
}

export interface Opened {
  readonly workspace: Workspace;
  /** Raised by one with every change of the workspace. */
  readonly rev: number;
  readonly undo?: UndoState;
}

/** The layout that the engine chose for an `arrange` intent. */
export interface Arranged {
  readonly frames: Readonly<Record<string, Frame>>;
  readonly camera: Camera;
  readonly principal: string | null;
  readonly workbench: boolean;
}

/**
 * Only `rev` comes with every result. The other fields are present just when the answer carried
 * them.
 */
export interface IntentResult {
  readonly rev: number;
  readonly node?: string;
  readonly connection?: string;
  readonly group?: string;
  readonly folder?: string;
  readonly arranged?: Arranged;
  readonly nodes?: readonly string[];
  /** The step that an `undo` or `redo` took. */
  readonly action?: string | null;
}

/**
 * An optional field that the engine did not send is absent here too, so whoever applies the patch
 * can tell "not mentioned" from "now empty".
 */
export interface Patch {
  readonly id: string;
  readonly rev: number;
  /** New and changed nodes, each complete. */
  readonly nodes: readonly Node[];
  readonly removed: readonly string[];
  readonly connections?: readonly Connection[];
  readonly groups?: Readonly<Record<string, string>>;
  readonly folders?: Readonly<Record<string, Folder>>;
  readonly view?: 'tabs' | 'canvas';
  /** null removes the arrangement. */
  readonly tabs?: WorkspaceTabs | null;
  /** An empty list removes the order. */
  readonly groupOrder?: readonly string[];
}

/** One row of the workspace list. */
export interface Summary {
  readonly id: string;
  readonly name: string;
  readonly icon: string;
  readonly color: string | null;
}

/** Cards that went to another workspace. */
export interface MoveResult {
  readonly move: string;
  readonly from: number;
  readonly to: number;
  readonly cards: number;
  /** How many cables were cut. */
  readonly cut: number;
  /** The card's title, when one card moved. */
  readonly title: string;
  readonly workspace: string;
}

/**
 * `path` is where the value stands in the answer and is passed on with each field: inside an
 * opened workspace the revision is checked as `result.undo.rev`.
 */
export function parseUndoState(value: unknown, path = 'undo'): UndoState {
  // The two lists may be missing or null and are then empty. The names of the steps become null
  // instead, which means that there is no such step.
  const { workspace, rev, undo, redo, undoTakes, redoTakes } = obj(value, path);
  return {
    workspace: str(workspace, `${path}.workspace`),
    rev: num(rev, `${path}.rev`),
    undo: optStr(undo, `${path}.undo`),
    redo: optStr(redo, `${path}.redo`),
    undoTakes: undoTakes == null ? [] : strings(undoTakes, `${path}.undoTakes`),
    redoTakes: redoTakes == null ? [] : strings(redoTakes, `${path}.redoTakes`),
  };
}

/**
 * Spreading false adds nothing, so a missing or null `undo` leaves no key behind at all.
 */
export function parseOpened(value: unknown, path = 'result'): Opened {
  const { workspace, rev, undo } = obj(value, path);
  return {
    workspace: parseWorkspace(workspace, `${path}.workspace`),
    rev: num(rev, `${path}.rev`),
    ...(undo != null && { undo: parseUndoState(undo, `${path}.undo`) }),
  };
}

/** All three fields are required here. */
function parseExactCamera(value: unknown, path: string): Camera {
  const { zoom } = obj(value, path);
  // `parsePoint` gets the whole camera and reads the point from it; only the zoom is left to check
  // here.
  return { ...parsePoint(value, path), zoom: num(zoom, `${path}.zoom`) };
}

export function parseArranged(value: unknown, path = 'arranged'): Arranged {
  const arranged = obj(value, path);
  // Frames are keyed by id, and the keys are carried over unchanged. The frame of card `a` is
  // checked under the path `arranged.frames.a`.
  const frames = Object.entries(obj(arranged.frames, `${path}.frames`));
  return {
    frames: Object.fromEntries(frames.map(([id, frame]) => [id, parseFrame(frame, `${path}.frames.${id}`)])),
    camera: parseExactCamera(arranged.camera, `${path}.camera`),
    principal: optStr(arranged.principal, `${path}.principal`),
    workbench: bool(arranged.workbench, `${path}.workbench`),
  };
}

/** An id stands alone or in an object. */
function parseId(value: unknown, path: string): string {
  // Both `'a'` and `{ id: 'a' }` give `'a'`. Anything else must get through `obj` and `str`, so a
  // number is not turned into an id.
  return typeof value === 'string' ? value : str(obj(value, path).id, `${path}.id`);
}

/**
 * Most fields are left out when they are null. `action` is tested against undefined instead,
 * because null is a value of its own there and its key has to stay.
 */
export function parseIntentResult(value: unknown, path = 'result'): IntentResult {
  const result = obj(value, path);
  return {
    rev: num(result.rev, `${path}.rev`),
    ...(result.node != null && { node: parseId(result.node, `${path}.node`) }),
    ...(result.connection != null && { connection: parseId(result.connection, `${path}.connection`) }),
    ...(result.group != null && { group: parseId(result.group, `${path}.group`) }),
    ...(result.folder != null && { folder: parseId(result.folder, `${path}.folder`) }),
    ...(result.arranged != null && { arranged: parseArranged(result.arranged, `${path}.arranged`) }),
    ...(result.nodes != null && { nodes: strings(result.nodes, `${path}.nodes`) }),
    ...(result.action !== undefined && { action: optStr(result.action, `${path}.action`) }),
  };
}

/**
 * The conditions differ on purpose between fields: `!= null` treats null like a missing field,
 * while `!== undefined` lets null through to the parser, as `tabs` needs in order to say that the
 * arrangement is gone.
 */
export function parsePatch(value: unknown, path = 'patch'): Patch {
  const patch = obj(value, path);
  // No nodes simply means that none changed, so an empty list will do.
  const nodes = patch.nodes == null ? [] : arr(patch.nodes, `${path}.nodes`);
  // Missing connections stay undefined, because an empty list says something else: it is truthy,
  // so it passes the check below and arrives as `connections: []`. An order of groups that comes
  // out of `withGroupOrder` as nothing likewise becomes `[]`, which removes the order.
  const cables = patch.connections == null ? undefined : arr(patch.connections, `${path}.connections`);
  return {
    id: str(patch.id, `${path}.id`),
    rev: num(patch.rev, `${path}.rev`),
    nodes: nodes.map((node, index) => parseNode(node, `${path}.nodes[${index}]`)),
    removed: strings(patch.removed, `${path}.removed`),
    ...(cables && {
      connections: cables.map((cable, index) => parseConnection(cable, `${path}.connections[${index}]`)),
    }),
    ...(patch.groups != null && { groups: groupMap(patch.groups, `${path}.groups`) }),
    ...(patch.folders != null && { folders: parseFolders(patch.folders, `${path}.folders`) }),
    ...(patch.view !== undefined && { view: parseView(patch.view) }),
    ...(patch.tabs !== undefined && { tabs: parseWorkspaceTabs(patch.tabs) }),
    ...(patch.groupOrder !== undefined && { groupOrder: withGroupOrder(patch.groupOrder).groupOrder ?? [] }),
  };
}

/**
 * A row without an icon gets an empty one, but an icon that is present must pass `str`. A missing
 * color becomes null and not an empty text.
 */
export function parseSummary(value: unknown, path = 'workspace'): Summary {
  const { id, name, icon, color } = obj(value, path);
  return {
    id: str(id, `${path}.id`),
    name: str(name, `${path}.name`),
    icon: icon === undefined ? '' : str(icon, `${path}.icon`),
    color: optStr(color, `${path}.color`),
  };
}

export function parseWorkspaceList(value: unknown): Summary[] {
  const rows = arr(obj(value, 'result').workspaces, 'result.workspaces');
  // The index goes into the path, so the name in the second row is checked as
  // `result.workspaces[1].name`. The rows keep the order in which the engine sent them.
  return rows.map((row, index) => parseSummary(row, `result.workspaces[${index}]`));
}

/**
 * The move and its numbers `from`, `to` and `cards` are required. A missing `cut` counts as 0
 * cables, and a title or workspace that is missing or null becomes an empty text, so readers of
 * the result need no check for null.
 */
export function parseMoveResult(value: unknown, path = 'result'): MoveResult {
  const { move, from, to, cards, cut, title, workspace } = obj(value, path);
  return {
    move: str(move, `${path}.move`),
    from: num(from, `${path}.from`),
    to: num(to, `${path}.to`),
    cards: num(cards, `${path}.cards`),
    cut: cut === undefined ? 0 : num(cut, `${path}.cut`),
    title: optStr(title, `${path}.title`) ?? '',
    workspace: optStr(workspace, `${path}.workspace`) ?? '',
  };
}
