// The engine's one file of data: opened, and looked through before anybody relies on it.
import { closeSync, constants, copyFileSync, existsSync, openSync, readSync, statSync } from 'node:fs';
import Database from 'better-sqlite3';

export type { Database } from 'better-sqlite3';

/** Grows with a change that an older version of this program could not read, or would harm. */
export const DATA_VERSION = 1;

/** A part of the data is gone, or only a newer version of this program understands it. */
export type DataFault = 'damaged' | 'newer';

export class UnusableData extends Error {
  readonly fault: DataFault;

  constructor(fault: DataFault) {
    super(`the data is ${fault}`);
    this.fault = fault;
  }
}

export const isDamage = (error: unknown): boolean =>
  /^SQLITE_(CORRUPT|NOTADB)/.test((error as NodeJS.ErrnoException).code ?? '');

/** The disk with the person's data has no room: they can help that themselves. */
export function isFull(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException;
  return code === 'SQLITE_FULL' || code === 'ENOSPC';
}

/**
 * With the write-ahead log every committed transaction survives the end of this process; `synchronous = FULL` would also
 * survive the end of power, at the price of a disk flush for each change.
 *
 * Only one engine can have it open: each keeps the workspaces in memory and would write over the other's changes. Another
 * one that is just ending is waited for (5 s), then this throws `SQLITE_BUSY`; `UnusableData` when the file is the reason.
 *
 * `older` sees the data of an older version of this program before they become such that it cannot read them.
 */
export function openDatabase(file: string, older?: (db: Database.Database) => void): Database.Database {
  const isNew = !existsSync(file);
  if (!isNew && statSync(file).size === 0) throw new UnusableData('damaged'); // what was ever opened is not empty
  const db = new Database(file);
  try {
    db.pragma('locking_mode = EXCLUSIVE');
    db.pragma('journal_mode = WAL');
    db.pragma('synchronous = NORMAL');
    db.pragma('foreign_keys = ON');
    const version = db.pragma('user_version', { simple: true }) as number;
    if (version > DATA_VERSION) throw new UnusableData('newer');
    if (!isWhole(db)) throw new UnusableData('damaged');
    if (version < DATA_VERSION) {
      if (!isNew) older?.(db);
      db.pragma(`user_version = ${DATA_VERSION}`);
    }
    return db;
  } catch (error) {
    db.close();
    throw isDamage(error) ? new UnusableData('damaged') : error;
  }
}

/** Without opening it. */
export function dataVersionOf(file: string): number {
  const version = Buffer.alloc(4);
  const open = openSync(file, 'r');
  readSync(open, version, 0, 4, 60); // where SQLite has `user_version`
  closeSync(open);
  return version.readInt32BE();
}

/** Reads every page, 50 MB in some 20 ms. */
const isWhole = (db: Database.Database): boolean => db.pragma('quick_check(1)', { simple: true }) === 'ok';

/** Tells whether the copy is sound. It becomes a file without others beside it. */
export function copyDatabase(from: string, to: string): boolean {
  copyFileSync(from, to, constants.COPYFILE_FICLONE);
  const db = new Database(to);
  db.pragma('journal_mode = DELETE');
  const isSound = db.pragma('integrity_check(1)', { simple: true }) === 'ok';
  db.close();
  return isSound;
}
