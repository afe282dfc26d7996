// The engine's side of the socket. One client at a time, the main process: it proves this program (`hello.prove`), then
// itself (`hello` with the token); nothing else is answered before that. Whoever else comes with the token is refused for as
// long as the client answers. A malformed frame ends its connection only.
import { createHmac, timingSafeEqual } from 'node:crypto';
import { createServer, type Server, type Socket } from 'node:net';
import {
  encodeJSON,
  FRAME_FLOW,
  FRAME_JSON,
  FRAME_TERMINAL,
  FrameDecoder,
  header,
  type WireFrame,
} from '../shared/frames.ts';
import {
  failure,
  parseMessage,
  PROOF_LABEL,
  PROTOCOL_VERSION,
  STILL_THERE,
  type EngineReply,
  type Hello,
  type RequestMessage,
} from '../shared/protocol.ts';
import { attempt } from '../shared/report.ts';
import { Signal } from '../shared/signal.ts';
import { obj, ProtocolError, str } from '../shared/validate.ts';
import { isFull } from './database.ts';
import { callMethod, EngineError, told, type EngineArea, type Events, type Method } from './method.ts';

/** What the terminals take and give beside their methods. */
export interface TerminalStream {
  input(channel: number, bytes: Uint8Array): void;
  flow(channel: number, resume: boolean): void;
}

export interface ServerOptions {
  token: string;
  hello: Omit<Hello, 'protocol' | 'features'>;
  log(text: string): void;
  /** A method has failed by something that no client can help. */
  failed(error: unknown): void;
}

/** How long a client may take to show that it is there, when another one wants its place. */
const PATIENCE = 2000;

/** What a connection may ask before the token has let it in. Anything else ends it without an answer. */
const OPEN_METHODS: ReadonlySet<string> = new Set(['hello.prove', 'hello']);

function sameText(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}

/** One frame of several pieces, each copied once. */
function terminalFrame(channel: number, pieces: readonly Uint8Array[]): Uint8Array {
  const size = pieces.reduce((sum, piece) => sum + piece.length, 0);
  const { frame, start } = header(5 + size, FRAME_TERMINAL, 4);
  new DataView(frame.buffer).setUint32(5, channel);
  let at = start;
  for (const piece of pieces) {
    frame.set(piece, at);
    at += piece.length;
  }
  return frame;
}

export class EngineServer implements Events {
  private readonly options: ServerOptions;
  private readonly areas: EngineArea[] = [];
  private readonly methods = new Map<string, Method>();
  private readonly sockets = new Set<Socket>();
  private readonly server: Server = createServer((socket) => this.accept(socket));
  private client: Socket | null = null;
  /** The client has sent something. */
  private readonly heard = new Signal<void>();
  private terminals: TerminalStream | null = null;

  constructor(options: ServerOptions) {
    this.options = options;
  }

  add(area: EngineArea): void {
    this.areas.push(area);
    for (const [name, method] of Object.entries(area.methods)) this.methods.set(name, method);
  }

  streamTerminals(terminals: TerminalStream): void {
    this.terminals = terminals;
  }

  listen(path: string): Promise<void> {
    return new Promise((resolve, reject) => {
      this.server.once('error', reject);
      this.server.listen(path, () => resolve());
    });
  }

  get hasClient(): boolean {
    return this.client !== null;
  }

  send(name: string, payload: unknown): void {
    if (this.client) this.write(this.client, { t: 'ev', e: name, p: payload });
  }

  /** Answers false when the client's socket is full: the caller waits for `drained`. */
  sendTerminal(channel: number, pieces: readonly Uint8Array[]): boolean {
    return this.client?.write(terminalFrame(channel, pieces)) ?? true;
  }

  /** Resolves when the client has taken what was written, or has gone. */
  drained(): Promise<void> {
    const client = this.client;
    if (!client?.writableNeedDrain) return Promise.resolve();
    return new Promise((resolve) => {
      const done = (): void => {
        client.off('drain', done);
        client.off('close', done);
        resolve();
      };
      client.on('drain', done);
      client.on('close', done);
    });
  }

  async close(): Promise<void> {
    this.server.close();
    for (const socket of this.sockets) socket.end();
    for (const area of [...this.areas].reverse()) await area.dispose?.();
    for (const socket of this.sockets) socket.destroy();
  }

