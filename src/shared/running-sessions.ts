// Sessions that run on a machine, and agents that were started in them by hand.

import { codingAgent, type CodingAgent } from './coding-agents.ts';
import { parseSaid, type Said } from './said.ts';
import { parseTarget, type Target } from './target.ts';
import { arr, bool, obj, optStr, ProtocolError, str } from './validate.ts';

export interface TmuxSession {
  /** What `sessions.end` and `adoptSession` name it by. */
  readonly name: string;
  readonly title: string | null;
  readonly command: string | null;
  /** Its current folder. */
  readonly path: string;
  /** It belongs to the app. */
  readonly kestrun: boolean;
  readonly agent: CodingAgent | null;
  /** The agent was started outside the app. */
  readonly external: boolean;
  /** The cards that show it. */
  readonly cards: readonly { readonly workspace: string; readonly node: string }[];
  /** It can be brought onto the canvas. */
  readonly adoptable: boolean;
}

export interface SessionList {
  readonly target: Target;
  /** Its sessions outlive the app, in tmux or as Windows keeps them. */
  readonly tmux: boolean;
  readonly home: string | null;
  readonly sessions: readonly TmuxSession[];
}

const CONVERSION_PHASES = ['waiting', 'closing', 'reopening'] as const;
export type ConversionPhase = (typeof CONVERSION_PHASES)[number];

/** Terminal cards whose agent was started outside, and conversions under way, both by node id. */
export interface ExternalAgents {
  readonly cards: ReadonlyMap<string, CodingAgent>;
  readonly converting: ReadonlyMap<string, ConversionPhase>;
}

/** A fresh look at one card. */
export interface ExternalLook {
  readonly agent: CodingAgent | null;
  /** It is busy now. */
  readonly working: boolean;
}

export interface ConvertDone {
  readonly workspace: string;
  readonly node: string;
  readonly title: string;
  readonly agent: CodingAgent;
  readonly ok: boolean;
  readonly reason: Said | null;
}

const list = (value: unknown, path: string) => (value == null ? [] : arr(value, path));
const entries = (value: unknown, path: string) => (value == null ? [] : Object.entries(obj(value, path)));

function parseSession(value: unknown, path: string): TmuxSession {
  const session = obj(value, path);
  const flag = (field: string) => bool(session[field], `${path}.${field}`);
  return {
    name: str(session.name, `${path}.name`),
    title: optStr(session.title, `${path}.title`),
    command: optStr(session.command, `${path}.command`),
    path: optStr(session.path, `${path}.path`) ?? '',
    kestrun: flag('kestrun'),
    agent: codingAgent(session.agent),
    external: flag('external'),
    cards: list(session.cards, `${path}.cards`).map((card, index) => {
      const at = `${path}.cards[${index}]`;
      const { workspace, node } = obj(card, at);
      return { workspace: str(workspace, `${at}.workspace`), node: str(node, `${at}.node`) };
    }),
    adoptable: flag('adoptable'),
  };
}

export function parseSessionList(value: unknown, path = 'sessions.list'): SessionList {
  const { target, tmux, home, sessions } = obj(value, path);
  return {
    target: parseTarget(target, `${path}.target`),
    tmux: bool(tmux, `${path}.tmux`, true),
    home: optStr(home, `${path}.home`),
    sessions: list(sessions, `${path}.sessions`).map((session, index) =>
      parseSession(session, `${path}.sessions[${index}]`),
    ),
  };
}

function parsePhase(value: unknown, path: string): ConversionPhase {
  const phase = CONVERSION_PHASES.find((known) => known === value);
  if (phase) return phase;
  throw new ProtocolError(`${path}: desconhecido: ${String(value)}`);
}

export function parseExternalAgents(value: unknown, path = 'agents.external'): ExternalAgents {
  const { cards, converting } = obj(value, path);
  return {
    cards: new Map(
      entries(cards, `${path}.cards`).flatMap(([node, raw]) => {
        const agent = codingAgent(str(raw, `${path}.cards.${node}`));
        return agent ? [[node, agent]] : []; // a newer engine may know more agents
      }),
    ),
    converting: new Map(
      entries(converting, `${path}.converting`).map(([node, phase]) => [
        node,
        parsePhase(phase, `${path}.converting.${node}`),
      ]),
    ),
  };
}

export function parseExternalLook(value: unknown, path = 'terminal.external'): ExternalLook {
  const { agent, working } = obj(value, path);
  return { agent: codingAgent(optStr(agent, `${path}.agent`)), working: bool(working, `${path}.working`) };
}

export function parseConvertDone(value: unknown, path = 'convert.done'): ConvertDone {
  const { workspace, node, title, agent, ok, reason } = obj(value, path);
  const known = codingAgent(str(agent, `${path}.agent`));
  if (!known) throw new ProtocolError(`${path}.agent: desconhecido: ${String(agent)}`);
  return {
    workspace: str(workspace, `${path}.workspace`),
    node: str(node, `${path}.node`),
    title: optStr(title, `${path}.title`) ?? '',
    agent: known,
    ok: bool(ok, `${path}.ok`),
    reason: reason == null ? null : parseSaid(reason, `${path}.reason`),
  };
}
