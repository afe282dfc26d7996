// The browser's private debugging pipe. Only this process holds its two ends.
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts';
import type { Disposer } from '../shared/disposers.ts';
import { attempt } from '../shared/report.ts';
import { Signal } from '../shared/signal.ts';
import { decode, encode, HEAD, lengthOf } from './cbor.ts';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Params<M extends keyof Commands> = Commands[M]['paramsType'][0];
type Result<M extends keyof Commands> = Commands[M]['returnType'];

/**
 * A command waiting for its answer. The method is kept only to name it in an error.
 */
interface Call {
  method: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/**
 * An event has a `method`; an answer has the `id` of its command and either `result` or `error`.
 */
interface Message {
  id?: number;
  method?: string;
  params?: unknown;
  sessionId?: string;
  result?: unknown;
  error?: { message: string };
}

/** At a longer message the browser stops listening for good. */
const MOST_BYTES = 100 * 1024 * 1024 - 1;

export class Pipe {
  /** The browser itself. */
  readonly browser: Session;
  readonly closed = new Signal<void>();
  private readonly output: Writable;
  private readonly calls = new Map<number, Call>();
  private readonly sessions = new Map<string, Session>();
  /** What has come of the next message, and how much must be there to go on. */
  private parts: Buffer[] = [];
  /**
   * The sum of the lengths in `parts`.
   */
  private received = 0;
  private wanted = HEAD;
  private lastId = 0;
  private open = true;

  constructor(output: Writable, input: Readable) {
    this.output = output;
    this.browser = this.session('');
    input.on('data', (chunk: Buffer) => this.read(chunk));
    input.on('close', () => this.end());
    for (const stream of [input, output]) stream.on('error', () => this.end());
  }

  /**
   * The same object for an id until it is forgotten, so listeners can be in place before the first
   * event comes.
   */
  session(id: string): Session {
    let session = this.sessions.get(id);
    if (!session) this.sessions.set(id, (session = new Session(this, id)));
    return session;
  }

  /** The page or frame of this session has gone. */
  forget(id: string): void {
    // Later events for this id are dropped. Calls still waiting stay in `calls`, and their answers
    // arrive as before.
    this.sessions.delete(id);
  }

  call(method: string, params: object, session: string): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (!this.open) return reject(new Error(`${method}: the browser has gone`));
      // Counted over all sessions, so an answer finds its call by the id alone.
      const id = ++this.lastId;
      const message = encode({ id, method, params, sessionId: session || undefined });
      // Refused before it is entered in `calls`, since no answer would ever take it out again.
      if (message.length > MOST_BYTES) return reject(new Error(`${method}: too long for the browser`));
      this.calls.set(id, { method, resolve, reject });
      this.output.write(message);
    });
  }

  /**
   * Cuts the stream into messages. With 1000 bytes wanted and chunks of 400, the first two are
   * only stored; the third makes 1200, one message is cut out, and the other 200 begin the next.
   */
  private read(chunk: Buffer): void {
    this.parts.push(chunk);
    this.received += chunk.length;
    // Joining only once enough is there spares a long message from being copied again at every
    // chunk.
    if (this.received < this.wanted) return;
    const bytes = this.parts.length === 1 ? chunk : Buffer.concat(this.parts);
    let from = 0;
    const left = (): number => bytes.length - from;
    for (;;) {
      // The length can be read only from a whole head; until then the head itself is what is
      // wanted.
      this.wanted = left() < HEAD ? HEAD : lengthOf(bytes, from);
      if (left() < this.wanted) break;
      // `from` moves on before the message is handled, so the next round starts behind it.
      const message = bytes.subarray(from, (from += this.wanted));
      attempt(() => this.handle(decode(message) as Message));
    }
    this.parts = left() ? [bytes.subarray(from)] : [];
    this.received = left();
  }

  private handle({ id, method, params, sessionId = '', result, error }: Message): void {
    // Events for a session that nobody asked for, or that was forgotten, go nowhere.
    if (method) return this.sessions.get(sessionId)?.hear(method, params);
    const call = this.calls.get(id!);
    this.calls.delete(id!);
    if (error) call?.reject(new Error(`${call.method}: ${error.message}`));
    else call?.resolve(result);
  }

  private end(): void {
    // Closing and errors of either stream all lead here, but only the first has an effect.
    if (!this.open) return;
    // Set before the calls are rejected, so a command sent from now on fails at once and does not
    // wait for an answer that cannot come.
    this.open = false;
    for (const { method, reject } of this.calls.values()) reject(new Error(`${method}: the browser has gone`));
    this.calls.clear();
    this.closed.emit();
  }
}

/** One page, frame or worker of the browser, or the browser itself. */
export class Session {
  readonly id: string;
  private readonly pipe: Pipe;
  /**
   * By event name, each made when the first listener comes.
   */
  private readonly events = new Map<string, Signal<unknown>>();

  constructor(pipe: Pipe, id: string) {
    this.pipe = pipe;
    this.id = id;
  }

  send<M extends keyof Commands>(method: M, params?: Params<M>): Promise<Result<M>> {
    return this.pipe.call(method, params ?? {}, this.id) as Promise<Result<M>>;
  }

  /** For commands whose failure only means that the page has gone meanwhile. */
  tell<M extends keyof Commands>(method: M, params?: Params<M>): void {
    this.send(method, params).catch(() => {});
  }

  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): Disposer {
    let signal = this.events.get(event);
    if (!signal) this.events.set(event, (signal = new Signal()));
    // One map holds the signals of all events, so the listener's own type is given up here;
    // `event` vouches for it.
    return signal.on(listener as (params: unknown) => void);
  }

  hear(event: string, params: unknown): void {
    // Without a listener the event is lost, not kept: listen first, then send the command that
    // sets it off.
    this.events.get(event)?.emit(params);
  }
}
