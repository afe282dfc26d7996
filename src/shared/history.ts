// Closed cards, archived workspaces and the agents' conversations, as the engine tells of them, and the small rules that
// the screens of the history share. Dates are milliseconds since 1970.

import { CODING_AGENTS, codingAgent, type CodingAgent } from './coding-agents.ts';
import { FilePath } from './file-paths.ts';
import { searchText } from './search-text.ts';
import { parseTarget, type Target } from './target.ts';
import { bool, date, isRecord, list, obj, optStr, ProtocolError, str, strings } from './validate.ts';
import { parseNode, type Node } from './workspace.ts';

export interface HistoryCard {
  /** As it was when it was closed. */
  readonly node: Node;
  readonly archivedAt: number;
  /** The last meaningful line that it showed. */
  readonly preview: string | null;
  readonly groupName: string | null;
  /** Its session was to go on. */
  readonly keptRunning: boolean;
  readonly maestro: boolean;
  /** The Maestro card that had recruited it. */
  readonly recruiter: string | null;
  readonly role: { readonly name: string; readonly color: string } | null;
}

export interface HistoryList {
  readonly workspace: string;
  /** When the workspace itself was archived. */
  readonly archivedAt: number | null;
  readonly cards: readonly HistoryCard[];
  /** Cards whose sessions still run. */
  readonly running: readonly string[];
}

export interface ArchivedWorkspace {
  readonly id: string;
  readonly name: string;
  readonly icon: string;
  readonly color: string | null;
  readonly archivedAt: number;
}

/** Cards that are shown again; the first is the one to bring into view. */
export interface Reopened {
  readonly workspace: string;
  readonly nodes: readonly string[];
}

const STATUSES = ['open', 'archived', 'outside'] as const;
export type SessionStatus = (typeof STATUSES)[number];

/** One conversation that a coding agent keeps on some machine. */
export interface SessionEntry {
  readonly id: string;
  readonly title: string;
  readonly agent: CodingAgent;
  readonly target: Target;
  readonly folder: string;
  readonly updated: number;
  readonly status: SessionStatus;
  /** Where its card is, or was closed. */
  readonly workspace: string | null;
  readonly inArchivedWorkspace: boolean;
  readonly node: string | null;
  readonly conversation: string | null;
  readonly preview: string | null;
  readonly chat: boolean;
  readonly account?: string;
}

export interface HistorySessions {
  readonly entries: readonly SessionEntry[];
  readonly targets: readonly Target[];
  /** Machines that are still being searched. */
  readonly scanning: readonly Target[];
  /** How many older ones the engine has left out. */
  readonly older: number;
}

export interface TailMessage {
  /** The person wrote it. */
  readonly mine: boolean;
  readonly text: string;
}

/** A Maestro card with the cards that it had recruited. */
export interface MaestroRound {
  readonly maestro: HistoryCard;
  readonly recruits: readonly HistoryCard[];
}

export function parseHistoryCard(value: unknown, path = 'card'): HistoryCard {
  const card = obj(value, path);
  const role = card.role == null ? null : obj(card.role, `${path}.role`);
  return {
    node: parseNode(card.node, `${path}.node`),
    archivedAt: date(card.archivedAt, `${path}.archivedAt`),
    preview: optStr(card.preview, `${path}.preview`),
    groupName: optStr(card.groupName, `${path}.groupName`),
    keptRunning: bool(card.keptRunning, `${path}.keptRunning`),
    maestro: bool(card.maestro, `${path}.maestro`),
    recruiter: optStr(card.recruiter, `${path}.recruiter`),
    role: role && { name: str(role.name, `${path}.role.name`), color: str(role.color, `${path}.role.color`) },
  };
}

export function parseHistoryList(value: unknown, path = 'result'): HistoryList {
  const { workspace, archivedAt, cards, running } = obj(value, path);
  return {
    workspace: str(workspace, `${path}.workspace`),
    archivedAt: archivedAt == null ? null : date(archivedAt, `${path}.archivedAt`),
    cards: list(cards, `${path}.cards`, parseHistoryCard),
    running: strings(running, `${path}.running`),
  };
}

