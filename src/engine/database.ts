import Database from 'better-sqlite3';

export type { Database } from 'better-sqlite3';

/**
 * Opens the engine's one file of data. With the write-ahead log every committed transaction survives the end of this
 * process; `synchronous = FULL` would also survive the end of power, at the price of a disk flush for each change.
 *
 * Only one engine can have it open: each keeps the workspaces in memory and would write over the other's changes. Another
 * one that is just ending is waited for (5 s), then this throws `SQLITE_BUSY`.
 */
export function openDatabase(file: string): Database.Database {
  const db = new Database(file);
  db.pragma('locking_mode = EXCLUSIVE');
  db.pragma('journal_mode = WAL');
  db.pragma('synchronous = NORMAL');
  db.pragma('foreign_keys = ON');
  return db;
}
