import type { Database } from 'better-sqlite3';
import { report } from '../../shared/report.ts';
import type { SavedGroup } from '../../shared/saved-groups.ts';
import { parseSavedCards, type SavedCards } from './saved-cards.ts';

export interface StoredGroup extends Omit<SavedGroup, 'nodes' | 'connections' | 'conversations'> {
  readonly cards: SavedCards;
}

const SCHEMA = `
  create table if not exists saved_groups (
    id text primary key,
    name text not null,
    details text not null,
    workspace text not null,
    came_from text,
    saved_at integer not null,
    cards text not null
  );
  -- groups on canvases that were saved, or opened again. A group that goes may come back by an undo, so its link stays
  create table if not exists saved_group_links (
    canvas_group text primary key,
    saved text not null references saved_groups (id) on delete cascade
  ) without rowid;
`;

type Row = Omit<StoredGroup, 'cards'> & { readonly cards: string };

const SELECT =
  'select id, name, details, workspace, came_from as cameFrom, saved_at as savedAt, cards from saved_groups';

export class SavedStorage {
  private readonly statements;

  constructor(db: Database) {
    db.exec(SCHEMA);
    this.statements = {
      all: db.prepare(`${SELECT} order by saved_at desc, rowid desc`),
      get: db.prepare(`${SELECT} where id = ?`),
      put: db.prepare(
        `insert into saved_groups (id, name, details, workspace, came_from, saved_at, cards)
         values (@id, @name, @details, @workspace, @cameFrom, @savedAt, @cards)
         on conflict (id) do update set name = @name, details = @details, workspace = @workspace, came_from = @cameFrom,
           saved_at = @savedAt, cards = @cards`,
      ),
      edit: db.prepare('update saved_groups set name = ?, details = ? where id = ?'),
      move: db.prepare('update saved_groups set workspace = ? where id = ?'),
      leave: db.prepare('update saved_groups set workspace = ?, came_from = ? where workspace = ?'),
      drop: db.prepare('delete from saved_groups where id = ?'),
      link: db.prepare('replace into saved_group_links (canvas_group, saved) values (?, ?)'),
      links: db.prepare('select canvas_group, saved from saved_group_links').raw(),
    };
  }

  /** The latest first. One that does not read is left out, but stays stored. */
  all(): StoredGroup[] {
    return (this.statements.all.all() as Row[]).flatMap((row) => {
      try {
        return [read(row)];
      } catch (error) {
        report(error);
        return [];
      }
    });
  }

  get(id: string): StoredGroup | null {
    const row = this.statements.get.get(id) as Row | undefined;
    return row ? read(row) : null;
  }

  put({ cards, ...group }: StoredGroup): void {
    this.statements.put.run({ ...group, cards: JSON.stringify(cards) });
  }

  edit(id: string, name: string, details: string): void {
    this.statements.edit.run(name, details, id);
  }

  move(id: string, workspace: string): void {
    this.statements.move.run(workspace, id);
  }

  /** All that a workspace lists go to another one. Answers whether there were any. */
  leave(workspace: string, name: string, to: string): boolean {
    return this.statements.leave.run(to, name, workspace).changes > 0;
  }

  drop(id: string): void {
    this.statements.drop.run(id);
  }

  link(group: string, saved: string): void {
    this.statements.link.run(group, saved);
  }

  /** The saved group of each linked group on a canvas. */
  links(): Map<string, string> {
    return new Map(this.statements.links.all() as [string, string][]);
  }
}

const read = ({ cards, ...group }: Row): StoredGroup => ({ ...group, cards: parseSavedCards(JSON.parse(cards)) });
