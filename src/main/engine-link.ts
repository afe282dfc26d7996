// The main process's one connection to the engine: it connects, starts the engine when it has one to start, connects
// again after a loss, and lets through only the methods that each side may ask.
import type { EngineStatus } from '../shared/bridge.ts';
import { EngineError, parseChannel, reasonOf, STILL_THERE, type EngineReply } from '../shared/protocol.ts';
import { attempt } from '../shared/report.ts';
import { fieldsOf } from '../shared/validate.ts';
import type { Log } from './desktop.ts';
import { EngineClient, NOT_CONNECTED } from './engine-client.ts';
import { MAIN_METHODS, RENDERER_METHODS, timeLimit } from './engine-methods.ts';
import { EngineProcess, type EngineProgram } from './engine-process.ts';
import { TerminalRelay } from './terminal-relay.ts';

/** A started engine mostly listens within a fraction of a second, and the person waits for it. */
const QUICK_RETRY = 15;
const QUICK_PHASE = 2000;
const STARTING_RETRY = 150;
const MISSING_RETRY = 2000;
const INCOMPATIBLE_RETRY = 5000;
const LOST_RETRY = 500;
/** How long one may take to say that it is still there, after it has left a question without an answer. */
const STILL_THERE_LIMIT = 10_000;

const unsupported = (who: string, method: string): EngineReply<never> => ({
  err: new EngineError('unsupported', `${who} não pede ${method} por aqui`).dto,
});

export interface EngineLinkOptions extends Omit<EngineProgram, 'bin'> {
  /** The program to start, or none: then the link only connects. */
  bin: string | null;
  log: Log;
  /** How long an engine may take to answer a new connection, in milliseconds. */
  timeoutMs?: number;
  /** Runs before every connection attempt. `silent`: how many in a row the engine left without an answer. */
  prepare?(silent: number): Promise<unknown>;
}

export class EngineLink {
  status: EngineStatus;
  client: EngineClient | null = null;
  readonly terminals: TerminalRelay;
  onStatus: ((status: EngineStatus) => void) | null = null;
  onEvent: ((name: string, payload: unknown) => void) | null = null;

  private readonly options: EngineLinkOptions;
  private readonly engine: EngineProcess | null;
  private timer: NodeJS.Timeout | undefined;
  private stopped = false;
  private connecting = false;
  private silent = 0;
  /** Folder watches of the app page now shown. A page that reloads forgets them, so they are released for it. */
  private readonly watches = new Set<string>();
  private page = 0;

  constructor(options: EngineLinkOptions) {
    this.options = options;
    this.status = { state: 'connecting', socket: options.socketPath };
    this.terminals = new TerminalRelay(() => this.client, options.log);
    this.engine = options.bin ? new EngineProcess({ ...options, bin: options.bin }, options.log) : null;
  }

  start(): void {
    this.stopped = false;
    void this.attempt();
  }

  /** Ends the engine too when this link has started it; any other one is left running. */
  async stop(): Promise<void> {
    this.stopped = true;
    clearTimeout(this.timer);
    this.client?.close();
    await this.engine?.stop();
  }

  /** The person comes back soon. Without tmux their terminals would end with the engine. */
  leaveEngine(): void {
    this.engine?.release();
  }

  /** A page's request. */
  async request(method: string, params: unknown = {}): Promise<EngineReply> {
    if (!RENDERER_METHODS.has(method)) return unsupported('a tela', method);
    const { client, page } = this;
    if (!client) return NOT_CONNECTED;
    const reply = await client.result(method, params, timeLimit(method));
    if ('err' in reply && reply.err.code === 'timeout') void this.leaveIfStill(client);
    if (method === 'files.watch' && 'ok' in reply && client === this.client) this.watchMade(reply.ok, page);
    if (method === 'files.unwatch') this.watches.delete(fieldsOf(params).watch as string);
    return reply;
  }

  /** A request of the main process's own modules. */
  async mainRequest(method: string, params: unknown = {}): Promise<EngineReply> {
    if (!MAIN_METHODS.has(method)) return unsupported('o processo principal', method);
    return this.client ? this.client.result(method, params, timeLimit(method)) : NOT_CONNECTED;
  }

  pageReloading(): void {
    this.page++;
    for (const watch of this.watches) this.unwatch(watch);
    this.watches.clear();
  }

  /** Whoever waits for an engine that stands still hears of it, and gets another one. */
  private async leaveIfStill(client: EngineClient): Promise<void> {
    const answer = await client.result(STILL_THERE, {}, STILL_THERE_LIMIT);
    if ('err' in answer && answer.err.code === 'timeout') client.close();
  }

