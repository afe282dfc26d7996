import Database from 'better-sqlite3';

export type { Database } from 'better-sqlite3';

/**
 * Opens the engine's one file of data. With the write-ahead log every committed transaction survives the end of this
 * process; `synchronous = FULL` would also survive the end of power, at the price of a disk flush for each change.
 */
export function openDatabase(file: string): Database.Database {
  const db = new Database(file);
  db.pragma('journal_mode = WAL');
  db.pragma('synchronous = NORMAL');
  db.pragma('foreign_keys = ON');
  return db;
}
