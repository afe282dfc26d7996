// One server, as a machine on which sessions run. Everything goes over one shared connection, which the first need opens.
import type { ChildProcess, ChildProcessWithoutNullStreams } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';
import type { HostKey, ServerStatus } from '../../shared/machine-records.ts';
import { reasonOf } from '../../shared/protocol.ts';
import { Gate } from '../gate.ts';
import { EngineError, told } from '../method.ts';
import type { Result } from '../run-program.ts';
import type { Machine } from '../terminals/machine.ts';
import type { PtyEvents, Terminal } from '../terminals/pty.ts';
import type { Size } from '../terminals/session.ts';
import { missingKeyFile } from './client-config.ts';
import type { Client, Facts, Ports, Session } from './client.ts';
import { HostKeyQuestion, missingSecret, refusedSession, serverName } from './failures.ts';
import { agentSocket, UntrustedKey, type Offer } from './login.ts';
import { remoteCommand } from './remote-command.ts';
import { neededSecret, NO_SECRETS, type Secrets } from './secrets.ts';
import type { ServerSettings } from './server-book.ts';
import { SshLibrary } from './ssh-library.ts';
import { SshProgram } from './ssh-program.ts';

export interface RemoteMachine extends Machine {
  /**
   * Opens the connection when there is none. `fresh` first drops one that no longer answers. The errors are for the
   * card: `refused` waits for the person, `unreachable` and `timeout` are tried again.
   */
  connect(options?: { fresh?: boolean }): Promise<Facts>;
  run(argv: readonly string[], input?: Uint8Array): Promise<Result>;
  /** For those who ask again and again: a log-in that has just failed is not tried anew for them. */
  reach(): Promise<Facts>;
  /** Starts a program whose streams the caller reads and writes. `long` ones leave room for the short. */
  start(argv: readonly string[], options?: { long?: boolean }): Promise<ChildProcess>;
  readonly connected: boolean;
  /** Whether anything comes back over the connection. */
  answers(): Promise<boolean>;
  readonly ports: Ports;
  /** The variables that every terminal there gets. */
  readonly environment: Readonly<Record<string, string>>;
}

/** What a host asks of the list of servers and its surroundings. */
export interface HostServices {
  /** Throws when the server has been deleted. */
  settings(): ServerSettings;
  /** The server through which it is reached. */
  jump(): Host | null;
  secrets(): Promise<Secrets>;
  trusted(): string | null;
  hostKey(offer: Offer): Promise<HostKey>;
  status(status: ServerStatus): void;
  folder: string;
  programs: string;
}

/** A server takes ten sessions on a connection: six terminals, the one that keeps it open, and these. */
const MOST_COMMANDS = 3;
const MOST_LONG = 2;
/** After each failure twice as long: servers shut out those who try too often. A refusal changes only by what the person does. */
const FIRST_PAUSE = 2000;
const LONGEST_PAUSE = 20_000;
const PROBE_PATIENCE = 4000;
/** Nothing listens there, and that is an answer too. */
const ANY_PORT = { host: '127.0.0.1', port: 1 };
const LOST = 255;

export class Host implements RemoteMachine {
  readonly alias: string;
  private readonly client: Client;
  private readonly services: HostServices;
  private session: Session | null = null;
  private opening: Promise<Session> | null = null;
  private probing: Promise<void> | null = null;
  /** Ends the log-ins that are under way. */
  private logins = new AbortController();
  private lastStatus: ServerStatus | null = null;
  private readonly commands = new Gate(MOST_COMMANDS);
  private readonly long = new Gate(MOST_LONG);
  private failure: { error: unknown; until: number } | null = null;
  private pause = FIRST_PAUSE;

  constructor(alias: string, services: HostServices) {
    this.alias = alias;
    this.services = services;
    const { folder, programs } = services;
    const options = { folder, programs, reach: () => this.reach() };
    this.client = process.platform === 'win32' ? new SshLibrary(options) : new SshProgram(options);
  }

  get connected(): boolean {
    return this.session?.isOpen === true && this.client.isThere;
  }

  get ports(): Ports {
    return this.client.ports;
  }

  get environment(): Readonly<Record<string, string>> {
    const { environment, forwardAgent } = this.services.settings();
    const pairs = environment.map((line): [string, string] => {
      const end = line.indexOf('=');
      return [line.slice(0, end), line.slice(end + 1)];
    });
    const forwarded = forwardAgent && this.session;
    if (forwarded) pairs.unshift(['SSH_AUTH_SOCK', agentSocket(forwarded.facts)]);
    return Object.fromEntries(pairs);
  }

  /** The last status that is still worth telling. */
  get status(): ServerStatus | null {
    return this.lastStatus;
  }

  async connect({ fresh = false } = {}): Promise<Facts> {
    if (fresh) await this.probe();
    const session = this.connected ? this.session! : await (this.opening ??= this.begin());
    return session.facts;
  }

  /**
   * Drops a connection over which nothing comes back. The far end of the connection itself is asked: a program takes its time
   * on a busy server, and what runs in the terminals there would go with the connection.
   */
  probe(): Promise<void> {
    return (this.probing ??= this.dropSilent().finally(() => (this.probing = null)));
  }

