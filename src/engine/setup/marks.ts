import type { Database } from 'better-sqlite3';

const SCHEMA = `
  create table if not exists setup_marks (mark text primary key) without rowid;
`;

/** What the setup has found to be true once, kept over restarts. */
export class SetupMarks {
  private readonly marks: Set<string>;
  private readonly db: Database;

  constructor(db: Database) {
    db.exec(SCHEMA);
    this.db = db;
    this.marks = new Set(db.prepare('select mark from setup_marks').pluck().all() as string[]);
  }

  has(mark: string): boolean {
    return this.marks.has(mark);
  }

  set(mark: string, on = true): void {
    if (on === this.has(mark)) return;
    this.db
      .prepare(on ? 'insert into setup_marks (mark) values (?)' : 'delete from setup_marks where mark = ?')
      .run(mark);
    if (on) this.marks.add(mark);
    else this.marks.delete(mark);
  }
}
