import { expect, test } from 'vitest';
import { accountLine, parseAgentInstalled, parseSetupStatus, planName, railSteps } from './setup.ts';

test('an empty status has its defaults, and names that only a newer engine knows drop their entry', () => {
  const empty = { completed: false, platform: 'linux', machine: '', system: '', person: '', packageManager: null };
  expect(parseSetupStatus({})).toEqual({ ...empty, tools: [], accounts: [], run: null });
  const { tools, accounts, run } = parseSetupStatus({
    tools: [
      { tool: 'brew', state: 'gone' },
      { tool: 'tmux', state: 'missing' },
    ],
    accounts: [{ agent: 'gemini', state: 'signedIn' }],
    run: { purpose: 'install', tool: 'brew' },
  });
  expect(tools).toEqual([{ tool: 'tmux', state: 'missing', version: null, code: null, installable: true }]);
  expect(accounts).toEqual([]);
  expect(run).toMatchObject({ purpose: 'install', tool: null, running: false });
});

const refused: [what: string, status: unknown, reason: string][] = [
  ['a list', [], 'setup: não é um objeto'],
  ['an unknown state', { tools: [{ tool: 'tmux', state: 'gone' }] }, 'setup.tools[0].state: desconhecido: gone'],
  ['a tool that is no text', { tools: [{ tool: 7 }] }, 'setup.tools[0].tool: não é texto'],
  ['an unknown purpose', { run: { purpose: 'update' } }, 'setup.run.purpose: desconhecido: update'],
  ['a channel as text', { run: { purpose: 'install', channel: '3' } }, 'setup.run.channel: não é número'],
  ['tools that are no list', { tools: {} }, 'setup.tools: não é uma lista'],
  ['a flag as text', { completed: 'yes' }, 'setup.completed: não é verdadeiro/falso'],
];

for (const [what, status, reason] of refused) {
  test(`a status with ${what} is refused whole`, () => expect(() => parseSetupStatus(status)).toThrow(reason));
}

test('an installed agent must be one that the window knows', () => {
  const installed = { workspace: 'w', node: 'n', agent: 'codex', target: { kind: 'host', alias: 'areia' } };
  expect(parseAgentInstalled(installed)).toEqual(installed);
  const other = { ...installed, agent: 'gemini' };
  expect(() => parseAgentInstalled(other)).toThrow('agents.installed.agent: desconhecido: gemini');
});

test('accounts and steps read as the person sees them', () => {
  expect(planName('free')).toBe('free');
  expect(accountLine({ email: null, plan: 'pro' })).toBe('Claude Pro');
  expect(accountLine({ email: 'ana@acme.com', plan: 'max' })).toBe('ana@acme.com · Claude Max');
  expect(railSteps(false)).toEqual(['install', 'tools', 'accounts', 'done']);
  expect(railSteps(true)).toContain('voice');
});
