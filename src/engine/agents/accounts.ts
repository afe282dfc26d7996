// The accounts of coding agents: their records, and which is the default. Their folders and keys lie elsewhere.
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { AccountAgent, AgentAccount } from '../../shared/agent-accounts.ts';
import { sameTarget, type Target } from '../../shared/target.ts';
import { told } from '../method.ts';

export type StoredAccount = Omit<AgentAccount, 'hasKey' | 'cards'>;

const SCHEMA = `
  -- in the order of their rowids
  create table if not exists agent_accounts (
    id text primary key,
    record text not null
  );
`;

export class Accounts {
  private readonly db: Database;
  private accounts: StoredAccount[];

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
    const rows = db.prepare('select record from agent_accounts order by rowid').pluck().all() as string[];
    this.accounts = rows.map((record) => JSON.parse(record) as StoredAccount);
  }

  /** In the order in which they were made. */
  get all(): readonly StoredAccount[] {
    return this.accounts;
  }

  find(id: string | undefined): StoredAccount | undefined {
    return this.accounts.find((account) => account.id === id);
  }

  get(id: string): StoredAccount {
    const account = this.find(id);
    if (!account) throw told('refused', 'Esta conta não existe mais.');
    return account;
  }

  of(agent: AccountAgent, target: Target): StoredAccount[] {
    return this.accounts.filter((account) => account.agent === agent && sameTarget(account.target, target));
  }

  add(account: Omit<StoredAccount, 'id'>): StoredAccount {
    const added = { id: randomUUID(), ...account };
    this.save([...this.accounts, added]);
    if (added.isDefault) this.setDefault(added.id, true);
    return added;
  }

  /** One account of each agent and machine may have the mark. */
  setDefault(id: string, isDefault: boolean): void {
    const { agent, target } = this.get(id);
    const rivals = this.of(agent, target);
    this.save(
      this.accounts.map((account) => {
        if (account.id === id) return { ...account, isDefault };
        return isDefault && rivals.includes(account) ? { ...account, isDefault: false } : account;
      }),
    );
  }

  remove(id: string): void {
    this.save(this.accounts.filter((account) => account.id !== id));
  }

  private save(accounts: StoredAccount[]): void {
    const before = new Map(this.accounts.map((account) => [account.id, account]));
    const put = this.db.prepare(
      'insert into agent_accounts (id, record) values (?, ?) on conflict (id) do update set record = excluded.record',
    );
    const drop = this.db.prepare('delete from agent_accounts where id = ?');
    this.db.transaction(() => {
      for (const account of accounts) {
        if (before.get(account.id) !== account) put.run(account.id, JSON.stringify(account));
        before.delete(account.id);
      }
      for (const id of before.keys()) drop.run(id);
    })();
    this.accounts = accounts;
  }
}