  private async dropSilent(): Promise<void> {
    const { session } = this;
    if (!session || !this.connected || (await this.answers())) return;
    session.close();
    await session.ended;
  }

  async answers(): Promise<boolean> {
    if (!this.connected) return false;
    const silence = pause(PROBE_PATIENCE, 'silent', { ref: false });
    return (await Promise.race([this.ports.isOpen(ANY_PORT), silence])) !== 'silent';
  }

  /** Logs in anew, beside the shared connection. */
  async test(): Promise<void> {
    const session = await this.logIn(false);
    session.close();
    if (this.lastStatus?.state === 'failed') this.tell({ state: 'idle' });
  }

  open(argv: readonly string[], size: Size, events: PtyEvents): Terminal {
    return this.client.open(remoteCommand(argv, this.shell), size, events);
  }

  pipe(argv: readonly string[]): ChildProcessWithoutNullStreams {
    return this.client.start(remoteCommand(argv, this.shell));
  }

  async run(argv: readonly string[], input?: Uint8Array): Promise<Result> {
    await this.connect();
    const result = await this.commands.pass(() => this.runNow(argv, input));
    if (result.code !== LOST) return result;
    const refused = refusedSession(result.stderr);
    if (refused) throw refused;
    if (this.connected) return result;
    throw this.lostConnection();
  }

  async reach(): Promise<Facts> {
    if (!this.connected && this.failure && performance.now() < this.failure.until) throw this.failure.error;
    return this.connect();
  }

  async start(argv: readonly string[], { long = false } = {}): Promise<ChildProcess> {
    await this.reach();
    const leaveLong = long ? await this.long.enter() : null;
    const leave = await this.commands.enter();
    const child = this.pipe(argv);
    const ended = (): void => {
      leave();
      leaveLong?.();
    };
    child.once('close', ended);
    child.once('error', ended);
    return child;
  }

  /** Ends the connection and forgets what came of it: the server's settings or its key have changed. */
  reset(): void {
    const { session } = this;
    this.logins.abort();
    this.logins = new AbortController();
    this.opening = null;
    this.session = null;
    session?.close();
    this.tell({ state: 'idle' });
  }

  private async begin(): Promise<Session> {
    const { signal } = this.logins;
    this.tell({ state: 'connecting' });
    try {
      const session = await this.logIn(true);
      if (signal.aborted) session.close();
      signal.throwIfAborted();
      this.session = session;
      this.pause = FIRST_PAUSE;
      void session.ended.then(() => this.lost(session));
      this.tell({ state: 'connected' });
      return session;
    } catch (error) {
      if (signal.aborted) throw told('unreachable', 'O servidor mudou enquanto conectava.');
      const hostKey = error instanceof HostKeyQuestion ? { hostKey: error.hostKey } : {};
      this.tell({ state: 'failed', message: reasonOf(error), ...hostKey });
      const refused = error instanceof EngineError && error.code === 'refused';
      this.failure = { error, until: refused ? Infinity : performance.now() + this.pause };
      this.pause = Math.min(2 * this.pause, LONGEST_PAUSE);
      throw error;
    } finally {
      if (!signal.aborted) this.opening = null;
    }
  }

  private async logIn(shared: boolean): Promise<Session> {
    const { services } = this;
    const { signal } = this.logins;
    const server = services.settings();
    const through = services.jump();
    await through?.connect();
    const jump = through && { alias: through.services.settings().alias, client: through.client };
    const trusted = services.trusted();
    const secrets = trusted === null ? NO_SECRETS : await services.secrets();
    const needed = neededSecret(server);
    if (trusted !== null && needed && secrets[needed] === null) throw missingSecret(server, needed);
    const noKey = missingKeyFile(server);
    if (noKey !== null) throw told('refused', 'A chave %@ não está neste computador.', noKey);
    try {
      return await this.client.logIn({ server, jump, secrets, trusted, shared, signal });
    } catch (error) {
      if (!(error instanceof UntrustedKey)) throw error;
      throw new HostKeyQuestion(await services.hostKey(error.offer));
    }
  }

  private get shell(): string {
    return this.session?.facts.shell ?? '';
  }

  private lost(session: Session): void {
    if (this.session !== session) return;
    this.session = null;
    this.tell({ state: 'failed', message: reasonOf(this.lostConnection()) });
  }

  private lostConnection(): EngineError {
    return told('unreachable', 'A conexão com “%@” caiu.', serverName(this.services.settings()));
  }

  private tell(status: Omit<ServerStatus, 'alias'>): void {
    this.failure = null;
    this.lastStatus = { alias: this.alias, ...status };
    this.services.status(this.lastStatus);
  }

  private async runNow(argv: readonly string[], input?: Uint8Array): Promise<Result> {
    const marked = ['sh', '-c', `printf '\\036'; exec "$@"`, 'sh', ...argv];
    const { code, stdout, stderr } = await this.client.run(remoteCommand(marked, this.shell), input).catch(() => {
      throw told(
        'timeout',
        '“%@” não respondeu a tempo. Confira a rede e se a máquina está ligada.',
        serverName(this.services.settings()),
      );
    });
    // start-up files of the shell there may have printed something first
    return { code, stdout: stdout.slice(stdout.indexOf('\x1e') + 1), stderr };
  }
}
