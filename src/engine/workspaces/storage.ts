// The tables of the workspaces. A change writes what differs: its cards, and the parts (cables, groups, folders, ...) that
// it touched. The cost of a change therefore does not grow with the workspace.

import type { Database } from 'better-sqlite3';
import type { Patch, Summary } from '../../shared/answers.ts';
import { report } from '../../shared/report.ts';
import { parseNode, parseWorkspace, type Node, type Workspace } from '../../shared/workspace.ts';

/** What a workspace consists of beside its cards and its row in the list. */
const PARTS = ['connections', 'groups', 'folders', 'view', 'tabs', 'groupOrder'] as const;

/** A tmux session that ran before its card was made. */
export interface AdoptedSession {
  /** The app's own tmux, or the person's. */
  readonly server: 'ours' | 'theirs';
  readonly name: string;
  /** Seconds since 1970: a later session may get the same name. */
  readonly created: number;
}

/** How a card begins beyond what it shows. */
export interface Launch {
  /** Typed by the person, in place of an agent. */
  readonly command?: string;
  /** A saved conversation to take up. */
  readonly conversation?: string;
  /** Take up the folder's last conversation. */
  readonly continueLast?: true;
  /** What its agent is told first. */
  readonly message?: string;
  /** The card shows this session as long as it runs. */
  readonly session?: AdoptedSession;
  /** The kept drawing that a copied card begins with. */
  readonly drawing?: string;
}

/** For a card like another one: the same program, but no part in its conversation. */
export const sameProgram = ({ command }: Launch): Launch => (command ? { command } : {});

export interface Stored {
  readonly workspace: Workspace;
  readonly rev: number;
}

const SCHEMA = `
  create table if not exists workspaces (
    id text primary key,
    position integer not null,
    rev integer not null,
    name text not null,
    icon text not null,
    color text
  );
  create table if not exists workspace_parts (
    workspace text not null references workspaces (id) on delete cascade,
    part text not null,
    value text not null,
    primary key (workspace, part)
  ) without rowid;
  -- in the order of their rowids
  create table if not exists nodes (
    workspace text not null references workspaces (id) on delete cascade,
    id text not null,
    record text not null,
    unique (workspace, id)
  );
  create table if not exists launches (
    node text primary key,
    launch text not null
  ) without rowid;
  create table if not exists clips (
    id text primary key,
    record text not null
  );
  create index if not exists nodes_by_id on nodes (id);
  -- out of the list, with all that they hold
  create table if not exists archived_workspaces (
    workspace text primary key references workspaces (id) on delete cascade,
    at integer not null
  ) without rowid;
`;

/** How many copies of cards are kept for pasting. */
const CLIPS = 20;