export function parseSessionEntry(value: unknown, path = 'entry'): SessionEntry {
  const entry = obj(value, path);
  const [given, state] = [str(entry.agent, `${path}.agent`), str(entry.status, `${path}.status`)];
  const agent = codingAgent(given);
  if (!agent) throw new ProtocolError(`${path}.agent: agente desconhecido "${given}"`);
  const status = STATUSES.find((known) => known === state);
  if (!status) throw new ProtocolError(`${path}.status: estado desconhecido "${state}"`);
  const { account } = entry;
  return {
    id: str(entry.id, `${path}.id`),
    title: str(entry.title, `${path}.title`),
    agent,
    target: parseTarget(entry.target, `${path}.target`),
    folder: optStr(entry.folder, `${path}.folder`) ?? '~',
    updated: date(entry.updated, `${path}.updated`),
    status,
    workspace: optStr(entry.workspace, `${path}.workspace`),
    inArchivedWorkspace: bool(entry.inArchivedWorkspace, `${path}.inArchivedWorkspace`),
    node: optStr(entry.node, `${path}.node`),
    conversation: optStr(entry.conversation, `${path}.conversation`),
    preview: optStr(entry.preview, `${path}.preview`),
    chat: bool(entry.chat, `${path}.chat`),
    ...(typeof account === 'string' && account && { account }),
  };
}

/** A conversation of an agent that this window does not know. */
export function unknownAgent(value: unknown): boolean {
  return (
    isRecord(value) && typeof value.agent === 'string' && !(CODING_AGENTS as readonly string[]).includes(value.agent)
  );
}

/** A newer engine may know more agents: their conversations are left out. */
export function parseHistorySessions(value: unknown, path = 'result'): HistorySessions {
  const { entries, targets, scanning, older } = obj(value, path);
  const known = list(entries, `${path}.entries`, (entry, at) =>
    unknownAgent(entry) ? [] : parseSessionEntry(entry, at),
  );
  return {
    entries: known.flat(),
    targets: list(targets, `${path}.targets`, parseTarget),
    scanning: list(scanning, `${path}.scanning`, parseTarget),
    older: typeof older === 'number' ? older : 0,
  };
}

export function parseTail(value: unknown, path = 'result'): TailMessage[] {
  return list(obj(value, path).messages, `${path}.messages`, (message, at) => {
    const { mine, text } = obj(message, at);
    return { mine: bool(mine, `${at}.mine`), text: str(text, `${at}.text`) };
  });
}

export function parseArchivedWorkspaces(value: unknown, path = 'result'): ArchivedWorkspace[] {
  return list(obj(value, path).workspaces, `${path}.workspaces`, (workspace, at) => {
    const { id, name, icon, color, archivedAt } = obj(workspace, at);
    return {
      id: str(id, `${at}.id`),
      name: str(name, `${at}.name`),
      icon: optStr(icon, `${at}.icon`) ?? '',
      color: optStr(color, `${at}.color`),
      archivedAt: date(archivedAt, `${at}.archivedAt`),
    };
  });
}

export function parseReopened(value: unknown, path = 'result'): Reopened {
  const { workspace, nodes } = obj(value, path);
  return { workspace: str(workspace, `${path}.workspace`), nodes: strings(nodes, `${path}.nodes`) };
}

/** Answers the workspace whose history has changed. */
export function parseHistoryChanged(value: unknown, path = 'history.changed'): string {
  return str(obj(value, path).workspace, `${path}.workspace`);
}

export function rounds(cards: readonly HistoryCard[]): MaestroRound[] {
  return cards.flatMap((maestro) => {
    if (!maestro.maestro) return [];
    const recruits = cards.filter(({ recruiter }) => recruiter === maestro.node.id);
    return recruits.length > 0 ? [{ maestro, recruits }] : [];
  });
}

const matches = (texts: readonly (string | null | undefined)[], query: string): boolean =>
  searchText(texts.map((text) => text ?? '').join(' ')).includes(searchText(query.trim()));

export function historyMatches({ node, preview, role, groupName }: HistoryCard, query: string): boolean {
  return matches([node.title, node.note?.text, preview, role?.name, node.terminal?.directory, groupName], query);
}

export function sessionMatches({ title, folder, preview }: SessionEntry, query: string): boolean {
  return matches([title, folder, preview], query);
}

/** Fits a narrow column; the end of a path tells more than its beginning. */
export function shortFolder(folder: string): string {
  const path = FilePath.fromHome(folder);
  const pieces = path.split('/').filter((piece) => piece !== '');
  return pieces.length > 3 ? `…/${pieces.slice(-2).join('/')}` : path;
}
