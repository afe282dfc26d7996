// An agent may be joined to several accounts of one provider. It says which one a command is for, since a guess could change the
// wrong one: `KESTRUN_ACCOUNT=Test aws …`.

import { quoted } from '../quoted.ts';
import type { StoredCloud } from './storage.ts';

/** What agents call an account: its name, unless another one has the same. */
const callOf = ({ id, name }: StoredCloud, all: readonly StoredCloud[]): string =>
  all.some((other) => other.id !== id && other.name === name) ? id : name;

/** `wanted` is empty when the agent names none. */
export function chosenAccount(accounts: readonly StoredCloud[], wanted: string): StoredCloud | undefined {
  if (wanted === '') return accounts.length === 1 ? accounts[0] : undefined;
  return accounts.find((account) => callOf(account, accounts) === wanted);
}

/** Tells the agent which accounts there are, and how its command would name each. */
export function choiceText(accounts: readonly StoredCloud[], wanted: string, command: string): string {
  const fault =
    wanted === ''
      ? `this agent is joined to ${accounts.length} accounts, and the command does not say for which one it is.`
      : `this agent is joined to no account "${wanted}" that this command could use (KESTRUN_ACCOUNT).`;
  const lines = accounts.map((account) => `  KESTRUN_ACCOUNT=${quoted(callOf(account, accounts), 'sh')} ${command}`);
  return [`${fault} Nothing was run.`, ...(lines.length > 0 ? ['Say it so:', ...lines] : [])].join('\n');
}