export class Storage {
  private readonly db: Database;
  private readonly statements;

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
    this.statements = {
      list: db.prepare(
        `select id, name, icon, color from workspaces
         where id not in (select workspace from archived_workspaces) order by position`,
      ),
      archived: db.prepare(
        `select id, name, icon, color, at from workspaces join archived_workspaces on id = workspace order by at desc`,
      ),
      archive: db.prepare('insert or ignore into archived_workspaces (workspace, at) values (?, ?)'),
      restore: db.prepare('delete from archived_workspaces where workspace = ?'),
      drop: db.prepare('delete from workspaces where id = ?'),
      workspaceOf: db.prepare('select workspace from nodes where id = ?').pluck(),
      workspace: db.prepare('select id, name, icon, color, rev from workspaces where id = ?'),
      parts: db.prepare('select part, value from workspace_parts where workspace = ?'),
      nodes: db.prepare('select record from nodes where workspace = ? order by rowid'),
      setRev: db.prepare('update workspaces set rev = ? where id = ?'),
      setPart: db.prepare('replace into workspace_parts (workspace, part, value) values (?, ?, ?)'),
      dropPart: db.prepare('delete from workspace_parts where workspace = ? and part = ?'),
      setNode: db.prepare(
        `insert into nodes (workspace, id, record) values (?, ?, ?)
         on conflict (workspace, id) do update set record = excluded.record`,
      ),
      dropNode: db.prepare('delete from nodes where workspace = ? and id = ?'),
      launch: db.prepare('select launch from launches where node = ?'),
      setLaunch: db.prepare('replace into launches (node, launch) values (?, ?)'),
      insert: db.prepare(
        `insert into workspaces (id, position, rev, name, icon, color)
         values (?, (select coalesce(max(position), 0) + 1 from workspaces), 0, ?, ?, ?)`,
      ),
      update: db.prepare('update workspaces set name = ?, icon = ?, color = ? where id = ?'),
      setPosition: db.prepare('update workspaces set position = ? where id = ?'),
      clip: db.prepare('select record from clips where id = ?'),
      addClip: db.prepare('insert into clips (id, record) values (?, ?)'),
      dropOldClips: db.prepare(
        `delete from clips where rowid not in (select rowid from clips order by rowid desc limit ${CLIPS})`,
      ),
    };
  }

  /** All of it happens or nothing. */
  transaction<T>(run: () => T): T {
    return this.db.transaction(run)();
  }

  list(): Summary[] {
    return this.statements.list.all() as Summary[];
  }

  /** The latest first. */
  archived(): (Summary & { readonly at: number })[] {
    return this.statements.archived.all() as (Summary & { at: number })[];
  }

  archive(id: string): void {
    this.statements.archive.run(id, Date.now());
  }

  restore(id: string): void {
    this.statements.restore.run(id);
  }

  drop(id: string): void {
    this.statements.drop.run(id);
  }

  /** Where the card stands now. */
  workspaceOf(node: string): string | null {
    return (this.statements.workspaceOf.get(node) as string | undefined) ?? null;
  }

  load(id: string): Stored | null {
    const row = this.statements.workspace.get(id) as (Summary & { rev: number }) | undefined;
    if (!row) return null;
    const { rev, ...summary } = row;
    const parts = this.statements.parts.all(id) as { part: string; value: string }[];
    const workspace = parseWorkspace({
      ...summary,
      ...Object.fromEntries(parts.map(({ part, value }) => [part, JSON.parse(value) as unknown])),
    });
    const records = this.statements.nodes.all(id) as { record: string }[];
    return { workspace: { ...workspace, nodes: records.flatMap(({ record }) => readNode(record)) }, rev };
  }

  /** Writes what differs between the two states. */
  save(before: Workspace, after: Workspace, patch: Patch): void {
    const { id } = after;
    this.statements.setRev.run(patch.rev, id);
    for (const part of PARTS) {
      if (after[part] === before[part]) continue;
      if (after[part] === undefined) this.statements.dropPart.run(id, part);
      else this.statements.setPart.run(id, part, JSON.stringify(after[part]));
    }
    for (const node of patch.removed) this.statements.dropNode.run(id, node);
    for (const node of patch.nodes) this.statements.setNode.run(id, node.id, JSON.stringify(node));
  }

  launch(node: string): Launch {
    const row = this.statements.launch.get(node) as { launch: string } | undefined;
    return row ? (JSON.parse(row.launch) as Launch) : {};
  }

  setLaunch(node: string, launch: Launch): void {
    if (Object.keys(launch).length > 0) this.statements.setLaunch.run(node, JSON.stringify(launch));
  }

  insert({ id, name, icon, color }: Summary): void {
    this.statements.insert.run(id, name, icon, color);
  }

  update({ id, name, icon, color }: Summary): void {
    this.statements.update.run(name, icon, color, id);
  }

  order(ids: readonly string[]): void {
    this.transaction(() => ids.forEach((id, index) => this.statements.setPosition.run(index + 1, id)));
  }

  clip(id: string): unknown {
    const row = this.statements.clip.get(id) as { record: string } | undefined;
    return row ? (JSON.parse(row.record) as unknown) : null;
  }

  addClip(id: string, record: unknown): void {
    this.transaction(() => {
      this.statements.addClip.run(id, JSON.stringify(record));
      this.statements.dropOldClips.run();
    });
  }
}

/** A card that does not read is left out, but stays stored. */
function readNode(record: string): Node[] {
  try {
    return [parseNode(JSON.parse(record))];
  } catch (error) {
    report(error);
    return [];
  }
}
