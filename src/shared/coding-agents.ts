// The coding agents that the system knows.

import type { TerminalSpec } from './workspace.ts';

export const CODING_AGENTS = ['claude', 'codex', 'cursor', 'antigravity'] as const;

export type CodingAgent = (typeof CODING_AGENTS)[number];

/** Offered only when the engine can run them. */
export const MORE_AGENTS: readonly CodingAgent[] = ['cursor', 'antigravity'];

/** Nobody can give it instructions at its start, nor see whether a message would answer a question of permission. */
export const mustBeTold = (agent: CodingAgent): boolean => agent === 'cursor' || agent === 'antigravity';

/** Whether it takes the first message of a new conversation as the last word of its command line. */
export const canBeginWith = (agent: CodingAgent): boolean => agent !== 'antigravity';

/** What each agent can do, and how it is shown. */
export interface AgentTraits {
  readonly label: string;
  readonly shortName: string;
  readonly program: string;
  readonly symbol: string;
  readonly icon: string;
  /** It speaks with this program in place of a person: the engine has a driver for it. */
  readonly hasChat: boolean;
  readonly canBeMaestro: boolean;
  /** A saved conversation can be taken up again. */
  readonly resumes: boolean;
  readonly resumeExample: string;
  /** Its cards can be named by AI. */
  readonly namedByAI: boolean;
}

export const TRAITS = {
  claude: {
    label: 'Claude Code',
    shortName: 'Claude',
    program: 'claude',
    symbol: 'seal',
    icon: 'seal',
    hasChat: true,
    canBeMaestro: true,
    resumes: true,
    resumeExample: 'claude --resume <id>',
    namedByAI: true,
  },
  codex: {
    label: 'Codex',
    shortName: 'Codex',
    program: 'codex',
    symbol: 'brain',
    icon: 'brain',
    hasChat: true,
    canBeMaestro: true,
    resumes: true,
    resumeExample: 'codex resume <id>',
    namedByAI: true,
  },
  cursor: {
    label: 'Cursor CLI',
    shortName: 'Cursor',
    program: 'cursor-agent',
    symbol: 'cursorarrow.rays',
    icon: 'mousePointer2',
    hasChat: false,
    canBeMaestro: true,
    resumes: true,
    resumeExample: 'cursor-agent --resume <id>',
    namedByAI: false,
  },
  antigravity: {
    label: 'Antigravity',
    shortName: 'Antigravity',
    program: 'agy',
    symbol: 'arrow.up.circle',
    icon: 'circleArrowUp',
    hasChat: false,
    canBeMaestro: true,
    resumes: true,
    resumeExample: 'agy --conversation <id>',
    namedByAI: false,
  },
} as const satisfies Readonly<Record<CodingAgent, AgentTraits>>;

/** The agents with a chat. */
export type ChattingAgent = {
  [Agent in CodingAgent]: (typeof TRAITS)[Agent]['hasChat'] extends true ? Agent : never;
}[CodingAgent];

export function codingAgent(raw: unknown): CodingAgent | null {
  return CODING_AGENTS.find((agent) => agent === raw) ?? null;
}

export const agentTraits = (agent: CodingAgent): AgentTraits => TRAITS[agent];

export function agentIcon(raw: unknown): string {
  const agent = codingAgent(raw);
  return agent ? TRAITS[agent].icon : 'terminal';
}

export function offeredAgents(more: boolean): CodingAgent[] {
  return CODING_AGENTS.filter((agent) => more || !MORE_AGENTS.includes(agent));
}

export function quickStartChoices(more: boolean): (CodingAgent | 'shell')[] {
  return [...offeredAgents(more), 'shell'];
}

export const canChat = (agent: CodingAgent): agent is ChattingAgent => TRAITS[agent].hasChat;

export function namesByAI(terminal: TerminalSpec): boolean {
  const agent = codingAgent(terminal.agent);
  return agent !== null && TRAITS[agent].namedByAI && !terminal.maestro;
}
