/*
 * Puts the wishes of one card towards another through Consent, one after the other, and gathers
 * those that come as far as a question to the person. Each question is answered with "session",
 * and the gathered list is compared with the second column of the table.
 */
import { expect, test } from 'vitest';
import { terminal } from '../../../test/cards.ts';
import type { AgentCommand, How } from '../../shared/approvals.ts';
import { Consent } from './consent.ts';

const cases: [wishes: How[], asked: How[]][] = [
  [
    ['screen', 'screen', 'card'],
    ['screen', 'card'],
  ],
  [
    ['message', 'outOfSight'],
    ['message', 'outOfSight'],
  ],
  [
    ['connect', 'recruit'],
    ['connect', 'recruit'],
  ],
  [['card', 'keys', 'screen'], ['card']],
];

test.each(cases)('of %j, each allowed for the session, the person is asked about %j', async (wishes, expected) => {
  const asked: How[] = [];
  const ask = (_workspace: string, request: object): Promise<string> => {
    asked.push((request as AgentCommand).how);
    return Promise.resolve('session');
  };
  // One instance serves the whole row, since what the person has allowed is kept in it.
  const consent = new Consent({ approvals: { ask }, servers: () => [], trust: () => {}, hasWindow: () => true });
  const shell = terminal('shell');
  const target = { ...shell, terminal: { ...shell.terminal!, agentCommands: 'ask' as const } };
  const { signal } = new AbortController();
  for (const how of wishes) {
    await consent.need({ workspace: 'w', asker: terminal('agent'), target, how, command: '', signal });
  }
  expect(asked).toEqual(expected);
});
