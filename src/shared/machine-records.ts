// The server book, the state of each machine, and the few answers about them that hold a single field.

import { oneOf } from './record.ts';
import { parseSaid, type Said } from './said.ts';
import { parseTarget, type Target } from './target.ts';
import { arr, bool, num, obj, optStr, ProtocolError, str, strings } from './validate.ts';

export interface Server {
  readonly id: string;
  /** What a `Target` names it by. */
  readonly alias: string;
  readonly name: string;
  readonly group: string | null;
  readonly host: string;
  readonly port: number;
  readonly user: string;
  /** "password", "key" or "system" */
  readonly auth: string;
  readonly keyPath: string | null;
  readonly keyInVault: boolean;
  readonly hasSecret: boolean;
  readonly jumpServerID: string | null;
  /** "NAME=value" lines given to the sessions there. */
  readonly environment: readonly string[];
  readonly forwardAgent: boolean;
  /** Agents ask before running commands in its shells. */
  readonly production: boolean;
  /** Its cards may act on the person's other machines without asking. */
  readonly trusted: boolean;
}

export interface ServerBook {
  readonly servers: readonly Server[];
  readonly groups: readonly string[];
}

/** A host key that the person has not yet trusted. */
export interface HostKey {
  readonly alias: string;
  readonly name: string;
  readonly host: string;
  readonly fingerprint: string;
  readonly keyType: string;
  /** Whether the person's own known-hosts file holds this key or another one for that address. */
  readonly personal?: 'same' | 'other';
  /** The fingerprint that the person trusts until now: the server shows another key than before. */
  readonly known?: string;
}

export interface ServerStatus {
  readonly alias: string;
  /** "connected", "connecting" or "failed"; anything else: not connected */
  readonly state: string;
  readonly message?: Said;
  readonly hostKey?: HostKey;
}

export interface ServerTest {
  readonly ok: boolean;
  readonly message?: Said;
  readonly hostKey?: HostKey;
}

/** Which secrets the vault holds for a server. */
export interface SecretKinds {
  readonly password: boolean;
  readonly privateKey: boolean;
  readonly passphrase: boolean;
}

/** How many sessions run on a machine. */
export interface SessionCount {
  readonly target: Target;
  readonly count: number;
  /** The machine runs its sessions without tmux. */
  readonly tmux?: false;
}

export function parseServer(value: unknown, path = 'server'): Server {
  const server = obj(value, path);
  const flag = (field: string) => bool(server[field], `${path}.${field}`);
  return {
    port: server.port == null ? 22 : num(server.port, `${path}.port`),
    id: str(server.id, `${path}.id`),
    alias: str(server.alias, `${path}.alias`),
    name: optStr(server.name, `${path}.name`) ?? '',
    group: optStr(server.group, `${path}.group`),
    host: server.host === undefined ? '' : str(server.host, `${path}.host`),
    user: optStr(server.user, `${path}.user`) ?? '',
    auth: optStr(server.auth, `${path}.auth`) ?? 'system',
    keyPath: optStr(server.keyPath, `${path}.keyPath`),
    keyInVault: flag('keyInVault'),
    hasSecret: flag('hasSecret'),
    jumpServerID: optStr(server.jumpServerID, `${path}.jumpServerID`),
    environment: strings(server.environment, `${path}.environment`),
    forwardAgent: flag('forwardAgent'),
    production: flag('production'),
    trusted: flag('trusted'),
  };
}

export function parseServerList(value: unknown): ServerBook {
  const book = obj(value, 'result');
  const servers = book.servers == null ? [] : arr(book.servers, 'result.servers');
  return {
    servers: servers.map((server, index) => parseServer(server, `result.servers[${index}]`)),
    groups: strings(book.groups, 'result.groups'),
  };
}

export function parseHostKey(value: unknown, path = 'hostKey'): HostKey {
  const { alias, name, host, fingerprint, keyType, personal, known } = obj(value, path);
  return {
    alias: str(alias, `${path}.alias`),
    name: str(name, `${path}.name`),
    host: str(host, `${path}.host`),
    fingerprint: str(fingerprint, `${path}.fingerprint`),
    keyType: str(keyType, `${path}.keyType`),
    ...((personal === 'same' || personal === 'other') && { personal }),
    ...(known != null && { known: str(known, `${path}.known`) }),
  };
}

export function parseServerStatus(value: unknown, path = 'status'): ServerStatus {
  const { alias, state, message, hostKey } = obj(value, path);
  return {
    alias: str(alias, `${path}.alias`),
    state: str(state, `${path}.state`),
    ...(message != null && { message: parseSaid(message, `${path}.message`) }),
    ...(hostKey != null && { hostKey: parseHostKey(hostKey, `${path}.hostKey`) }),
  };
}

export function parseServerTest(value: unknown): ServerTest {
  const { ok, message, hostKey } = obj(value, 'result');
  return {
    ok: bool(ok, 'result.ok'),
    ...(message != null && { message: parseSaid(message, 'result.message') }),
    ...(hostKey != null && { hostKey: parseHostKey(hostKey, 'result.hostKey') }),
  };
}

export function parseServerSecretKinds(value: unknown): SecretKinds {
  const { password, privateKey, passphrase } = obj(value, 'result');
  return {
    password: bool(password, 'result.password'),
    privateKey: bool(privateKey, 'result.privateKey'),
    passphrase: bool(passphrase, 'result.passphrase'),
  };
}

/** `unregistered`: the system could ask for the owner's password, if it were told of this program. */
export type OwnerPrompt = 'system' | 'unregistered' | 'window';

export interface VaultState {
  /** Secrets go into the system's keyring; else into a sealed file. */
  keyring: boolean;
  prompt: OwnerPrompt;
}

export function parseVaultState(value: unknown): VaultState {
  const { keyring, prompt } = obj(value, 'result');
  return {
    keyring: bool(keyring, 'result.keyring'),
    prompt: oneOf('system', 'unregistered', 'window')(prompt, 'result.prompt'),
  };
}

function parseSessionCount(value: unknown, path: string): SessionCount {
  const { count, target, tmux } = obj(value, path);
  const sessions = num(count, `${path}.count`);
  if (sessions < 0 || !Number.isInteger(sessions)) throw new ProtocolError(`${path}.count: conta inválida`);
  return { count: sessions, target: parseTarget(target, `${path}.target`), ...(tmux === false && { tmux }) };
}

export function parseSessions(value: unknown, path = 'sessions'): SessionCount[] {
  const { targets } = obj(value, path);
  const counts = targets == null ? [] : arr(targets, `${path}.targets`);
  return counts.map((count, index) => parseSessionCount(count, `${path}.targets[${index}]`));
}

export function parsePublicKey(value: unknown): string | null {
  return optStr(obj(value, 'result').key, 'result.key');
}

/** Where each uploaded file now lies on the machine. */
export function parseUploaded(value: unknown): string[] {
  const paths = arr(obj(value, 'result').paths, 'result.paths');
  return paths.map((path, index) => str(path, `result.paths[${index}]`));
}

export function parseCwd(value: unknown): string | null {
  return optStr(obj(value, 'result').directory, 'result.directory');
}
