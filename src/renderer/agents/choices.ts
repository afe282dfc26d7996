// What a new terminal can run: a coding agent, or a plain shell.

import { accountAgent } from '../../shared/agent-accounts.ts';
import { agentTraits, type AgentTraits, type CodingAgent } from '../../shared/coding-agents.ts';
import { machineKey, type Target } from '../../shared/target.ts';
import { ICONS } from '../ui/icons.ts';

export type Choice = CodingAgent | 'shell';

export interface ChoiceInfo {
  readonly value: Choice;
  readonly label: string;
  /** The drawing of its tile. */
  readonly icon: string;
  /** What its command field holds; empty for the shell. */
  readonly program: string;
  /** The symbol of its cards. */
  readonly symbol: string;
}

const SHELL: ChoiceInfo = {
  value: 'shell',
  label: 'Shell',
  icon: ICONS.terminal,
  program: '',
  symbol: 'apple.terminal',
};

export const traitsOf = (choice: Choice): AgentTraits | null => (choice === 'shell' ? null : agentTraits(choice));

export function choiceInfo(choice: Choice): ChoiceInfo {
  if (choice === 'shell') return SHELL;
  const { label, program, symbol } = agentTraits(choice);
  return { value: choice, label, icon: ICONS[choice], program, symbol };
}

/** Changes when another agent with accounts, or another machine, is chosen. */
export const accountKey = (choice: Choice, target: Target): string =>
  `${accountAgent(choice) ?? ''}|${machineKey(target)}`;
