// Every change of a workspace is an intent: a record with a `kind` and the fields of that kind. The window applies it
// to what it shows and sends it; the engine applies it by the same rules (`apply-intent.ts`) and has the last word.

import { parseFileTree, POLICIES } from './card-specs.ts';
import { CODING_AGENTS } from './coding-agents.ts';
import { parseFrame, parsePoint } from './frame.ts';
import { listOf, mapOf, oneOf, optional, recordOf, type Parser, type RecordOf } from './record.ts';
import { parseTarget } from './target.ts';
import { bool, num, obj, optStr, ProtocolError, str } from './validate.ts';
import { parseDock } from './workspace.ts';

const ids = listOf(str);
const policy = oneOf(...POLICIES);
const onlyTrue: Parser<true> = (value, path) => {
  if (value === true) return value;
  throw new ProtocolError(`${path}: esperava verdadeiro`);
};
const arrowEnd: Parser<0 | 1> = (value, path) => {
  if (value === 0 || value === 1) return value;
  throw new ProtocolError(`${path}: esperava 0 ou 1`);
};

/** Where a new card goes while the workspace shows tabs: its group, and the card after whose tab it comes. */
const inTabs = { group: optional(optStr), insertAfter: optional(str) };

const lineStyle = {
  color: optional(str),
  background: optional(optStr),
  width: optional(num),
  fill: optional(str),
  strokeStyle: optional(str),
};

const textStyle = { font: optional(str), size: optional(num), bold: optional(bool), color: optional(str) };

