import { expect, test } from 'vitest';
import type { TasksAgentState, TasksChoice } from '../../shared/tasks-agent.ts';
import { settingsParts } from './parts.ts';
import { tasksSection } from './tasks-section.ts';

const claude = { agent: 'claude', found: true, signedIn: true } as const;
const codex = { agent: 'codex', found: true, signedIn: false } as const;

const CASES: [what: string, using: TasksAgentState['using'] | undefined, choice: TasksChoice, told: string[]][] = [
  ['before the engine has looked', undefined, 'auto', ['Procurando os agentes…', 'Automático']],
  [
    'who does them',
    'claude',
    'auto',
    ['Usando Claude Code · Haiku · conta Principal', 'Automático (Claude Code · Haiku)'],
  ],
  ['a missing login', 'codex', 'codex', ['Codex · sem login', 'Codex']],
  [
    'who stands in for one that is not there',
    'claude',
    'antigravity',
    ['Antigravity não encontrado · usando Claude Code · Haiku', 'Antigravity · Gemini Flash'],
  ],
  [
    'that there is nobody',
    null,
    'auto',
    ['Nenhum agente das tarefas neste computador: instale o Claude Code ou o Codex.', 'Automático'],
  ],
];

test.each(CASES)('the settings tell %s', (_, using, choice, told) => {
  const state = using === undefined ? undefined : { choice, using, agents: using ? [claude, codex] : [] };
  const el = tasksSection({ state: () => state, choice: () => choice, choose: () => {} }, settingsParts);
  const [status, picker] = ['.settings-status', '.picker'].map((part) => el.querySelector(part)!.textContent);
  expect([status, picker]).toEqual(told);
});
