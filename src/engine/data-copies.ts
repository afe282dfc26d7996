// Dated copies of the data, in a folder beside it: one a day, and one for each build of this program that begins to work
// with them. Of every day the last copy stays, for a few days. For whoever goes back to an older version of this program, the
// last data that it can read stay as well.
//
// A process of its own makes a copy and tries it, and only then it gets its name. Meanwhile the engine serves everybody: what
// changes goes into the second file, and the one that is being copied stays as it is.
import { spawn } from 'node:child_process';
import { mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { dataVersionOf, type Database } from './database.ts';

const KEPT_DAYS = 4;
const DAY = 24 * 60 * 60_000;
const HOUR = 60 * 60_000;
/** The start has other things to do first. */
const FIRST = 2000;
/** As SQLite has it by itself: after so many pages the second file is written back into the first. */
const WRITTEN_BACK = 1000;

/** With this argument the engine's program only makes a copy, and ends with an error when that is damaged. */
export const COPY = '--copy-data';

export interface Copy {
  readonly file: string;
  /** When it was made. */
  readonly at: number;
  readonly build: string;
}

const NAME = /^kestrun-(\d{4}-\d\d-\d\d)T(\d\d)(\d\d)(\d\d)-(\w+)\.db$/;

/** As a part of a file's name, on every system. */
export const dated = (at: number): string => new Date(at).toISOString().slice(0, 19).replaceAll(':', '');

/** Not in this process: the system would take the end of its reading for the end of all its locks on the file. */
function copied(from: string, to: string): Promise<boolean> {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [process.argv[1]!, COPY, from, to], { stdio: 'ignore', windowsHide: true });
    child.on('error', () => resolve(false));
    child.on('exit', (code) => resolve(code === 0));
  });
}

export class DataCopies {
  private readonly folder: string;
  private readonly build: string;

  constructor(folder: string, build: string) {
    this.folder = join(folder, 'copies');
    this.build = build.replace(/\W/g, '');
  }

  /** The newest first. */
  list(): Copy[] {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const copies = readdirSync(this.folder).flatMap((name): Copy[] => {
      const [, day, hours, minutes, seconds, build] = NAME.exec(name) ?? [];
      if (!day) return [];
      return [
        { file: join(this.folder, name), at: Date.parse(`${day}T${hours}:${minutes}:${seconds}Z`), build: build! },
      ];
    });
    return copies.toSorted((a, b) => b.at - a.at);
  }

  /** Makes copies from now on, each when it is due. */
  keep(db: Database, log: (text: string) => void): void {
    const look = (): void => {
      if (!this.isDue()) return;
      this.make(db).catch((error: unknown) => db.open && log(`sem cópia dos dados: ${String(error)}`));
    };
    setTimeout(look, FIRST).unref();
    setInterval(look, HOUR).unref();
  }

  /** The data as an older version has left them. */
  keepOlder(db: Database): void {
    const part = this.part();
    db.exec(`vacuum into '${part.replaceAll("'", "''")}'`);
    renameSync(part, this.next('older'));
  }

  private part(): string {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const part = join(this.folder, 'new.part');
    rmSync(part, { force: true });
    return part;
  }

  /** The last one stays the newest, whatever the clock told before. */
  private next(build: string): string {
    const after = (this.list()[0]?.at ?? 0) + 1000;
    return join(this.folder, `kestrun-${dated(Math.max(Date.now(), after))}-${build}.db`);
  }

  /** A clock that was set back may have left copies from the future. */
  private isDue(): boolean {
    const [newest] = this.list();
    return !newest || newest.build !== this.build || Math.abs(Date.now() - newest.at) >= DAY;
  }

  private async make(db: Database): Promise<void> {
    const part = this.part();
    try {
      db.pragma('wal_autocheckpoint = 0');
      const [{ busy }] = db.pragma('wal_checkpoint(TRUNCATE)') as [{ busy: number }];
      if (busy || !(await copied(db.name, part))) throw new Error('the copy is damaged');
      renameSync(part, this.next(this.build));
      this.dropOld();
    } finally {
      if (db.open) db.pragma(`wal_autocheckpoint = ${WRITTEN_BACK}`);
      rmSync(part, { force: true });
    }
  }

  private dropOld(): void {
    const days = new Set<number>();
    const versions = new Set<number>();
    for (const { file, at } of this.list()) {
      const [day, version] = [Math.floor(at / DAY), dataVersionOf(file)];
      const isWanted = !versions.has(version) || (!days.has(day) && days.size < KEPT_DAYS);
      if (!isWanted) rmSync(file, { force: true });
      days.add(day);
      versions.add(version);
    }
  }
}
