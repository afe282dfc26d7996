// Carries terminal bytes between the engine's channels and the pages' ports, past the request channels.
//
// Output can come before the page's port exists, and so can the terminal's end: all frames of one socket read are
// handled before the attach that waits for the first of them goes on. Both are kept for a while and follow the port.
import type { AttachRequest, TerminalNotice } from '../shared/bridge.ts';
import { parseChannel, parseTerminalExit, type EngineReply, type TerminalExit } from '../shared/protocol.ts';
import { fieldsOf } from '../shared/validate.ts';
import type { Log } from './desktop.ts';
import { NOT_CONNECTED, type EngineClient } from './engine-client.ts';

const ATTACH_TIMEOUT = 120_000;
/** Output waiting for one port is posted at once when it reaches this size. */
const COALESCE_BYTES = 64 * 1024;
const EARLY_LIMIT = 4 * 1024 * 1024;
const EARLY_LIFETIME = 10_000;
/** The engine makes output faster than the road to the page takes it, so the channel rests when this much waits. */
const MAX_BACKLOG = 1024 * 1024;

export type PortOutput = Uint8Array | TerminalNotice;

/** The main process's end of one terminal's port. */
export interface TerminalPort {
  postMessage(message: PortOutput): void;
  onmessage: ((message: unknown) => void) | null;
  /** The page's end has closed, also because the page reloaded or went away. */
  onclose: (() => void) | null;
  /** Bytes posted and not yet taken by the page. */
  readonly backlog: number;
  /** The backlog was high and is low again. */
  ondrain: (() => void) | null;
  close(): void;
}

/** The page that asks for a terminal. */
export interface TerminalPage {
  isDestroyed(): boolean;
  /** Makes a port pair and sends the page its end as `terminal:port` with this key and channel. */
  openPort(key: string, channel: number): TerminalPort;
}

export type TerminalClient = Pick<EngineClient, 'isOpen' | 'result' | 'sendTerminal' | 'sendFlow'>;

interface Relay {
  readonly channel: number;
  readonly port: TerminalPort;
  pending: Uint8Array[];
  pendingBytes: number;
  scheduled: boolean;
  /** Who wants the channel to rest. */
  readonly resting: Set<'page' | 'road'>;
}

interface Early {
  readonly chunks: Uint8Array[];
  bytes: number;
  exit?: TerminalExit;
  readonly timer: NodeJS.Timeout;
}

export class TerminalRelay {
  private readonly relays = new Map<number, Relay>();
  private readonly early = new Map<number, Early>();
  private readonly client: () => TerminalClient | null;
  private readonly log: Log;

  constructor(client: () => TerminalClient | null, log: Log) {
    this.client = client;
    this.log = log;
  }

  get count(): number {
    return this.relays.size;
  }

  async attach(page: TerminalPage, request: AttachRequest): Promise<EngineReply<{ channel: number }>> {
    const client = this.client();
    if (!client) return NOT_CONNECTED;
    const answer = await this.openChannel(client, request);
    if ('err' in answer) return answer;
    let channel: number;
    try {
      channel = parseChannel(answer.ok);
    } catch (error) {
      return { err: { code: 'unreadable', msg: (error as Error).message } };
    }
    if (!client.isOpen) return NOT_CONNECTED; // the channel went with its connection
    if (page.isDestroyed()) {
      void client.result('terminal.detach', { channel });
      return { err: { code: 'failed', msg: 'a janela fechou' } };
    }
    this.open(page, request.key, channel);
    return { ok: { channel } };
  }

  data(channel: number, bytes: Uint8Array): void {
    const relay = this.relays.get(channel);
    if (relay) return this.queue(relay, bytes);
    const early = this.keepEarly(channel);
    if (early.bytes + bytes.length > EARLY_LIMIT) return;
    early.chunks.push(bytes.slice()); // the received buffer is many times larger than this view of it
    early.bytes += bytes.length;
  }

  exited(payload: unknown): void {
    let exit: TerminalExit;
    try {
      exit = parseTerminalExit(payload);
    } catch (error) {
      return this.log('terminal.exit inválido:', (error as Error).message);
    }
    const relay = this.relays.get(exit.channel);
    if (relay) this.end(relay, exit);
    else this.keepEarly(exit.channel).exit = exit;
  }

  /** The engine's connection ended, and every channel with it. */
  lost(): void {
    const relays = [...this.relays.values()];
    this.relays.clear();
    for (const { port } of relays) {
      port.postMessage({ t: 'lost' });
      port.close();
    }
    for (const early of this.early.values()) clearTimeout(early.timer);
    this.early.clear();
  }

