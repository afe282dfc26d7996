import { agentTraits, codingAgent, type CodingAgent } from '../../shared/coding-agents.ts';
import type { Target } from '../../shared/target.ts';
import type { Node, TerminalSpec } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';

export const agentName = (agent: CodingAgent): string => agentTraits(agent).label;

/** What ran in a card. */
export function displayAgentLabel(agent: string | null | undefined): string {
  const known = codingAgent(agent);
  if (known) return agentName(known);
  return agent === 'shell' ? t('Shell') : t('Terminal');
}

/** What begins a heading, a quotation, or a line of a list. */
const MARKS = /^(?:[ \t]*(?:#+|>|(?:[-*+]|\d+[.)])(?: \[[ xX]\])?) )+/gm;

/** How a note begins, without the marks of its lines. */
export const noteLine = ({ note }: Node): string => (note?.text ?? '').replace(MARKS, '').replace(/\s+/g, ' ').trim();

/** Parts of a line that tells of a card. */
export const joined = (...parts: readonly string[]): string => parts.filter(Boolean).join(' · ');

/** What ran, on which machine, in which folder. */
export function terminalLine(terminal: TerminalSpec, placeName: (target: Target) => string): string {
  const agent = codingAgent(terminal.agent);
  const what = terminal.chat ? `${agent ? agentName(agent) : t('Agente')} · chat` : displayAgentLabel(terminal.agent);
  return joined(what, placeName(terminal.target), terminal.directory || '~');
}
