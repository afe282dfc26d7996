// The keys of servers that the person trusts, by alias. The person's own `known_hosts` is only read.
import { rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import type { HostKey } from '../../shared/machine-records.ts';
import { told } from '../method.ts';
import { runProgram } from '../run-program.ts';
import { serverName } from './failures.ts';
import type { Offer } from './login.ts';
import type { ServerSettings } from './server-book.ts';

const SCHEMA = `
  create table if not exists host_keys (
    alias text primary key,
    fingerprint text not null
  ) without rowid;
`;

export class HostKeys {
  private readonly db: Database;
  private readonly folderOf: (alias: string) => string;
  /** The last one that each untrusted server has shown: only this can be trusted. */
  private readonly offered = new Map<string, string>();

  constructor(db: Database, folderOf: (alias: string) => string) {
    db.exec(SCHEMA);
    this.db = db;
    this.folderOf = folderOf;
  }

  trusted(alias: string): string | null {
    const found = this.db.prepare('select fingerprint from host_keys where alias = ?').pluck().get(alias);
    return (found as string | undefined) ?? null;
  }

  /** What the person is asked about a key that is new: at the first connection, or since the last one. */
  async question(server: ServerSettings, { keyType, fingerprint }: Offer): Promise<HostKey> {
    this.offered.set(server.alias, fingerprint);
    const personal = await inPersonalFile(server, fingerprint);
    const { alias, host } = server;
    const known = this.trusted(alias);
    const key = { alias, name: serverName(server), host, fingerprint, keyType };
    return { ...key, ...(personal && { personal }), ...(known !== null && { known }) };
  }

  trust(alias: string, fingerprint: string): void {
    if (this.offered.get(alias) !== fingerprint) {
      throw told('refused', 'o servidor já não mostra esta chave. Conecte de novo para conferi-la.');
    }
    this.forget(alias);
    this.db.prepare('insert into host_keys (alias, fingerprint) values (?, ?)').run(alias, fingerprint);
  }

  /** For the same machine under another alias. */
  copy(from: string, to: string): void {
    const fingerprint = this.trusted(from);
    if (fingerprint === null) return;
    this.db.prepare('replace into host_keys (alias, fingerprint) values (?, ?)').run(to, fingerprint);
  }

  forget(alias: string): void {
    this.offered.delete(alias);
    this.db.prepare('delete from host_keys where alias = ?').run(alias);
    rmSync(join(this.folderOf(alias), 'known_hosts'), { force: true });
  }
}

/** Whether the person's own ssh knows this key for the address, or another one. */
async function inPersonalFile({ host, port }: ServerSettings, fingerprint: string): Promise<'same' | 'other' | null> {
  const address = port === 22 ? host : `[${host}]:${port}`;
  const file = join(homedir(), '.ssh', 'known_hosts');
  const known = await runProgram(['ssh-keygen', '-l', '-F', address, '-f', file]).catch(() => null);
  if (known?.stdout.includes(fingerprint)) return 'same';
  return known?.stdout.includes('SHA256:') ? 'other' : null;
}