  private openChannel(client: TerminalClient, request: AttachRequest): Promise<EngineReply> {
    const { workspace, node, cols, rows, retry, divider, shown, run } = request;
    if (run) {
      const { purpose, tool, agent } = run;
      return client.result('setup.run', { purpose, tool, agent, cols, rows });
    }
    const given = { ...(retry === true && { retry }), ...(divider && { divider }), ...(shown && { shown }) };
    return client.result('terminal.attach', { workspace, node, cols, rows, ...given }, ATTACH_TIMEOUT);
  }

  private open(page: TerminalPage, key: string, channel: number): void {
    const replaced = this.relays.get(channel);
    const port = page.openPort(key, channel);
    const relay: Relay = { channel, port, pending: [], pendingBytes: 0, scheduled: false, resting: new Set() };
    this.relays.set(channel, relay);
    replaced?.port.close();
    port.onmessage = (message) => this.fromPage(relay, message);
    port.onclose = () => this.detach(relay);
    port.ondrain = () => this.rest(relay, 'road', false);
    const early = this.early.get(channel);
    if (!early) return;
    this.dropEarly(channel, early);
    for (const chunk of early.chunks) this.queue(relay, chunk);
    if (early.exit) this.end(relay, early.exit);
  }

  private keepEarly(channel: number): Early {
    let early = this.early.get(channel);
    if (!early) {
      const timer = setTimeout(() => this.early.delete(channel), EARLY_LIFETIME);
      early = { chunks: [], bytes: 0, timer };
      this.early.set(channel, early);
    }
    return early;
  }

  private dropEarly(channel: number, early: Early): void {
    clearTimeout(early.timer);
    this.early.delete(channel);
  }

  private queue(relay: Relay, bytes: Uint8Array): void {
    relay.pending.push(bytes);
    relay.pendingBytes += bytes.length;
    if (relay.pendingBytes >= COALESCE_BYTES) return this.flush(relay);
    if (relay.scheduled) return;
    relay.scheduled = true;
    setImmediate(() => {
      relay.scheduled = false;
      if (this.registered(relay)) this.flush(relay);
    });
  }

  private flush(relay: Relay): void {
    const { pending, pendingBytes } = relay;
    if (!pending.length) return;
    relay.pending = [];
    relay.pendingBytes = 0;
    relay.port.postMessage(pending.length === 1 ? pending[0]! : Buffer.concat(pending, pendingBytes));
    if (relay.port.backlog > MAX_BACKLOG) this.rest(relay, 'road', true);
  }

  private end(relay: Relay, { code, reason }: TerminalExit): void {
    this.flush(relay);
    relay.port.postMessage({ t: 'exit', code, reason });
    this.relays.delete(relay.channel);
    relay.port.close();
  }

  private fromPage(relay: Relay, message: unknown): void {
    const client = this.client();
    if (!client || !this.registered(relay)) return;
    const { channel } = relay;
    if (message instanceof Uint8Array) return client.sendTerminal(channel, message);
    if (message instanceof ArrayBuffer) return client.sendTerminal(channel, new Uint8Array(message));
    const { t, cols, rows } = fieldsOf(message);
    if (t === 'pause' || t === 'resume') this.rest(relay, 'page', t === 'pause');
    else if (t === 'resize') void this.resize(client, channel, cols, rows);
    else if (t === 'detach') this.detach(relay);
  }

  private rest(relay: Relay, who: 'page' | 'road', on: boolean): void {
    const { resting, channel } = relay;
    const before = resting.size > 0;
    if (on) resting.add(who);
    else resting.delete(who);
    const now = resting.size > 0;
    if (now !== before && this.registered(relay)) this.client()?.sendFlow(channel, !now);
  }

  private async resize(client: TerminalClient, channel: number, cols: unknown, rows: unknown): Promise<void> {
    const answer = await client.result('terminal.resize', { channel, cols, rows });
    if ('err' in answer) this.log(`terminal.resize do canal ${channel}: ${answer.err.code} ${answer.err.msg}`);
  }

  private detach(relay: Relay): void {
    if (!this.registered(relay)) return;
    this.relays.delete(relay.channel);
    relay.port.close();
    void this.client()?.result('terminal.detach', { channel: relay.channel });
  }

  /** A newer terminal may stand under the same channel number, so the records are compared. */
  private registered(relay: Relay): boolean {
    return this.relays.get(relay.channel) === relay;
  }
}