  private accept(socket: Socket): void {
    const decoder = new FrameDecoder();
    this.sockets.add(socket);
    socket.on('data', (chunk) => {
      try {
        for (const frame of decoder.push(chunk)) this.receive(socket, frame);
      } catch (error) {
        if (!(error instanceof ProtocolError)) this.options.log(`[motor] ${String(error)}`);
        socket.destroy();
      }
    });
    socket.on('error', () => socket.destroy());
    socket.on('close', () => {
      this.sockets.delete(socket);
      if (this.client !== socket) return;
      this.client = null;
      this.forgetClient();
    });
  }

  private forgetClient(): void {
    for (const area of this.areas) attempt(() => area.clientGone?.());
  }

  private receive(socket: Socket, frame: WireFrame): void {
    if (socket === this.client) this.heard.emit();
    if (frame.type === FRAME_JSON) {
      const message = parseMessage(frame.message);
      if (message.t !== 'req') return;
      if (socket !== this.client && !OPEN_METHODS.has(message.m))
        throw new ProtocolError(`${message.m} antes de hello`);
      void this.answer(socket, message);
      return;
    }
    if (socket !== this.client) throw new ProtocolError('terminal antes de hello');
    if (frame.type === FRAME_FLOW) this.terminals?.flow(frame.channel, frame.resume);
    else this.terminals?.input(frame.channel, frame.data);
  }

  private async answer(socket: Socket, { id, m, p }: RequestMessage): Promise<void> {
    let reply: EngineReply;
    try {
      reply = { ok: (await this.run(socket, m, p)) ?? {} };
    } catch (error) {
      if (!(error instanceof EngineError)) {
        this.options.log(`[motor] ${m}: ${(error as Error).stack ?? String(error)}`);
        this.options.failed(error);
      }
      reply = { err: failure(isFull(error) ? told('full', 'O disco está cheio.') : error) };
    }
    this.write(socket, { t: 'res', id, ...reply });
    if (m === 'hello' && 'ok' in reply) for (const area of this.areas) attempt(() => area.greet?.());
  }

  private run(socket: Socket, name: string, params: unknown): unknown {
    if (name === 'hello.prove') return { proof: this.proof(params) };
    if (name === 'hello') return this.greet(socket, params);
    if (name === STILL_THERE) return {};
    return callMethod(this.methods, name, params);
  }

  /** Only nonces are signed: with any other text the proof could be taken for something else. */
  private proof(params: unknown): string {
    const nonce = str(obj(params, 'hello.prove').nonce, 'hello.prove.nonce');
    if (!/^[0-9a-f]{32}$/.test(nonce)) throw new EngineError('bad_request', 'hello.prove.nonce: forma inválida');
    return createHmac('sha256', this.options.token)
      .update(PROOF_LABEL + nonce)
      .digest('hex');
  }

  private greet(socket: Socket, params: unknown): Hello | Promise<Hello> {
    const { token } = obj(params, 'hello');
    if (typeof token !== 'string' || !sameText(token, this.options.token)) {
      throw told('refused', 'o token do motor não confere');
    }
    return this.client && this.client !== socket ? this.takePlace(socket) : this.welcome(socket);
  }

  private welcome(socket: Socket): Hello {
    this.client = socket;
    const features = this.areas.flatMap((area) => area.features ?? []);
    return { protocol: PROTOCOL_VERSION, ...this.options.hello, features };
  }

  /** The app may have started anew, and its old connection has not been noticed yet. */
  private async takePlace(socket: Socket): Promise<Hello> {
    while (this.client && this.client !== socket) {
      const { client } = this;
      if (await this.isThere(client)) throw new EngineError('busy', 'outra janela usa este motor');
      if (this.client !== client) continue;
      client.destroy();
      this.client = null;
      this.forgetClient();
    }
    if (socket.destroyed) throw new EngineError('lost', 'a conexão caiu durante hello');
    return this.welcome(socket);
  }

  /** Asks it to say anything at all. */
  private isThere(client: Socket): Promise<boolean> {
    return new Promise((resolve) => {
      const answer = (there: boolean): void => {
        clearTimeout(timer);
        off();
        client.off('close', gone);
        resolve(there);
      };
      const gone = (): void => answer(false);
      const timer = setTimeout(gone, PATIENCE);
      const off = this.heard.on(() => answer(true));
      client.once('close', gone);
      this.write(client, { t: 'ev', e: STILL_THERE, p: {} });
    });
  }

  private write(socket: Socket, message: unknown): void {
    if (socket.destroyed) return;
    try {
      socket.write(encodeJSON(message));
    } catch (error) {
      const { id } = message as { id?: number };
      if (id === undefined) return this.options.log(`[motor] evento sem quadro: ${String(error)}`);
      socket.write(encodeJSON({ t: 'res', id, err: failure(error) }));
    }
  }
}
