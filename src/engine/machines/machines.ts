// The person's servers: their settings, secrets and keys, and the connections to them.
import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import type { HostKey, Server, ServerBook as ServerList, ServerTest } from '../../shared/machine-records.ts';
import { reasonOf } from '../../shared/protocol.ts';
import { report } from '../../shared/report.ts';
import { Signal } from '../../shared/signal.ts';
import { EngineError, told, type Events } from '../method.ts';
import type { Vault } from '../vault/index.ts';
import { freeAlias, isAlias } from './alias.ts';
import { installAskpass } from './askpass.ts';
import { endLeftConnection } from './client-config.ts';
import { HostKeyQuestion } from './failures.ts';
import { HostKeys } from './host-keys.ts';
import { importHosts } from './import-hosts.ts';
import { Host, type RemoteMachine } from './host.ts';
import { loginSecrets, ownerOf, type Secrets } from './secrets.ts';
import { ServerBook, type ServerSettings } from './server-book.ts';
import { checkedServer } from './server-check.ts';
import { personalHosts } from './ssh-import.ts';

export interface MachinesOptions {
  db: Database;
  /** The engine's folder of data. */
  folder: string;
  vault: Vault;
  events: Events;
}

/** `keyInVault` is left out by callers that leave it as it is. */
export type SavedServer = Omit<ServerSettings, 'keyInVault'> & { keyInVault?: boolean };

/** Another address is another machine, whose key the person has not seen. */
const ADDRESS = ['host', 'port'] as const;
/** An open connection does not have what these say. */
const CONNECTION = [...ADDRESS, 'jumpServerID', 'user', 'forwardAgent'] as const;
/**
 * These count while no connection is open; one that is open has its log-in behind it.
 */
const LOGIN = [...CONNECTION, 'auth', 'keyPath', 'keyInVault'] as const;

const differs = (one: ServerSettings, other: ServerSettings, fields: readonly (keyof ServerSettings)[]): boolean =>
  fields.some((field) => one[field] !== other[field]);

/**
 * Joins what is kept apart for a server: settings in the book, secrets in the vault under its id,
 * and host keys, folder and `Host` under its alias. A `Host` gets functions rather than values, so
 * it reads the settings and secrets of the moment and a save need not build a new one.
 */
export class Machines {
  readonly book: ServerBook;
  /** A connection has been opened to the server of this alias. */
  readonly connected = new Signal<string>();
  private readonly vault: Vault;
  private readonly keys: HostKeys;
  private readonly events: Events;
  /** The engine's own; each server has a folder under its `ssh`. */
  private readonly folder: string;
  /**
   * By alias, filled by `hostOf` on first use: a server that nobody has used since the start has
   * no entry.
   */
  private readonly hosts = new Map<string, Host>();

  constructor({ db, folder, vault, events }: MachinesOptions) {
    this.book = new ServerBook(db);
    this.vault = vault;
    this.events = events;
    this.folder = folder;
    this.keys = new HostKeys(db, (alias) => this.folderOf(alias));
    installAskpass(folder);
    for (const { alias } of this.book.servers) endLeftConnection(this.folderOf(alias));
  }

  /** The machine that cards name by this alias. */
  host(alias: string): RemoteMachine {
    // Refuses an alias that the book lacks; `hostOf` alone would make a `Host` for it.
    this.settings(alias);
    return this.hostOf(alias);
  }

  list(): ServerList {
    const servers = this.book.servers.map((server): Server => {
      // Only whether the vault holds something is told, not what it holds.
      return { ...server, hasSecret: this.vault.kinds(ownerOf(server)).length > 0 };
    });
    return { servers, groups: this.book.groups };
  }

  /** Tells where every connection stands: a window that has just been opened knows of none. */
  announce(): void {
    for (const { status } of this.hosts.values()) if (status) this.events.send('server.status', status);
  }

  /**
   * Checks first, then stores the secrets, then the settings, and last resets the `Host` if it
   * needs that. The check throws before anything is written, so a refused save changes nothing.
   */
  async save(saved: SavedServer, secret: Partial<Secrets> = {}): Promise<string> {
    const { book } = this;
    const before = book.byId(saved.id);
    // A known server keeps its alias whatever `saved` says, because its folder, host keys and
    // `Host` are found by it.
    const alias = before?.alias ?? this.newAlias(saved);
    const keyInVault = saved.keyInVault ?? before?.keyInVault ?? false;
    // The stored command wins over one in `saved`, and stays when the caller leaves it out.
    // Spreading `false` adds nothing.
    const proxy = before?.proxyCommand !== undefined && { proxyCommand: before.proxyCommand };
    const server = checkedServer({ ...saved, alias, keyInVault, ...proxy }, book.servers);
    // An empty text does not erase the stored secret. Waiting here means that a vault that fails
    // leaves the settings as they were.
    for (const [kind, text] of Object.entries(secret)) if (text) await this.vault.set(ownerOf(server), kind, text);
    book.put(server);
    if (!before)
      this.events.send('server.status', { alias, state: 'idle' }); // the alias may have been another's
    else if (differs(before, server, ADDRESS)) this.keys.forget(alias);
    const host = this.hosts.get(alias);
    if (!before || !host) return server.id;
    const loginChanged = differs(before, server, LOGIN) || Object.keys(secret).length > 0;
    // An open connection survives a new password or `auth`, but not a new user or port. Without
    // one, any change to the log-in resets the `Host`, a new secret included.
    if (host.connected ? differs(before, server, CONNECTION) : loginChanged) host.reset();
    return server.id;
  }

