// Which recruits are at work for their Maestros, for the next engine: agents in terminals go on meanwhile.
import type { Database } from 'better-sqlite3';
import { LateWrites } from '../late-writes.ts';

const SCHEMA = 'create table if not exists team_tasks (card text primary key) without rowid';

export class KeptTasks {
  private readonly db: Database;
  private readonly late = new LateWrites();

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
  }

  read(): readonly string[] {
    return this.db.prepare('select card from team_tasks').pluck().all() as string[];
  }

  /** Takes the place of what was kept before. */
  write(cards: readonly string[]): void {
    const put = this.db.prepare('insert into team_tasks values (?)');
    const write = this.db.transaction(() => {
      this.db.exec('delete from team_tasks');
      for (const card of cards) put.run(card);
    });
    this.late.put('tasks', write);
  }
}