const KINDS = {
  // cards and board items made by the engine
  createTerminal: {
    frame: parseFrame,
    target: parseTarget,
    title: str,
    directory: optional(optStr),
    agent: optional(optStr),
    maestro: optional(onlyTrue),
    command: optional(str),
    icon: optional(str),
    color: optional(optStr),
    conversation: optional(str),
    continueLast: optional(onlyTrue),
    account: optional(str),
    autoName: optional(onlyTrue),
    /** It shows its agent's chat from the beginning. */
    chat: optional(onlyTrue),
    ...inTabs,
  },
  createNote: { frame: parseFrame, text: str, ...inTabs },
  createFileTree: { frame: parseFrame, target: parseTarget, root: str, ...inTabs },
  createPortal: {
    frame: parseFrame,
    target: parseTarget,
    url: optional(optStr),
    title: optional(str),
    ...inTabs,
  },
  createCloudCard: { frame: parseFrame, account: str, ...inTabs },
  createDrawCard: { frame: parseFrame, ...inTabs },
  adoptSession: { target: parseTarget, session: str, frame: parseFrame, ...inTabs },
  installAgent: {
    agent: oneOf(...CODING_AGENTS),
    target: parseTarget,
    frame: parseFrame,
    title: str,
    directory: optional(optStr),
    ...inTabs,
  },
  newTab: { node: str, make: oneOf('terminal', 'shell', 'note') },
  addFiles: {
    at: parsePoint,
    paths: optional(ids),
    /** `copy`: where a server's file has been copied to on this computer. */
    items: optional(listOf(recordOf({ target: parseTarget, path: str, isFolder: bool, copy: optional(str) }))),
    ...inTabs,
  },
  addText: { frame: parseFrame, text: str, ...textStyle },
  addShape: {
    shape: oneOf('rectangle', 'diamond', 'ellipse', 'arrow', 'line'),
    from: parsePoint,
    to: parsePoint,
    startTarget: optional(str),
    endTarget: optional(str),
    ...lineStyle,
  },
  pasteNodes: { clip: str, visible: parseFrame },
  duplicateNodes: { nodes: ids },
  undo: {},
  redo: {},

  // cards
  moveNodes: { moves: listOf(recordOf({ node: str, frame: parseFrame })) },
  renameNode: { node: str, title: str },
  archiveNodes: { nodes: ids, keepRunning: bool, previews: optional(mapOf(str)) },
  discardNodes: { nodes: ids },
  deleteNodes: { nodes: ids },
  raiseNode: { node: str },
  setBlurred: { nodes: ids, blurred: bool },
  setPinned: { node: str, pinned: bool },
  setDock: { node: str, dock: (value, path) => (value == null ? null : parseDock(value, path)) },
  arrange: {
    nodes: ids,
    /** The free part of the canvas, in window pixels. */
    area: parseFrame,
    /** Most recently used first. */
    recent: optional(ids),
    lead: optional(optStr),
    selected: optional(optStr),
    /** The frames before the standard mode. */
    from: optional(mapOf(parseFrame)),
    mode: optional(oneOf('tiles')),
    /** Cards that are no obstacle. */
    aside: optional(ids),
  },

  // what a card holds
  setPortal: {
    node: str,
    url: optional(optStr),
    device: optional(optStr),
    target: optional(parseTarget),
    title: optional(str),
    named: optional(onlyTrue),
    profile: optional(optStr),
    whatsapp: optional(bool),
    agentSend: optional(policy),
  },
  setFileTree: { node: str, tree: parseFileTree, frame: optional(parseFrame) },
  setNoteText: { node: str, text: str },
  setNoteStyle: { node: str, color: optional(optStr), fontSize: optional(num) },
  setChatMode: { node: str, chat: bool },
  /** `account` "principal" is the agent's main account; `carry` takes the conversation along. */
  setTerminalAccount: { node: str, account: str, carry: optional(onlyTrue) },
  setFileView: { node: str, editor: bool },
  setDrawLook: { node: str, look: oneOf('clean', 'sketch') },

  // cables and groups
  connectNodes: { from: str, to: str, connectionKind: oneOf('agentLink', 'context') },
  disconnect: { connections: ids },
  groupNodes: { nodes: ids, name: str },
  ungroup: { nodes: optional(ids), group: optional(str) },
  renameGroup: { group: str, name: str },
  groupsReorder: { order: ids },

  // folders
  fold: { nodes: ids, active: optional(str) },
  spread: { folder: str },
  addToFolder: { nodes: ids, target: str },
  takeOutOfFolder: { node: str, frame: parseFrame },
  openTab: { node: str },

  // the tabs view
  tabsSetView: { view: oneOf('tabs', 'canvas'), selected: optional(optStr), inView: optional(optStr) },
  tabsShowGroup: { group: optStr },
  tabsActivate: { card: str },
  tabsSplit: { card: str, beside: str, side: oneOf('left', 'right', 'top', 'bottom') },
  tabsUnsplit: { card: str },
  tabsSetFractions: { card: str, path: listOf(num), fractions: listOf(num) },
  tabsMoveToGroup: { cards: ids, group: optStr },
  tabsMakeGroup: { cards: ids, name: str },
  tabsDropOnTabs: { cards: ids },

  // the agent team
  setMaestro: { node: str, maestro: bool },
  setRole: { node: str, role: optStr },
  setAgentCommands: { node: str, policy },

  // loose items of the board
  setText: { node: str, text: optional(str), ...textStyle, frame: optional(parseFrame) },
  setDrawing: { nodes: ids, ...lineStyle, text: optional(str) },
  moveArrowEnd: { node: str, end: arrowEnd, point: parsePoint, target: optional(str) },
} satisfies Readonly<Record<string, Parameters<typeof recordOf>[0]>>;

export type IntentKind = keyof typeof KINDS;

export type IntentOf<K extends IntentKind> = { [P in K]: { readonly kind: P } & RecordOf<(typeof KINDS)[P]> }[K];

export type Intent = IntentOf<IntentKind>;

const parsers = new Map(Object.entries(KINDS).map(([kind, fields]) => [kind, recordOf(fields)]));

export function parseIntent(value: unknown, path = 'intent'): Intent {
  const kind = str(obj(value, path).kind, `${path}.kind`);
  const parser = parsers.get(kind);
  if (!parser) throw new ProtocolError(`${path}.kind: mudança desconhecida "${kind}"`);
  return { kind, ...parser(value, path) } as Intent;
}
