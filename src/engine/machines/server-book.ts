// The servers and their groups, in the order of the sidebar. The list is short: it is held in memory, and each change is
// written whole.
import type { Database } from 'better-sqlite3';
import type { Server } from '../../shared/machine-records.ts';

/** What is stored of a server. Which secrets there are is for the vault to say. */
export interface ServerSettings extends Omit<Server, 'hasSecret'> {
  /** How ssh reaches it, from the person's own configuration; a server to jump through wins over it. */
  readonly proxyCommand?: string;
}

const SCHEMA = `
  create table if not exists servers (
    id text primary key,
    position integer not null,
    settings text not null
  ) without rowid;
  create table if not exists server_groups (
    name text primary key,
    position integer not null
  ) without rowid;
  -- a server that is added again gets its cards back
  create table if not exists deleted_servers (
    name text primary key,
    alias text not null
  ) without rowid;
`;

export class ServerBook {
  servers: readonly ServerSettings[];
  groups: readonly string[];
  private readonly db: Database;
  private readonly write: (servers: readonly ServerSettings[], groups: readonly string[]) => void;

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
    const rows = db.prepare('select settings from servers order by position').pluck().all() as string[];
    this.servers = rows.map((row) => JSON.parse(row) as ServerSettings);
    this.groups = db.prepare('select name from server_groups order by position').pluck().all() as string[];
    const addServer = db.prepare('insert into servers (id, position, settings) values (?, ?, ?)');
    const addGroup = db.prepare('insert into server_groups (name, position) values (?, ?)');
    this.write = db.transaction((servers: readonly ServerSettings[], groups: readonly string[]) => {
      db.exec('delete from servers; delete from server_groups');
      servers.forEach((server, position) => addServer.run(server.id, position, JSON.stringify(server)));
      groups.forEach((group, position) => addGroup.run(group, position));
    });
  }

  byId(id: string): ServerSettings | undefined {
    return this.servers.find((server) => server.id === id);
  }

  byAlias(alias: string): ServerSettings | undefined {
    return this.servers.find((server) => server.alias === alias);
  }

  /** A new server goes to the end. */
  put(server: ServerSettings): void {
    const known = this.byId(server.id);
    this.store(known ? this.servers.map((one) => (one === known ? server : one)) : [...this.servers, server]);
  }

  /** The alias of the last deleted server of that name. */
  formerAlias(name: string): string | null {
    const found = this.db.prepare('select alias from deleted_servers where name = ?').pluck().get(name);
    return (found as string | undefined) ?? null;
  }

  /** Servers that were reached through it are then reached directly. */
  remove({ id, name, alias }: ServerSettings): void {
    this.db.prepare('replace into deleted_servers (name, alias) values (?, ?)').run(name, alias);
    const rest = this.servers.filter((server) => server.id !== id);
    this.store(rest.map((server) => (server.jumpServerID === id ? { ...server, jumpServerID: null } : server)));
  }

  addGroup(name: string): void {
    if (!this.groups.includes(name)) this.store(this.servers, [...this.groups, name]);
  }

  /** Also for a group that only servers name. */
  renameGroup(name: string, to: string): void {
    const servers = this.servers.map((server) => (server.group === name ? { ...server, group: to } : server));
    this.store(servers, [...new Set(this.groups.map((group) => (group === name ? to : group)))]);
  }

  deleteGroup(name: string): void {
    const servers = this.servers.map((server) => (server.group === name ? { ...server, group: null } : server));
    this.store(
      servers,
      this.groups.filter((group) => group !== name),
    );
  }

  /** The order may come from a window that has not yet heard of the latest change. */
  order(places: readonly Pick<ServerSettings, 'id' | 'group'>[], groups: readonly string[]): void {
    const moved = places.flatMap(({ id, group }) => {
      const server = this.byId(id);
      return server ? { ...server, group: group === null || this.hasGroup(group) ? group : server.group } : [];
    });
    this.store(
      reordered(this.servers, moved, ({ id }) => id),
      reordered(this.allGroups(), groups, (group) => group),
    );
  }

  private hasGroup(name: string): boolean {
    return this.allGroups().includes(name);
  }

  /** Those that only servers name come last. */
  private allGroups(): string[] {
    return [...new Set([...this.groups, ...this.servers.flatMap(({ group }) => group || [])])];
  }

  private store(servers: readonly ServerSettings[], groups = this.groups): void {
    this.write(servers, groups);
    this.servers = servers;
    this.groups = groups;
  }
}

/** The items in their new order. One that `ordered` lacks keeps its place. */
function reordered<T>(items: readonly T[], ordered: readonly T[], key: (item: T) => string): T[] {
  const rest = new Map(ordered.map((item) => [key(item), item]));
  const keys = new Set(items.map(key));
  const next = [...rest].filter(([id]) => keys.has(id)).map(([, item]) => item);
  return items.map((item) => (rest.has(key(item)) ? next.shift()! : item));
}