  private watchMade(answer: unknown, page: number): void {
    const { watch } = fieldsOf(answer);
    if (typeof watch !== 'string') return;
    if (page === this.page) this.watches.add(watch);
    else this.unwatch(watch); // the page that asked is gone
  }

  private unwatch(watch: string): void {
    void this.client?.result('files.unwatch', { watch });
  }

  private async attempt(): Promise<void> {
    if (this.stopped || this.connecting || this.client) return;
    this.connecting = true;
    const { socketPath, version, variant, log, prepare, timeoutMs } = this.options;
    try {
      await prepare?.(this.silent).catch((error: unknown) => log('antes de conectar:', error));
      const client = await EngineClient.connect({ socketPath, version, variant, ...(timeoutMs && { timeoutMs }) });
      if (this.stopped) client.close();
      else this.connected(client);
    } catch (error) {
      if (!this.stopped) this.failed(error as Error);
    } finally {
      this.connecting = false;
    }
  }

  /** Nothing may be awaited from here to the ready status: the events that the client kept follow right behind it. */
  private connected(client: EngineClient): void {
    this.client = client;
    this.silent = 0;
    client.onEvent = (name, payload) => {
      if (name === 'terminal.exit') this.terminals.exited(payload);
      this.onEvent?.(name, payload);
    };
    client.onTerminal = (channel, bytes) => this.terminals.data(channel, bytes);
    client.onClose = (error) => this.lost(error);
    client.onLateReply = (method, result) => {
      if (method === 'terminal.attach' || method === 'setup.run') this.release(client, result);
    };
    const { engine, platform, dataDir, features } = client.hello;
    const { socketPath: socket, log } = this.options;
    this.publish({ state: 'ready', socket, engine, platform, dataDir, features });
    log(`motor conectado: ${engine} (${platform}) em ${socket}; recursos: ${features.join(', ') || 'só o v1'}`);
  }

  /** Nobody waits any more for the terminal that this late answer opened. */
  private release(client: EngineClient, answer: unknown): void {
    attempt(() => void client.result('terminal.detach', { channel: parseChannel(answer) }));
  }

  private failed(error: Error): void {
    const { socketPath: socket, log } = this.options;
    const { engine } = this;
    const code = error instanceof EngineError ? error.code : error.name;
    const reason = error.message;
    this.silent = code === 'timeout' ? this.silent + 1 : 0;
    if (code === 'incompatible') {
      this.publish({ state: 'incompatible', socket, reason, said: reasonOf(error) });
      return this.retry(INCOMPATIBLE_RETRY);
    }
    if (code === 'busy') {
      this.publish({ state: 'missing', socket, reason, bin: null, fault: { kind: 'taken', place: socket } });
      return this.retry(MISSING_RETRY);
    }
    if (engine?.mayStart()) {
      const again = engine.age < QUICK_PHASE; // one that ends at once must not be started in a tight circle
      engine.start();
      this.starting(engine);
      this.retry(again ? STARTING_RETRY : QUICK_RETRY);
    } else if (engine?.starting) {
      this.starting(engine);
      this.retry(engine.age < QUICK_PHASE ? QUICK_RETRY : STARTING_RETRY);
    } else {
      const known = this.status.state === 'missing' && this.status.reason === reason;
      if (!known) log(`motor indisponível (${code}): ${reason}`);
      this.publish({ state: 'missing', socket, reason, bin: engine?.bin ?? null, fault: engine?.fault ?? null });
      this.retry(MISSING_RETRY);
    }
  }

  /** Whoever reads what it needs reads on until they have helped it. */
  private starting({ bin, fault }: EngineProcess): void {
    const isRead = this.status.state === 'missing' && fault !== null;
    if (this.status.state !== 'starting' && !isRead)
      this.publish({ state: 'starting', socket: this.options.socketPath, bin });
  }

  private lost(error?: Error): void {
    this.client = null;
    this.watches.clear();
    this.terminals.lost();
    if (this.stopped) return;
    const reason = error?.message ?? 'closed';
    this.options.log(`conexão com o motor perdida: ${reason}`);
    this.publish({ state: 'lost', socket: this.options.socketPath, reason });
    this.retry(LOST_RETRY);
  }

  private publish(status: EngineStatus): void {
    this.status = status;
    attempt(() => this.onStatus?.(status));
  }

  private retry(ms: number): void {
    clearTimeout(this.timer);
    if (!this.stopped) this.timer = setTimeout(() => void this.attempt(), ms);
  }
}
