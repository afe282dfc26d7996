// The agent that does the small tasks: it writes commit messages, decides alerts in doubt, names chats. Here stands who can
// be chosen, and who does them then; the engine and the settings follow the same rule.

import { flag, oneOf } from './lenient.ts';
import { fieldsOf } from './validate.ts';

export const TASKS_AGENTS = ['claude', 'codex', 'antigravity'] as const;
export const TASKS_CHOICES = ['auto', ...TASKS_AGENTS] as const;

export type TasksAgentName = (typeof TASKS_AGENTS)[number];
export type TasksChoice = (typeof TASKS_CHOICES)[number];

export interface SeenAgent {
  readonly agent: TasksAgentName;
  /** Its program is on this computer. */
  readonly found: boolean;
  readonly signedIn: boolean;
}

export interface TasksAgentState {
  readonly choice: TasksChoice;
  /** Who does the tasks now. */
  readonly using: TasksAgentName | null;
  readonly agents: readonly SeenAgent[];
}

/** With the best one first. An agent that was not found gives way to the automatic choice. */
export function tasksOrder(choice: TasksChoice, agents: readonly SeenAgent[]): TasksAgentName[] {
  const found = agents.filter((one) => one.found);
  if (found.some(({ agent }) => agent === choice)) return [choice as TasksAgentName];
  const automatic = (['claude', 'codex'] as const).flatMap((name) => found.find(({ agent }) => agent === name) ?? []);
  return automatic.sort((a, b) => Number(b.signedIn) - Number(a.signedIn)).map(({ agent }) => agent);
}

export const resolveTasks = (choice: TasksChoice, agents: readonly SeenAgent[]): TasksAgentName | null =>
  tasksOrder(choice, agents)[0] ?? null;

export function parseTasksAgent(value: unknown): TasksAgentState {
  const { choice, using, agents } = fieldsOf(value);
  const seen = (Array.isArray(agents) ? agents : []).map(fieldsOf).flatMap(({ agent, found, signedIn }) => {
    const name = oneOf([...TASKS_AGENTS, null], agent, null);
    return name ? [{ agent: name, found: flag(found, false), signedIn: flag(signedIn, false) }] : [];
  });
  return {
    choice: oneOf(TASKS_CHOICES, choice, 'auto'),
    using: oneOf([...TASKS_AGENTS, null], using, null),
    agents: seen,
  };
}

const LABELS: Readonly<Record<TasksAgentName, string>> = {
  claude: 'Claude Code',
  codex: 'Codex',
  antigravity: 'Antigravity',
};

export const tasksAgentLabel = (agent: TasksAgentName): string => LABELS[agent];

/** With its small model, as far as the person knows it by a name. */
export function tasksAgentName(agent: string): string {
  if (agent === 'claude') return 'Claude Code · Haiku';
  return agent === 'codex' ? 'Codex' : 'Antigravity · Gemini Flash';
}
