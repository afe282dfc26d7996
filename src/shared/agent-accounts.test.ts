/*
 * Puts one odd account between two good ones and checks that both good ones come through, whatever
 * becomes of the odd one.
 */
import { expect, test } from 'vitest';
import { type AgentAccount, parseAccounts } from './agent-accounts.ts';

const HOST = { kind: 'host', alias: 'api' };
/**
 * `read` null means that the account is dropped; otherwise only the fields named there are
 * compared.
 */
const given: [what: string, account: object | null, read: Partial<AgentAccount> | null][] = [
  ['an agent without accounts', { agent: 'cursor' }, null],
  ['an id that is no text', { id: 7 }, null],
  ['nothing', null, null],
  ['a newer kind and origin', { kind: 'team', origin: 'shared' }, { kind: 'unknown', origin: 'created' }],
  ['its machine inside a record', { target: { host: { alias: 'api' } } }, { target: HOST } as Partial<AgentAccount>],
  ['a host without a name', { target: { kind: 'host' } }, { target: { kind: 'local' } }],
  ['flags that are only nearly true', { isDefault: 1, hasKey: 'true' }, { isDefault: false, hasKey: false }],
];

for (const [what, account, read] of given) {
  test(`one account with ${what} leaves the others as they are`, () => {
    const good = { id: 'good', agent: 'codex' };
    // A null account stays null through `&&`, so the list really holds a null entry. Other cases
    // override the valid id and agent.
    const accounts = [good, account && { id: 'a', agent: 'claude', ...account }, good];
    const parsed = parseAccounts({ accounts });
    expect(parsed.filter(({ id }) => id === 'good')).toHaveLength(2);
    expect(parsed.filter(({ id }) => id !== 'good')).toMatchObject(read ? [read] : []);
  });
}
