// The agent team: a terminal may be its Maestro, may hold a role (a name on its badge), and says whether agents may run
// commands in it.

import { agentTraits, codingAgent } from './coding-agents.ts';
import { changeNode, without, type Draft } from './draft.ts';
import { nodeOf } from './folders.ts';
import type { IntentOf } from './intents.ts';
import { recordOf } from './record.ts';
import { str } from './validate.ts';
import type { AgentPolicy, Node, Role, TerminalSpec, Workspace } from './workspace.ts';

const focus = recordOf({ workspace: str, node: str });

/** A Maestro wants to bring a card before the person. */
export const parseMaestroFocus = (value: unknown) => focus(value, 'maestro.focus');

const made = recordOf({ workspace: str, maestro: str, node: str });

/** A Maestro has made a card beside its own. */
export const parseMaestroMade = (value: unknown) => made(value, 'maestro.made');
export type MaestroMade = ReturnType<typeof parseMaestroMade>;

/** In order of choice. */
export const ROLE_COLORS = ['orange', 'blue', 'red', 'purple', 'green', 'teal', 'pink', 'gray'] as const;

/** Names that differ only in letter case, accents or blanks around them name the same role. */
export function roleKey(name: string): string {
  return name.trim().normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
}

export function makeRole(name: string, node: Node, workspace: Workspace): Role {
  const trimmed = name.trim();
  const own = node.terminal?.role;
  if (own?.name === trimmed) return own;
  const others = workspace.nodes.flatMap((other) => (other.id === node.id ? [] : (other.terminal?.role ?? [])));
  const same = others.find((role) => roleKey(role.name) === roleKey(trimmed));
  if (same) return same;
  const free = ROLE_COLORS.find((color) => !others.some((role) => role.color === color));
  return { name: trimmed, color: free ?? ROLE_COLORS[others.length % ROLE_COLORS.length]!, instructions: '' };
}

export function isShellNode(node: Node | null | undefined): boolean {
  return node?.kind === 'terminal' && (node.terminal?.agent ?? 'shell') === 'shell';
}

export function canBeMaestro(node: Node | null | undefined): boolean {
  const agent = node?.kind === 'terminal' ? codingAgent(node.terminal?.agent) : null;
  return agent !== null && agentTraits(agent).canBeMaestro;
}

/** Whether agents may run commands in this terminal: its own choice, else to be asked on production servers. */
export function effectivePolicy(
  node: Node | null | undefined,
  servers: readonly { readonly alias: string; readonly production: boolean }[],
): AgentPolicy {
  const own = node?.terminal?.agentCommands;
  if (own) return own;
  const target = node?.terminal?.target;
  const server = target?.kind === 'host' && servers.find(({ alias }) => alias === target.alias);
  return server && server.production ? 'ask' : 'free';
}

/** The Maestro that this agent works for. One that has left the workspace, or is no Maestro any longer, leads nobody. */
export function leaderOf(workspace: Workspace, card: string): Node | undefined {
  const recruiter = nodeOf(workspace, card)?.terminal?.recruiter;
  const leader = recruiter ? nodeOf(workspace, recruiter) : undefined;
  return leader?.terminal?.maestro ? leader : undefined;
}

export const recruitsOf = ({ nodes }: Workspace, maestro: string): Node[] =>
  nodes.filter(({ terminal }) => terminal?.recruiter === maestro);

function changedTerminal(
  intent: IntentOf<'setMaestro' | 'setRole' | 'setAgentCommands'>,
  node: Node,
  terminal: TerminalSpec,
  workspace: Workspace,
): TerminalSpec {
  switch (intent.kind) {
    case 'setMaestro':
      return intent.maestro ? { ...terminal, maestro: true } : without(terminal, 'maestro');
    case 'setRole':
      return intent.role?.trim()
        ? { ...terminal, role: makeRole(intent.role, node, workspace) }
        : without(terminal, 'role');
    case 'setAgentCommands':
      return { ...terminal, agentCommands: intent.policy };
  }
}

export function applyMaestroIntent(
  draft: Draft,
  intent: IntentOf<'setMaestro' | 'setRole' | 'setAgentCommands'>,
): void {
  changeNode(draft, intent.node, (node) =>
    node.terminal ? { ...node, terminal: changedTerminal(intent, node, node.terminal, draft) } : node,
  );
}
