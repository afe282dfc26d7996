// A real SSH server on the loopback address, with keys, port and configuration of its own. Its users are those of this
// computer, but their home and their tmux sessions there are the server's own.
import { execFileSync, spawn, spawnSync, type ChildProcess } from 'node:child_process';
import {
  appendFileSync,
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { connect, createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import type { Server as Settings, ServerTest } from '../src/shared/machine-records.ts';
import { pause, type TestClient } from './engine.ts';

async function freePort(): Promise<number> {
  const probe = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => probe.once('listening', resolve));
  const { port } = probe.address() as AddressInfo;
  await new Promise((resolve) => probe.close(resolve));
  return port;
}

export class SSHServer {
  readonly host = '127.0.0.1';
  readonly user = userInfo().username;
  readonly folder = mkdtempSync('/tmp/ks-');
  readonly home = join(this.folder, 'home');
  /** A private key with which everybody may log in. */
  readonly keyPath = join(this.folder, 'client');
  port = 0;
  private process: ChildProcess | null = null;
  private printed = '';

  constructor() {
    mkdirSync(this.home);
    for (const folder of [this.folder, this.home]) chmodSync(folder, 0o1777); // other accounts log in too
    this.makeKey('client');
    this.makeKey('host');
    writeFileSync(join(this.folder, 'authorized'), readFileSync(`${this.keyPath}.pub`));
  }

  /** `lines` are added to the server's configuration. */
  async start(lines: readonly string[] = []): Promise<this> {
    this.port ||= await freePort();
    const config = [
      `Port ${this.port}`,
      `ListenAddress ${this.host}`,
      `HostKey ${join(this.folder, 'host')}`,
      `AuthorizedKeysFile ${join(this.folder, 'authorized')}`,
      ...['PidFile none', 'StrictModes no', 'UsePAM no', 'PermitRootLogin yes', 'LogLevel VERBOSE'],
      ...['PasswordAuthentication yes', 'KbdInteractiveAuthentication no'],
      `SetEnv HOME=${this.home} TMUX_TMPDIR=${this.folder}`,
      ...lines,
    ];
    writeFileSync(join(this.folder, 'config'), `${config.join('\n')}\n`);
    if (process.getuid?.() === 0) mkdirSync('/run/sshd', { recursive: true }); // it insists on this folder
    this.printed = '';
    this.process = spawn('/usr/sbin/sshd', ['-D', '-e', '-f', join(this.folder, 'config')], {
      stdio: ['ignore', 'ignore', 'pipe'],
    });
    this.process.stderr!.setEncoding('utf8').on('data', (text: string) => (this.printed += text));
    while (!this.printed.includes('Server listening')) {
      if (this.process.exitCode !== null) throw new Error(this.printed);
      await pause(10);
    }
    return this;
  }

  /** What the server tells of its clients since the last call. */
  takeLog(): string {
    const log = this.printed;
    this.printed = '';
    return log;
  }

  /** The server and every connection to it. */
  async stop(): Promise<void> {
    const server = this.process;
    this.process = null;
    if (!server || server.exitCode !== null) return;
    const ended = new Promise((resolve) => server.once('exit', resolve));
    spawnSync('kill', ['-KILL', ...childrenOf(server.pid!).map(String)]); // some may just have ended by themselves
    server.kill('SIGKILL');
    await ended;
  }

  newHostKey(): void {
    this.makeKey('host');
  }

  /** Lets another key log in. */
  authorize(publicKey: string): void {
    appendFileSync(join(this.folder, 'authorized'), publicKey);
  }

  makeKey(name: string, passphrase = ''): string {
    const file = join(this.folder, name);
    rmSync(file, { force: true });
    execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', passphrase, '-f', file]);
    return file;
  }

  async dispose(): Promise<void> {
    await this.stop();
    for (const name of readdirSync(this.folder).filter((entry) => entry.startsWith('tmux-'))) {
      spawnSync('tmux', ['-S', join(this.folder, name, 'kestrun'), 'kill-server'], { stdio: 'ignore' });
    }
    await rm(this.folder, { recursive: true, force: true }).catch(async () => {
      await pause(200); // shells that have just ended still wrote their histories
      await rm(this.folder, { recursive: true, force: true });
    });
  }
}

function childrenOf(pid: number): number[] {
  let list = '';
  try {
    list = readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8');
  } catch {} // it has just ended
  const children = list.split(' ').filter(Boolean).map(Number);
  return children.flatMap((child) => [...childrenOf(child), child]);
}

/** How the app knows the server. */
export const settingsOf = ({ host, port, user, keyPath }: SSHServer, changes: Partial<Settings> = {}): Settings => ({
  ...{ id: 'A', alias: '', name: 'Areia', group: null, host, port, user },
  ...{ auth: 'key', keyPath, keyInVault: false, hasSecret: false, jumpServerID: null },
  ...{ environment: [], forwardAgent: false, production: false, trusted: false },
  ...changes,
});

/** Adds a server whose key the person trusts, and answers its alias. */
export async function trustServer(
  client: Pick<TestClient, 'ask'>,
  server: Settings,
  secret?: Record<string, string>,
): Promise<string> {
  await client.ask('server.save', { server, secret });
  const { hostKey } = await client.ask<ServerTest>('server.test', { id: server.id });
  if (!hostKey) throw new Error('no question about the key');
  await client.ask('server.trustHost', { alias: hostKey.alias, fingerprint: hostKey.fingerprint });
  return hostKey.alias;
}

/** The network on the way to a server: it can fall silent, as when a cable is pulled, without a word to either side. */
export class Network {
  port = 0;
  private readonly target: number;
  private readonly server: Server = createServer({ allowHalfOpen: true }, (client) => this.join(client));
  private readonly sockets = new Set<Socket>();
  private readonly far = new Set<Socket>();
  private silent = false;

  constructor(target: number) {
    this.target = target;
  }

  async start(): Promise<this> {
    this.server.listen(0, '127.0.0.1');
    await new Promise((resolve) => this.server.once('listening', resolve));
    this.port = (this.server.address() as AddressInfo).port;
    return this;
  }

  cut(): void {
    this.silent = true;
    for (const socket of this.sockets) socket.pause();
  }

  /** What the server says does not come back any more, though it still hears everything. */
  muffle(): void {
    for (const socket of this.far) socket.pause();
  }

  /** Ends what is open, and lets others through. */
  drop(): void {
    for (const socket of this.sockets) socket.destroy();
  }

  /** What was open before the cut stays dead, as behind a router that has forgotten it. */
  heal(): void {
    this.silent = false;
  }

  dispose(): void {
    this.server.close();
    for (const socket of this.sockets) socket.destroy();
  }

  private join(client: Socket): void {
    this.sockets.add(client);
    client.on('error', () => {});
    if (this.silent) return void client.pause();
    const server = connect(this.target, '127.0.0.1');
    this.sockets.add(server);
    this.far.add(server);
    server.on('error', () => client.destroy());
    client.pipe(server);
    server.pipe(client);
  }
}

/** An account with a password, for as long as a test needs it. Only root can make one. */
export class PasswordUser {
  readonly name = `kest${process.pid}`;
  readonly password = `p'"$w \\ ${Math.random().toString(36)}`;

  constructor(home: string) {
    execFileSync('useradd', ['--no-create-home', '--home-dir', home, '--shell', '/bin/sh', this.name]);
    execFileSync('chpasswd', [], { input: `${this.name}:${this.password}\n` });
  }

  dispose(): void {
    spawnSync('userdel', ['--force', this.name], { stdio: 'ignore' }); // it may still be logged in
  }
}
