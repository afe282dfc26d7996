// A server over a library that speaks SSH itself: the ssh of Windows cannot share a connection.
import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process';
import { createHash, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { homedir, tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { Duplex, pipeline } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import type { Channel, Client as Connection } from 'ssh2';
import { outputOf } from '../child-output.ts';
import { fullPath } from '../full-path.ts';
import { told } from '../method.ts';
import { ownEndpoint } from '../own-endpoint.ts';
import type { Result } from '../run-program.ts';
import type { PtyEvents, Terminal } from '../terminals/pty.ts';
import type { Size } from '../terminals/session.ts';
import { ChannelProcess, ChannelTerminal } from './channel-process.ts';
import type { Client, ClientOptions, Forward, Login, Port, Ports, Session } from './client.ts';
import { loginFailure } from './failures.ts';
import { hostThere } from './host-ports.ts';
import { connected, KEEP, UntrustedKey, type Offer } from './login.ts';
import type { Secrets } from './secrets.ts';
import type { ServerSettings } from './server-book.ts';
import { COMMAND_PATIENCE } from './ssh-program.ts';

const PATIENCE = 12_000;
const STILL_THERE = { keepaliveInterval: 5000, keepaliveCountMax: 3 };
const REFUSALS = 20;
const AGAIN = 50;
/** Where the agent of Windows listens. */
const AGENT = process.env.SSH_AUTH_SOCK ?? String.raw`\\.\pipe\openssh-ssh-agent`;
const USUAL_KEYS = ['id_ed25519', 'id_ecdsa', 'id_rsa'];

export class SshLibrary implements Client {
  readonly isThere = true;
  readonly ports: Ports;
  private readonly options: ClientOptions;
  private connection: Connection | null = null;

  constructor(options: ClientOptions) {
    this.options = options;
    this.ports = {
      forward: (port) => this.forward(port),
      lead: (there, here) => this.lead(there, here),
      isOpen: async (port) => {
        await options.reach();
        const way = await this.through(port).catch(() => null);
        way?.destroy();
        return way !== null;
      },
    };
  }

  async logIn({ server, jump, secrets, trusted, shared, signal }: Login): Promise<Session> {
    const { Client: Library } = (await import('ssh2')).default;
    const connection = new Library();
    let offer: Offer | null = null;
    const mayBe = (key: Buffer): boolean => {
      const shown = offerOf(key);
      if (shown.fingerprint !== trusted) offer = shown;
      return offer === null;
    };
    const sock = jump ? await (jump.client as SshLibrary).through(server) : proxy(server);
    const ways = trusted === null ? [] : await waysIn(server, secrets);
    const end = (): void => void connection.destroy();
    signal.addEventListener('abort', end, { once: true });
    try {
      await new Promise<void>((resolve, reject) => {
        connection.on('ready', resolve).on('close', () => reject(new Error('Connection closed')));
        // without an agent, or with a key that it does not take, other ways are left
        connection.on('error', (error: Error & { level?: string }) => error.level === 'agent' || reject(error));
        const { host, port } = server;
        const checked = { hostVerifier: mayBe, authHandler: ways, readyTimeout: PATIENCE, agent: AGENT };
        connection.connect({ host, port, username: userOf(server), ...checked, ...STILL_THERE, ...(sock && { sock }) });
      });
    } catch (error) {
      connection.destroy();
      if (offer) throw new UntrustedKey(offer);
      throw loginFailure(server, (error as Error).message);
    } finally {
      signal.removeEventListener('abort', end);
    }
    connection.setNoDelay();
    if (shared) this.connection = connection;
    const keep = (agentForward: boolean): Promise<Channel> => execute(connection, KEEP, { pty: true, agentForward });
    const keeper = new ChannelProcess(keep(server.forwardAgent).catch(() => keep(false))); // the server may forbid it
    keeper.kill = () => {
      connection.end();
      return true;
    };
    return connected({ server, shared }, keeper.asChild);
  }

  open(command: string, { cols, rows }: Size, events: PtyEvents): Terminal {
    const pty = { term: 'xterm-256color', cols, rows };
    return new ChannelTerminal(new ChannelProcess(this.execute(command, { pty })), events);
  }

  start(command: string): ChildProcessWithoutNullStreams {
    return new ChannelProcess(this.execute(command)).asChild;
  }

  async run(command: string, input?: Uint8Array): Promise<Result> {
    const options = { timeout: COMMAND_PATIENCE, ...(input && { input }) };
    const { code, stdout, stderr } = await outputOf(this.start(command), options);
    return { code: code ?? 1, stdout: stdout.toString(), stderr };
  }

  /** A stream to a port that the server reaches. */
  through(port: Port): Promise<Channel> {
    return opened((done) => this.shared.forwardOut('127.0.0.1', 0, hostThere(port), port.port, done));
  }

  private get shared(): Connection {
    if (!this.connection) throw new Error('not connected');
    return this.connection;
  }

  /** A server may count a program for a moment after its end, and opens no more than ten. */
  private async execute(command: string, how: object = {}, tries = REFUSALS): Promise<Channel> {
    try {
      return await execute(this.shared, command, how);
    } catch (error) {
      if (tries === 0 || !/open failed/.test((error as Error).message)) throw error;
      await pause(AGAIN);
      return this.execute(command, how, tries - 1);
    }
  }

  private async forward(port: Port): Promise<Forward> {
    await this.options.reach();
    const socket = ownEndpoint(tmpdir(), `port-${randomUUID()}`);
    const server = createServer({ allowHalfOpen: true }, (client) => {
      client.on('error', () => client.destroy());
      this.through(port).then(
        (way) => joined(client, way),
        () => client.destroy(),
      );
    }).listen(socket);
    await once(server, 'listening');
    const close = (): void => void server.close();
    this.shared.once('close', close);
    return { socket, close };
  }

  private async lead(there: string, here: string): Promise<boolean> {
    await this.options.reach();
    const { shared } = this;
    const isOpen = await new Promise<boolean>((resolve) =>
      shared.openssh_forwardInStreamLocal(there, (error) => resolve(!error)),
    );
    if (!isOpen) return false;
    shared.on('unix connection', ({ socketPath }: { socketPath: string }, accept: () => Channel) => {
      if (socketPath === there) joined(connect({ path: here, allowHalfOpen: true }), accept());
    });
    return true;
  }
}

function opened(open: (done: (error: Error | undefined, channel: Channel) => void) => void): Promise<Channel> {
  return new Promise((resolve, reject) => open((error, channel) => (error ? reject(error) : resolve(channel))));
}

const execute = (connection: Connection, command: string, how: object): Promise<Channel> =>
  opened((done) => connection.exec(command, how, done));

/** Until both have ended, or either breaks. */
const joined = (one: Duplex, other: Duplex): void => void pipeline(one, other, one, () => {});

/** As ssh names it. */
function offerOf(key: Buffer): Offer {
  const name = key.subarray(4, 4 + key.readUInt32BE()).toString();
  const keyType = /ed25519|ecdsa|rsa|dss/.exec(name)?.[0].toUpperCase() ?? name;
  return { keyType, fingerprint: `SHA256:${createHash('sha256').update(key).digest('base64').replace(/=+$/, '')}` };
}

const userOf = ({ user }: ServerSettings): string => user || userInfo().username;

/** How the person is known to the server, in the order in which it is tried. */
async function waysIn(server: ServerSettings, { passphrase, password, privateKey }: Secrets): Promise<object[]> {
  const username = userOf(server);
  const { auth, keyInVault, keyPath } = server;
  if (auth === 'password') {
    const prompt = (_name: string, _text: string, _language: string, asked: object[], answer: (to: string[]) => void) =>
      answer(asked.map(() => password ?? ''));
    return [
      { type: 'password', username, password: password ?? '' },
      { type: 'keyboard-interactive', username, prompt },
    ];
  }
  if (auth === 'key') {
    const key = keyInVault || !keyPath ? (privateKey ?? '') : readFileSync(fullPath(keyPath, homedir()));
    const { utils } = (await import('ssh2')).default;
    if (key.length > 0 && utils.parseKey(key, passphrase ?? undefined) instanceof Error) {
      throw told('refused', 'Não consegui abrir a chave privada: ela está incompleta, ou a senha dela não confere.');
    }
    return [{ type: 'publickey', username, key, passphrase: passphrase ?? undefined }];
  }
  const files = USUAL_KEYS.map((name) => join(homedir(), '.ssh', name)).filter((file) => existsSync(file));
  const keys = files.map((file) => ({ type: 'publickey', username, key: readFileSync(file) }));
  return [{ type: 'agent', username, agent: AGENT }, ...keys];
}

/** As `authorized_keys` names it; null when the key cannot be opened. */
export async function publicHalf(privateKey: string, passphrase: string | null): Promise<string | null> {
  const { utils } = (await import('ssh2')).default;
  const key = utils.parseKey(privateKey, passphrase ?? undefined);
  if (key instanceof Error) return null;
  return [key.type, key.getPublicSSH().toString('base64'), key.comment].filter(Boolean).join(' ');
}

/** What the person's own settings put between this computer and the server. */
function proxy(server: ServerSettings): Duplex | null {
  if (server.proxyCommand === undefined) return null;
  const values: Record<string, string> = { h: server.host, p: String(server.port), r: userOf(server), '%': '%' };
  const line = server.proxyCommand.replace(/%([hpr%])/g, (_, name: string) => values[name]!);
  const child = spawn(line, { shell: true, windowsHide: true, stdio: ['pipe', 'pipe', 'ignore'] });
  child.on('error', () => {}); // its streams end, and so does the log-in
  return Duplex.from({ readable: child.stdout, writable: child.stdin });
}
