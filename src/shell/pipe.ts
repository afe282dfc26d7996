// The browser's private debugging pipe: JSON messages, each ended by a NUL byte. Only this process holds its two ends.
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts';
import type { Disposer } from '../shared/disposers.ts';
import { attempt } from '../shared/report.ts';
import { Signal } from '../shared/signal.ts';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Params<M extends keyof Commands> = Commands[M]['paramsType'][0];
type Result<M extends keyof Commands> = Commands[M]['returnType'];

interface Call {
  method: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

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
  private parts: Buffer[] = [];
  private lastId = 0;
  private open = true;

  constructor(output: Writable, input: Readable) {
    this.output = output;
    this.browser = this.session('');
    input.on('data', (chunk: Buffer) => this.read(chunk));
    input.on('close', () => this.end());
    for (const stream of [input, output]) stream.on('error', () => this.end());
  }

  session(id: string): Session {
    let session = this.sessions.get(id);
    if (!session) this.sessions.set(id, (session = new Session(this, id)));
    return session;
  }

  /** The page or frame of this session has gone. */
  forget(id: string): void {
    this.sessions.delete(id);
  }

  /** `params` is JSON text: who sends much makes it without searching long texts for characters to escape. */
  call(method: string, params: string, session: string): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (!this.open) return reject(new Error(`${method}: the browser has gone`));
      const id = ++this.lastId;
      const place = session && `,"sessionId":"${session}"`;
      const message = `{"id":${id},"method":"${method}","params":${params}${place}}\0`;
      if (message.length * 3 > MOST_BYTES && Buffer.byteLength(message) > MOST_BYTES) {
        return reject(new Error(`${method}: too long for the browser`));
      }
      this.calls.set(id, { method, resolve, reject });
      this.output.write(message);
    });
  }

  private read(chunk: Buffer): void {
    let from = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, from)) {
      const last = chunk.subarray(from, end);
      const message = this.parts.length ? Buffer.concat([...this.parts, last]) : last;
      this.parts = [];
      from = end + 1;
      attempt(() => this.handle(JSON.parse(message.toString()) as Message));
    }
    if (from < chunk.length) this.parts.push(chunk.subarray(from));
  }

  private handle({ id, method, params, sessionId = '', result, error }: Message): void {
    if (method) return this.sessions.get(sessionId)?.hear(method, params);
    const call = this.calls.get(id!);
    this.calls.delete(id!);
    if (error) call?.reject(new Error(`${call.method}: ${error.message}`));
    else call?.resolve(result);
  }

  private end(): void {
    if (!this.open) return;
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
  private readonly events = new Map<string, Signal<unknown>>();

  constructor(pipe: Pipe, id: string) {
    this.pipe = pipe;
    this.id = id;
  }

  send<M extends keyof Commands>(method: M, params?: Params<M>): Promise<Result<M>> {
    return this.pipe.call(method, JSON.stringify(params ?? {}), this.id) as Promise<Result<M>>;
  }

  /** For commands whose failure only means that the page has gone meanwhile. */
  tell<M extends keyof Commands>(method: M, params?: Params<M>): void {
    this.send(method, params).catch(() => {});
  }

  sendText(method: keyof Commands, params: string): Promise<unknown> {
    return this.pipe.call(method, params, this.id);
  }

  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): Disposer {
    let signal = this.events.get(event);
    if (!signal) this.events.set(event, (signal = new Signal()));
    return signal.on(listener as (params: unknown) => void);
  }

  hear(event: string, params: unknown): void {
    this.events.get(event)?.emit(params);
  }
}
