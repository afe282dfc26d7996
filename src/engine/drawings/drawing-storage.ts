// The tables of the drawings. A picture is stored once, however many drawings show it, and its id tells its content.

import type { Database } from 'better-sqlite3';
import type { Scene } from '../../shared/drawings.ts';

const SCHEMA = `
  create table if not exists drawings (
    id text primary key,
    rev integer not null,
    elements text not null
  ) without rowid;
  create table if not exists drawing_pictures (
    id text primary key,
    record text not null
  );
  create table if not exists drawing_shows (
    drawing text not null references drawings (id) on delete cascade,
    picture text not null,
    primary key (drawing, picture)
  ) without rowid;
`;

/** What something still needs: the drawings of cards, also of closed ones, and those that copies begin with. */
const NEEDED = `
  select id from nodes
  union select node from closed_cards
  union select json_extract(launch, '$.drawing') from launches
    where node in (select id from nodes) or node in (select node from closed_cards)
  union select json_extract(value, '$.drawing') from clips, json_each(clips.record, '$.launches')
  union select json_extract(value, '$.drawing') from saved_groups, json_each(saved_groups.cards, '$.launches')
`;

const picturesOf = ({ elements }: Scene): string[] => [
  ...new Set(elements.flatMap(({ fileId, isDeleted }) => (typeof fileId === 'string' && !isDeleted ? fileId : []))),
];

export class DrawingStorage {
  private readonly db: Database;
  private readonly statements;

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
    this.statements = {
      get: db.prepare('select rev, elements from drawings where id = ?'),
      rev: db.prepare('select rev from drawings where id = ?').pluck(),
      put: db.prepare(
        `insert into drawings (id, rev, elements) values (?, ?, ?)
         on conflict (id) do update set rev = excluded.rev, elements = excluded.elements`,
      ),
      keep: db.prepare(
        'insert or ignore into drawings (id, rev, elements) select ?, rev, elements from drawings where id = ?',
      ),
      keepShown: db.prepare(
        'insert or ignore into drawing_shows (drawing, picture) select ?, picture from drawing_shows where drawing = ?',
      ),
      picture: db.prepare('insert or ignore into drawing_pictures (id, record) values (?, ?)'),
      hides: db.prepare('delete from drawing_shows where drawing = ?'),
      shows: db.prepare('insert into drawing_shows (drawing, picture) values (?, ?)'),
      pictures: db.prepare(
        'select id, record from drawing_pictures join drawing_shows on id = picture where drawing = ?',
      ),
      missing: db
        .prepare(
          'select picture from drawing_shows where drawing = ? and picture not in (select id from drawing_pictures)',
        )
        .pluck(),
      size: db
        .prepare(
          'select total(length(record)) from drawing_pictures join drawing_shows on id = picture where drawing = ?',
        )
        .pluck(),
      cardless: db.prepare('select id from drawings where id not in (select id from nodes)').pluck(),
    };
  }

  /** 0: it was never saved. */
  rev(id: string): number {
    return (this.statements.rev.get(id) as number | undefined) ?? 0;
  }

  load(id: string): Scene | null {
    const row = this.statements.get.get(id) as { elements: string } | undefined;
    if (!row) return null;
    const pictures = this.statements.pictures.all(id) as { id: string; record: string }[];
    const files = Object.fromEntries(pictures.map((picture) => [picture.id, JSON.parse(picture.record)]));
    return { elements: JSON.parse(row.elements) as Scene['elements'], files };
  }

  /** The drawing as it now is, under a name of its own; null when there is none. */
  keep(id: string): string | null {
    const rev = this.rev(id);
    if (rev === 0) return null;
    const name = `${id}@${rev}`;
    this.statements.keep.run(name, id);
    this.statements.keepShown.run(name, id);
    return name;
  }

  /** Answers the pictures that it shows and that are nowhere. */
  save(id: string, rev: number, scene: Scene): string[] {
    const { hides, missing, picture, put, shows } = this.statements;
    for (const [key, record] of Object.entries(scene.files)) picture.run(key, JSON.stringify(record));
    put.run(id, rev, JSON.stringify(scene.elements));
    hides.run(id);
    for (const key of picturesOf(scene)) shows.run(id, key);
    return missing.all(id) as string[];
  }

  /** As text, in characters. */
  size(id: string): number {
    return this.statements.size.get(id) as number;
  }

  /** Drawings without a card on a canvas. */
  cardless(): string[] {
    return this.statements.cardless.all() as string[];
  }

  /** Deletes those of the drawings that nothing needs any more, and the pictures that no drawing shows. */
  tidy(ids: readonly string[]): void {
    const { db } = this;
    const needed = new Set(db.prepare(NEEDED).pluck().all());
    const drop = db.prepare('delete from drawings where id = ?');
    db.transaction(() => {
      for (const id of ids) if (!needed.has(id)) drop.run(id);
      db.exec('delete from drawing_pictures where id not in (select picture from drawing_shows)');
    })();
  }

  /** All of it happens or nothing. */
  transaction<T>(run: () => T): T {
    return this.db.transaction(run)();
  }
}
