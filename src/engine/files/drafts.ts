// Unsaved edits of files, as the window hands them over while the person types. They outlive the page, the card, the window
// and this program, and go only when the window says that the edit is saved or was given up.
import type { Database } from 'better-sqlite3';
import type { FileDraft } from '../../shared/files.ts';
import type { Target } from '../../shared/target.ts';
import type { Disk } from './disk.ts';
import { absolutePath } from './disks.ts';

const SCHEMA = `
  create table if not exists file_drafts (
    id text primary key,
    -- a server's name; empty for this computer
    machine text not null,
    path text not null,
    -- the version that the edit began from
    base text,
    text text not null,
    at integer not null
  );
`;

export interface PlacedDraft extends FileDraft {
  readonly target: Target;
  readonly path: string;
}

const machine = (target: Target): string => (target.kind === 'host' ? target.alias : '');

/** The window may have written the same path in another way when the edit was kept. */
function spellings(disk: Disk, path: string): string[] {
  const full = absolutePath(disk, path) ?? path;
  const { home } = disk;
  return [...new Set([full, path, ...(full.startsWith(home) ? [`~${full.slice(home.length)}`] : [])])];
}

export class FileDrafts {
  private readonly db: Database;

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
  }

  keep({ base, id, path, target, text }: PlacedDraft): void {
    this.db
      .prepare(
        `insert into file_drafts (id, machine, path, base, text, at) values (?, ?, ?, ?, ?, ?) on conflict do update
         set machine = excluded.machine, path = excluded.path, base = excluded.base, text = excluded.text, at = excluded.at`,
      )
      .run(id, machine(target), path, base, text, Date.now());
  }

  drop(id: string): void {
    this.db.prepare('delete from file_drafts where id = ?').run(id);
  }

  /** Those of one file, the latest first: as a rule there is one, and an answer has room for a few. */
  of(target: Target, disk: Disk, path: string): FileDraft[] {
    const paths = spellings(disk, path);
    const marks = paths.map(() => '?').join(', ');
    return this.db
      .prepare(
        `select id, base, text from file_drafts where machine = ? and path in (${marks}) order by at desc limit 3`,
      )
      .all(machine(target), ...paths) as FileDraft[];
  }

  /** A file, or the folder around it, has another path now. */
  moved(target: Target, disk: Disk, from: string, to: string): void {
    const move = this.db.prepare(
      `update file_drafts set path = ? || substr(path, length(?) + 1)
       where machine = ? and (path = ? or substr(path, 1, length(?)) = ?)`,
    );
    for (const old of spellings(disk, from)) {
      const inside = old + disk.paths.sep;
      move.run(to, old, machine(target), old, inside, inside);
    }
  }
}
