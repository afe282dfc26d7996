import type { Database } from 'better-sqlite3';
import type { LeftBehind } from '../terminals/last-screen.ts';

const SCHEMA = `
  create table if not exists left_behind (
    card text primary key,
    screen blob,
    directory text
  );
`;

/** Each may take half a megabyte. */
const MOST = 200;

/** What the ended sessions of closed cards left, until a new session in the card takes it up. */
export class LeftBehinds {
  private readonly db: Database;

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
  }

  keep(card: string, { screen, directory }: LeftBehind): void {
    this.db.prepare('replace into left_behind (card, screen, directory) values (?, ?, ?)').run(card, screen, directory);
    this.db.exec(`delete from left_behind where rowid <= (select max(rowid) from left_behind) - ${MOST}`);
  }

  take(card: string): LeftBehind | null {
    const taken = this.db.prepare('delete from left_behind where card = ? returning screen, directory').get(card);
    return (taken as LeftBehind | undefined) ?? null;
  }
}
