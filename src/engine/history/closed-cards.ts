// Where closed cards rest: in the history of their workspace, or, for plain shells, only until their closing can no longer
// be taken back. A row is written in the same transaction in which its card leaves the canvas.

import type { Database } from 'better-sqlite3';
import { report } from '../../shared/report.ts';
import { parseConnection, parseFolders, parseNode } from '../../shared/workspace.ts';
import type { ClosedCard } from './closed-card.ts';

export interface KeptCard extends ClosedCard {
  readonly workspace: string;
  readonly closedAt: number;
  /** The last line that it showed. */
  readonly preview: string | null;
  /** Its session was to go on. */
  readonly keptRunning: boolean;
  /** When its session ends; null when it goes on, or has ended. */
  readonly endsAt: number | null;
  /** It stands in the history; a plain shell does not. */
  readonly listed: boolean;
}

const SCHEMA = `
  create table if not exists closed_cards (
    node text primary key,
    workspace text not null references workspaces (id) on delete cascade,
    closed_at integer not null,
    -- 0: it is back on the canvas. How its session was closed still counts when the closing is done again
    away integer not null,
    listed integer not null,
    kept_running integer not null,
    ends_at integer,
    preview text,
    record text not null
  );
  create index if not exists closed_cards_of on closed_cards (workspace, away, closed_at);
`;

interface Row {
  readonly node: string;
  readonly workspace: string;
  readonly closed_at: number;
  readonly listed: number;
  readonly kept_running: number;
  readonly ends_at: number | null;
  readonly preview: string | null;
  readonly record: string;
}

/** A shell that was closed can come back at least as long as its notice offers that, also after a restart. */
const UNLISTED_MS = 3_600_000;

export class ClosedCards {
  private readonly statements;

  constructor(db: Database) {
    db.exec(SCHEMA);
    const old = Date.now() - UNLISTED_MS;
    db.prepare('delete from closed_cards where not away or (not listed and ends_at is null and closed_at < ?)').run(
      old,
    );
    this.statements = {
      put: db.prepare(
        `replace into closed_cards (node, workspace, closed_at, away, listed, kept_running, ends_at, preview, record)
         values (?, ?, ?, 1, ?, ?, ?, ?, ?)`,
      ),
      back: db.prepare('update closed_cards set away = 0, ends_at = null where node = ?'),
      ended: db.prepare('update closed_cards set ends_at = null where node = ? and ends_at = ?'),
      ending: db.prepare('select * from closed_cards where away and ends_at is not null'),
      quote: db.prepare('update closed_cards set preview = ? where node = ? and away and closed_at = ?'),
      last: db.prepare('select kept_running as keptRunning, preview from closed_cards where node = ?'),
      get: db.prepare('select * from closed_cards where node = ? and away'),
      listed: db.prepare(
        'select * from closed_cards where workspace = ? and away and listed order by closed_at desc, rowid',
      ),
      all: db.prepare('select * from closed_cards where workspace = ? and away'),
      drop: db.prepare('delete from closed_cards where node = ?'),
      title: db.prepare(`update closed_cards set record = json_set(record, '$.node.title', ?) where node = ?`),
    };
  }

  put(card: KeptCard): void {
    const { node, workspace, closedAt, listed, keptRunning, endsAt, preview, ...rest } = card;
    const flags = [Number(listed), Number(keptRunning)];
    const record = JSON.stringify({ node, ...rest });
    this.statements.put.run(node.id, workspace, closedAt, ...flags, endsAt, preview, record);
  }

  /** The card is on the canvas again. */
  back(node: string): void {
    this.statements.back.run(node);
  }

  /** Those whose sessions are still to end. */
  ending(): KeptCard[] {
    return (this.statements.ending.all() as Row[]).flatMap((row) => read(row) ?? []);
  }

  /** The card may have been closed once more meanwhile. */
  ended({ node, endsAt }: KeptCard): void {
    this.statements.ended.run(node.id, endsAt);
  }

  /** Answers whether the card still rests: it may have come back meanwhile. */
  quote({ node, closedAt }: KeptCard, words: string): boolean {
    return this.statements.quote.run(words, node.id, closedAt).changes > 0;
  }

  /** How the card was closed the last time. */
  last(node: string): Pick<KeptCard, 'keptRunning' | 'preview'> | null {
    const row = this.statements.last.get(node) as { keptRunning: number; preview: string | null } | undefined;
    return row ? { keptRunning: row.keptRunning === 1, preview: row.preview } : null;
  }

  get(node: string): KeptCard | null {
    const row = this.statements.get.get(node) as Row | undefined;
    return (row && read(row)) ?? null;
  }

  /** Also those that stand in no history. */
  all(workspace: string): KeptCard[] {
    return (this.statements.all.all(workspace) as Row[]).flatMap((row) => read(row) ?? []);
  }

  /** The latest first. */
  of(workspace: string): KeptCard[] {
    return (this.statements.listed.all(workspace) as Row[]).flatMap((row) => read(row) ?? []);
  }

  rename(node: string, title: string): void {
    this.statements.title.run(title, node);
  }

  drop(node: string): void {
    this.statements.drop.run(node);
  }
}

/** A card that does not read is left out, but stays stored. */
function read(row: Row): KeptCard | null {
  try {
    const { node, groupName, connections, arrows = [], folder, tab = null } = JSON.parse(row.record) as ClosedCard;
    const folders = folder && parseFolders({ [folder.key]: folder.folder }, 'folder');
    return {
      node: parseNode(node),
      groupName,
      connections: connections.map((cable) => parseConnection(cable, 'connection')),
      arrows: arrows.map((arrow) => parseNode(arrow)),
      folder: folders && { key: folder.key, folder: folders[folder.key]! },
      tab,
      workspace: row.workspace,
      closedAt: row.closed_at,
      preview: row.preview,
      keptRunning: row.kept_running === 1,
      endsAt: row.ends_at,
      listed: row.listed === 1,
    };
  } catch (error) {
    report(error);
    return null;
  }
}
