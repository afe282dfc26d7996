// The secrets of servers and accounts. Each lies in the system's keyring where there is one, else sealed in the database,
// which also tells which secrets there are: that question never has to wait for a keyring that is still locked.
import type { Database } from 'better-sqlite3';
import { report } from '../../shared/report.ts';
import type { Seal } from './sealed.ts';

/** The system's own place for secrets. */
export interface Keyring {
  /** Fails where there is none after all. */
  find(): Promise<void>;
  get(name: string): Promise<string | null>;
  set(name: string, text: string): Promise<void>;
  delete(name: string): Promise<void>;
}

const SCHEMA = `
  create table if not exists secrets (
    owner text not null,
    kind text not null,
    sealed blob, -- null: in the keyring
    primary key (owner, kind)
  ) without rowid;
`;

export class Vault {
  private readonly db: Database;
  private readonly seal: Seal;
  private readonly keyring: Keyring | null;

  constructor(db: Database, seal: Seal, keyring: Keyring | null) {
    db.exec(SCHEMA);
    this.db = db;
    this.seal = seal;
    this.keyring = keyring;
  }

  /** Whether secrets go into the system's keyring. Without one they lie sealed in the database, with the key beside it. */
  async hasKeyring(): Promise<boolean> {
    if (!this.keyring) return false;
    return this.keyring.find().then(
      () => true,
      () => false,
    );
  }

  kinds(owner: string): string[] {
    return this.db.prepare('select kind from secrets where owner = ?').pluck().all(owner) as string[];
  }

  /** null when the vault has none, also when the person has deleted it from the keyring. */
  async get(owner: string, kind: string): Promise<string | null> {
    const row = this.db.prepare('select sealed from secrets where owner = ? and kind = ?').get(owner, kind);
    if (!row) return null;
    const { sealed } = row as { sealed: Buffer | null };
    const name = nameOf(owner, kind);
    const text = sealed ? this.unsealed(name, sealed) : await this.keyring?.get(name);
    return text ?? null;
  }

  async set(owner: string, kind: string, text: string): Promise<void> {
    const name = nameOf(owner, kind);
    const inKeyring = await this.putInKeyring(name, text);
    const sealed = inKeyring ? null : this.seal.close(name, text);
    this.db.prepare('replace into secrets (owner, kind, sealed) values (?, ?, ?)').run(owner, kind, sealed);
  }

  async copy(from: string, to: string): Promise<void> {
    for (const kind of this.kinds(from)) {
      const text = await this.get(from, kind);
      if (text !== null) await this.set(to, kind, text);
    }
  }

  /** The vault forgets them at once; what lies in the keyring goes as soon as that answers. */
  forget(owner: string): void {
    for (const kind of this.kinds(owner)) this.keyring?.delete(nameOf(owner, kind)).catch(report);
    this.db.prepare('delete from secrets where owner = ?').run(owner);
  }

  /** Like `forget`, but tells: it fails, and the vault still has the secret, when the keyring does not let go of it. */
  async remove(owner: string): Promise<void> {
    const kept = this.db.prepare('select kind from secrets where owner = ? and sealed is null').pluck().all(owner);
    for (const kind of kept as string[]) await this.keyring?.delete(nameOf(owner, kind));
    this.forget(owner);
  }

  private async putInKeyring(name: string, text: string): Promise<boolean> {
    try {
      await this.keyring?.set(name, text);
      return this.keyring !== null;
    } catch (error) {
      report(error); // there is none after all, or the person does not want to unlock it
      return false;
    }
  }

  private unsealed(name: string, sealed: Buffer): string | null {
    try {
      return this.seal.open(name, sealed);
    } catch (error) {
      report(error); // the key's file has been lost or replaced: the person types the secret again
      return null;
    }
  }
}

const nameOf = (owner: string, kind: string): string => `${owner}/${kind}`;
