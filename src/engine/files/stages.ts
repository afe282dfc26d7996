// The hidden folders of this computer in which copies are built, noted for as long as they stand. What a killed engine has left
// there goes with the next one: nobody else would ever find it.
import { basename } from 'node:path';
import type { Database } from 'better-sqlite3';
import { attempt, report } from '../../shared/report.ts';
import { removeCopy } from './local-moves.ts';
import { STAGE } from './stage.ts';

const SCHEMA = 'create table if not exists file_stages (path text primary key) without rowid';

export class Stages {
  private readonly db: Database;

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
  }

  /** A copy to another drive goes on though there is no room for the note. */
  begin(path: string): void {
    attempt(() => this.db.prepare('insert or ignore into file_stages values (?)').run(path));
  }

  end(path: string): void {
    attempt(() => this.db.prepare('delete from file_stages where path = ?').run(path));
  }

  async removeLeft(): Promise<void> {
    for (const path of this.db.prepare('select path from file_stages').pluck().all() as string[]) {
      if (basename(path).startsWith(STAGE)) await removeCopy(path).catch(report);
      this.end(path);
    }
  }
}
