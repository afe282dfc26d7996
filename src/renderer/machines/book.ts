// The machines that the engine knows, as the window last heard of them. The engine owns them: every change goes there as
// a request, and the book then reads the whole list again.

import type { Disposer } from '../../shared/disposers.ts';
import {
  parseServerList,
  type Server,
  type ServerBook as ServerList,
  type ServerStatus,
} from '../../shared/machine-records.ts';
import { Signal } from '../../shared/signal.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { parsed, saidText } from '../base/engine-text.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';

export type { Server } from '../../shared/machine-records.ts';

export interface ServerSection {
  /** null holds the servers without a group. */
  readonly group: string | null;
  readonly servers: readonly Server[];
}

/** Where each server stands after a change of order. */
export interface ServerPlace {
  readonly id: string;
  readonly group: string | null;
}

export class ServerBook implements ServerList {
  servers: readonly Server[] = [];
  groups: readonly string[] = [];
  /** By alias, and kept when the server goes: the engine sends a fresh one for an alias that it uses again. */
  readonly status = new Map<string, ServerStatus>();
  onError: ((text: string) => void) | null = null;
  private readonly changed = new Signal<void>();
  private readonly api: EngineApi;

  constructor(api: EngineApi) {
    this.api = api;
  }

  /** The servers, their groups or a status changed. */
  onChange(listener: () => void): Disposer {
    return this.changed.on(listener);
  }

  async load(): Promise<void> {
    if (!has('servers')) return this.fill({ servers: [], groups: [] });
    const reply = parsed(await this.api.request('server.list', {}), parseServerList);
    if ('err' in reply) return this.onError?.(t('Não deu para listar os servidores: %@', reply.err.msg));
    this.fill(reply.ok);
  }

  /** Progress and outcome come as statuses. */
  async connect({ id }: Server): Promise<void> {
    if (!has('servers')) return;
    const reply = await this.api.request('server.connect', { id });
    if ('err' in reply && reply.err.code !== 'unsupported') {
      this.onError?.(t('Não deu para conectar: %@', reply.err.msg));
    }
  }

  async remove({ id }: Server): Promise<boolean> {
    const reply = await this.api.request('server.remove', { id });
    if ('err' in reply) return this.refuse(t('Não deu para apagar o servidor: %@', reply.err.msg));
    await this.load();
    return true;
  }

  async move(server: Server, group: string | null): Promise<void> {
    if (server.group === group) return;
    // What the vault holds is for the engine to say: left out, it stays as it is.
    const { hasSecret: _secret, keyInVault: _key, ...settings } = server;
    await this.save('server.save', { server: { ...settings, group } });
  }

  async duplicate(server: Server): Promise<void> {
    await this.save('server.duplicate', { id: server.id, name: t('%@ (cópia)', serverName(server)) });
  }

  editGroup(action: 'add' | 'rename' | 'delete', name: string, to?: string): Promise<boolean> {
    return this.save('server.group', { action, name, ...(to !== undefined && { to }) });
  }

  /** How many servers came in; null when the engine refused. */
  async importSSHConfig(group: string): Promise<number | null> {
    const reply = await this.api.request('server.import', { group });
    if ('err' in reply) {
      this.onError?.(t('Não deu para importar: %@', reply.err.msg));
      return null;
    }
    await this.load();
    const { count } = reply.ok as { count?: unknown };
    return typeof count === 'number' ? count : 0;
  }

  /** The list is read again in any case: the engine's order holds. */
  async reorder(servers: readonly ServerPlace[], groups: readonly string[]): Promise<void> {
    const reply = await this.api.request('server.order', { servers, groups });
    if ('err' in reply) this.onError?.(t('Não consegui guardar a ordem: %@', reply.err.msg));
    await this.load();
  }

  /** A key that waits for the person does so until another attempt has ended. */
  statusEvent(status: ServerStatus): void {
    const hostKey = status.state === 'connecting' ? this.status.get(status.alias)?.hostKey : undefined;
    this.status.set(status.alias, { ...(hostKey && { hostKey }), ...status });
    this.changed.emit();
  }

  byAlias(alias: string): Server | null {
    return this.servers.find((server) => server.alias === alias) ?? null;
  }

  byId(id: string): Server | null {
    return this.servers.find((server) => server.id === id) ?? null;
  }

  stateOf({ alias }: Server): string {
    return this.status.get(alias)?.state ?? 'idle';
  }

  statusText({ alias }: Server): string {
    const { state, message } = this.status.get(alias) ?? {};
    if (state === 'connected') return message ? t('Conectado · %@', saidText(message)) : t('Conectado');
    if (state === 'connecting') return t('Conectando…');
    if (state === 'failed') return message ? saidText(message) : t('Não conectou');
    return t('Não conectado');
  }

  private fill({ servers, groups }: ServerList): void {
    this.servers = servers;
    this.groups = groups;
    this.changed.emit();
  }

  private async save(method: string, params: unknown): Promise<boolean> {
    const reply = await this.api.request(method, params);
    if ('err' in reply) return this.refuse(t('Não consegui salvar os servidores: %@', reply.err.msg));
    await this.load();
    return true;
  }

  private refuse(text: string): false {
    this.onError?.(text);
    return false;
  }
}

export function serverName({ name, alias }: Pick<Server, 'name' | 'alias'>): string {
  return name || alias;
}

export function serverAddress({ user, host, port }: Pick<Server, 'user' | 'host' | 'port'>): string {
  const place = port && port !== 22 ? `${host}:${port}` : host;
  return user ? `${user}@${place}` : place;
}

/** The listed groups, then those that only servers name. */
export function serverGroupNames({ servers, groups }: ServerList): string[] {
  return [...new Set([...groups, ...servers.flatMap(({ group }) => group || [])])];
}

/** Every section in sidebar order, empty groups too; the servers without a group always come first. */
export function allServerSections(book: ServerList): ServerSection[] {
  const within = (group: string | null) => book.servers.filter((server) => (server.group || null) === group);
  return [null, ...serverGroupNames(book)].map((group) => ({ group, servers: within(group) }));
}

export function serverSections(book: ServerList): ServerSection[] {
  return allServerSections(book).filter(({ group, servers }) => group === null || servers.length > 0);
}

export function serversInGroups(book: ServerList): { server: Server; group: string | null }[] {
  return serverSections(book).flatMap(({ group, servers }) => servers.map((server) => ({ server, group })));
}