  async duplicate(id: string, name: string): Promise<string> {
    const server = this.byId(id);
    const copy = { ...server, id: randomUUID().toUpperCase(), name };
    // Left blank so that a former alias of the new name is looked up; the original's alias would
    // come before it in `newAlias`.
    const alias = this.newAlias({ ...copy, alias: '' });
    // Before the book, so that a failure in the vault leaves no copy in the list without its
    // secrets.
    await this.vault.copy(ownerOf(server), ownerOf(copy));
    this.book.put({ ...copy, alias });
    this.keys.copy(server.alias, alias);
    return copy.id;
  }

  remove(id: string): void {
    const server = this.byId(id);
    const { alias } = server;
    // Collected before `book.remove`, which sets their `jumpServerID` to null; afterwards the
    // filter would find none.
    const through = this.book.servers.filter((one) => one.jumpServerID === id);
    this.book.remove(server);
    this.vault.forget(ownerOf({ id }));
    this.keys.forget(alias);
    // The servers that were reached through it are reset as well, since their way has changed, and
    // before the one they jumped through.
    for (const other of [...through.map((one) => one.alias), alias]) this.hosts.get(other)?.reset();
    this.hosts.delete(alias);
    rmSync(this.folderOf(alias), { recursive: true, force: true });
  }

  connect(id: string): void {
    const host = this.hostOf(this.byId(id).alias);
    // Does not log in a second time, but repeats the status for a window that missed it.
    if (host.connected && host.status) this.events.send('server.status', host.status);
    else host.connect().catch(() => {}); // the status tells why
  }

  async test(id: string): Promise<ServerTest> {
    try {
      await this.hostOf(this.byId(id).alias).test();
      return { ok: true };
    } catch (error) {
      // What the engine itself refuses, a server gone from the list included, becomes an answer;
      // any other error goes on to the caller.
      if (!(error instanceof EngineError)) throw error;
      const hostKey: { hostKey?: HostKey } = error instanceof HostKeyQuestion ? { hostKey: error.hostKey } : {};
      return { ok: false, message: reasonOf(error), ...hostKey };
    }
  }

  trust(alias: string, fingerprint: string): void {
    this.keys.trust(alias, fingerprint);
    // Compares the alias in the question, not that of the `Host`: the key asked about may belong
    // to a server on the way.
    for (const host of this.hosts.values()) if (host.status?.hostKey?.alias === alias) host.reset();
  }

  /** Adds the hosts of the person's own ssh configuration that are not in the list yet, and answers how many. */
  async importPersonal(group: string): Promise<number> {
    return importHosts(this.book, await personalHosts(), group);
  }

  /** The computer woke up, or its network changed. */
  networkChanged(): void {
    // Each probe runs on its own: one that fails is reported and holds up neither the others nor
    // the event.
    for (const host of this.hosts.values()) host.probe().catch(report);
    this.events.send('network.changed', {});
  }

  dispose(): void {
    for (const host of this.hosts.values()) host.reset();
  }

  byId(id: string): ServerSettings {
    const server = this.book.byId(id);
    if (!server) throw told('refused', 'Este servidor não está mais na lista.');
    return server;
  }

  private settings(alias: string): ServerSettings {
    const server = this.book.byAlias(alias);
    if (!server) throw told('refused', 'O servidor deste terminal não está mais na lista.');
    return server;
  }

  private hostOf(alias: string): Host {
    const known = this.hosts.get(alias);
    if (known) return known;
    const settings = (): ServerSettings => this.settings(alias);
    const host = new Host(alias, {
      settings,
      // Looked up at each call, so a changed jump is followed. Servers with the same jump share
      // its one `Host`.
      jump: () => {
        const jump = this.book.byId(settings().jumpServerID ?? '');
        return jump ? this.hostOf(jump.alias) : null;
      },
      secrets: () => loginSecrets(this.vault, settings()),
      trusted: () => this.keys.trusted(alias),
      hostKey: (offer) => this.keys.question(settings(), offer),
      status: (status) => {
        // The status goes out before `connected` is emitted, so windows are told ahead of its
        // listeners.
        this.events.send('server.status', status);
        if (status.state === 'connected') this.connected.emit(alias);
      },
      folder: this.folderOf(alias),
      programs: this.folder,
    });
    this.hosts.set(alias, host);
    return host;
  }

  /**
   * Tries the alias asked for, then the one that a deleted server of this name had. If that is
   * malformed or taken, a free one is made from the name and host.
   */
  private newAlias({ alias, name, host }: Pick<ServerSettings, 'alias' | 'name' | 'host'>): string {
    const taken = this.book.servers.map((server) => server.alias);
    const wanted = alias || this.book.formerAlias(name) || '';
    return isAlias(wanted) && !taken.includes(wanted) ? wanted : freeAlias([name, host], taken);
  }

  /** Where ssh finds what it needs for the server. */
  folderOf(alias: string): string {
    // The alias is one step of the path, and `remove` deletes this folder with all it holds: an
    // alias with slashes would lead elsewhere.
    return join(this.folder, 'ssh', alias);
  }
}
