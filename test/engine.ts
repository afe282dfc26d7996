// The real engine as a process of its own, on folders of its own, and a client that speaks to it.
import { spawn, type ChildProcess } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import type { Socket } from 'node:net';
import { dirname, join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { build } from 'esbuild';
import { EngineClient } from '../src/main/engine-client.ts';
import type { IntentResult, Opened } from '../src/shared/answers.ts';
import { EngineError, parseTerminalExit, type TerminalExit } from '../src/shared/protocol.ts';
import type { TerminalSpec, Workspace } from '../src/shared/workspace.ts';
import { endSessions } from './end-sessions.ts';
import { PATIENCE } from './patience.ts';
import { removeFolder } from './remove-folder.ts';

export { pause };

const root = resolve(import.meta.dirname, '..');
let bundled: Promise<string> | undefined;

/** The engine's file, made anew by each test process. It lies in the repository, where it finds its packages. */
function engineFile(): Promise<string> {
  return (bundled ??= bundle());
}

async function bundle(): Promise<string> {
  const folder = join(root, 'node_modules/.cache/test-engine');
  const file = join(folder, 'engine/kest-engine');
  const { outputFiles } = await build({
    ...{ entryPoints: [join(root, 'src/engine/main.ts')], bundle: true, write: false, logLevel: 'warning' },
    ...{ platform: 'node', format: 'cjs', packages: 'external' },
    define: { KEST_VERSION: '"0.0"', KEST_BUILD: '"test"' },
  });
  mkdirSync(dirname(file), { recursive: true });
  put(file, outputFiles[0]!.contents);
  put(join(folder, 'strings.json'), readFileSync(join(root, 'gen/strings.json')));
  return file;
}

/** Other test processes may be reading it. */
function put(file: string, contents: Uint8Array): void {
  writeFileSync(`${file}-${process.pid}`, contents);
  renameSync(`${file}-${process.pid}`, file);
}

export class TestEngine {
  readonly folder = mkdtempSync('/tmp/ke-');
  readonly socketPath = join(this.folder, 'e.sock');
  private readonly env: Record<string, string>;
  private process: ChildProcess | null = null;
  private clients: TestClient[] = [];

  constructor(env: Record<string, string> = {}) {
    this.env = env;
  }

  async start(): Promise<this> {
    const home = { HOME: this.folder }; // shells start the same way whatever the tester's own profile does
    const own = { KEST_USER_DATA: this.folder, KEST_ENGINE_SOCKET: this.socketPath };
    const env = { ...process.env, ...home, ...own, ...this.env };
    const log = process.env.KEST_TEST_LOG ? 'inherit' : 'ignore';
    this.process = spawn(process.execPath, [await engineFile()], { env, stdio: ['ignore', log, log] });
    return this;
  }

  /** Starts it where it is expected to end by itself, and answers its exit code. */
  async run(): Promise<number | null> {
    await this.start();
    return new Promise((resolve) => this.process!.once('exit', resolve));
  }

  async connect(): Promise<TestClient> {
    for (const end = performance.now() + PATIENCE; ;) {
      try {
        return await this.tryConnect();
      } catch (error) {
        if (performance.now() > end) throw error;
        await pause(20);
      }
    }
  }

  async tryConnect(): Promise<TestClient> {
    const { socketPath } = this;
    const client = new TestClient(await EngineClient.connect({ socketPath, version: '1', variant: 'standard' }));
    this.clients.push(client);
    return client;
  }

  get token(): string {
    return this.read('engine.token');
  }

  read(file: string): string {
    return readFileSync(join(this.folder, file), 'utf8');
  }

  /** Ends the engine, and answers how it went. Its sessions go on. */
  async stop(signal: NodeJS.Signals = 'SIGTERM'): Promise<number | NodeJS.Signals | null> {
    const { process: engine } = this;
    this.process = null;
    if (!engine || engine.exitCode !== null) return engine?.exitCode ?? null;
    const ended = new Promise<number | NodeJS.Signals | null>((resolve) =>
      engine.once('exit', (code, by) => resolve(code ?? by)),
    );
    engine.kill(signal);
    return ended;
  }

  async dispose(): Promise<void> {
    for (const { link } of this.clients) link.close();
    await this.stop();
    endSessions(this.folder);
    await removeFolder(this.folder); // a copy of its data may still be made
  }
}

/** One terminal's channel, with the latest of what came through it. */
export class TestTerminal {
  readonly channel: number;
  bytes = 0;
  exit: TerminalExit | null = null;
  private readonly link: EngineClient;
  private pieces: Uint8Array[] = [];
  private kept = 0;

  constructor(link: EngineClient, channel: number) {
    this.link = link;
    this.channel = channel;
  }

  take(bytes: Uint8Array): void {
    this.bytes += bytes.length;
    this.kept += bytes.length;
    this.pieces.push(bytes);
    while (this.kept - this.pieces[0]!.length > 2_000_000) this.kept -= this.pieces.shift()!.length;
  }

  get text(): string {
    return Buffer.concat(this.pieces).toString('utf8');
  }

  /** The last few bytes, for questions asked often. */
  get tail(): string {
    return Buffer.concat(this.pieces.slice(-8)).subarray(-4096).toString('utf8');
  }

  type(text: string): void {
    this.link.sendTerminal(this.channel, Buffer.from(text));
  }
}

export class TestClient {
  readonly link: EngineClient;
  readonly events: { name: string; payload: unknown }[] = [];
  /** Others who want to hear every event. */
  readonly listeners: ((name: string, payload: unknown) => void)[] = [];
  readonly terminals = new Map<number, TestTerminal>();

  constructor(link: EngineClient) {
    this.link = link;
    link.onEvent = (name, payload) => {
      this.events.push({ name, payload });
      for (const listener of this.listeners) listener(name, payload);
      if (name !== 'terminal.exit') return;
      const exit = parseTerminalExit(payload);
      this.terminal(exit.channel).exit = exit;
    };
    link.onTerminal = (channel, bytes) => this.terminal(channel).take(bytes);
  }

  /** From now on it neither hears nor says anything, as a program that stands still. */
  stall(): void {
    (this.link as unknown as { socket: Socket }).socket.pause();
  }

  async ask<T = Record<string, unknown>>(method: string, params: unknown = {}): Promise<T> {
    return (await this.link.request(method, params, 3 * PATIENCE)) as T; // some start large programs
  }

  /** Changes a workspace, as the window would: the engine changes it too, for instance once a file is copied. */
  async change<T = IntentResult>(workspace: string, intent: object): Promise<T> {
    for (let rev = 0; ;) {
      const reply = await this.link.result('workspace.intent', { id: workspace, rev, intent });
      if ('ok' in reply) return reply.ok as T;
      if (reply.err.code !== 'stale') throw new EngineError(reply.err.code, reply.err.said ?? reply.err.msg);
      ({ rev } = reply.err.current as Opened);
    }
  }

  /** A new card with a terminal, in a workspace of its own. */
  async card(intent: Record<string, unknown> = {}): Promise<{ workspace: string; node: string }> {
    const { id: workspace } = await this.ask<{ id: string }>('workspace.create', { name: 'T', icon: '', color: null });
    const frame = { x: 0, y: 0, w: 640, h: 400 };
    const create = { kind: 'createTerminal', frame, target: { kind: 'local' }, title: 'T', agent: null, ...intent };
    const { node } = await this.change<{ node: string }>(workspace, create);
    return { workspace, node };
  }

  async attach(
    card: { workspace: string; node: string },
    cols = 100,
    rows = 30,
    more: Record<string, unknown> = {},
  ): Promise<TestTerminal> {
    const { channel } = await this.ask<{ channel: number }>('terminal.attach', {
      ...card,
      cols,
      rows,
      divider: 'The session ended.',
      ...more,
    });
    return this.terminal(channel);
  }

  async detachAll(): Promise<void> {
    for (const { channel } of this.terminals.values()) await this.ask('terminal.detach', { channel });
  }

  /** What the card's record says of its terminal; undefined when there is no such card. */
  async spec({ workspace, node }: { workspace: string; node: string }): Promise<TerminalSpec | undefined> {
    const opened = await this.ask<{ workspace: Workspace }>('workspace.open', { id: workspace });
    return opened.workspace.nodes.find(({ id }) => id === node)?.terminal;
  }

  private terminal(channel: number): TestTerminal {
    const known = this.terminals.get(channel);
    if (known) return known;
    const terminal = new TestTerminal(this.link, channel);
    this.terminals.set(channel, terminal);
    return terminal;
  }
}

export async function until(what: string, test: () => unknown, limit = PATIENCE): Promise<void> {
  const end = performance.now() + limit;
  while (!test()) {
    if (performance.now() > end) throw new Error(`waited in vain for ${what}`);
    await pause(5);
  }
}
