// A small engine for tests: it speaks the protocol on a real socket and answers what the test tells it to.
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server, type Socket } from 'node:net';
import { join } from 'node:path';
import { helloProof } from '../src/main/engine-proof.ts';
import { encodeJSON, encodeTerminal, FrameDecoder, type WireFrame } from '../src/shared/frames.ts';
import { EngineError, parseMessage, type RequestMessage } from '../src/shared/protocol.ts';

/**
 * What it returns decides the reply: an Error is sent as a failure, SILENT sends nothing, anything
 * else is the result. It is not awaited, so a promise would not do.
 */
type Answer = (params: Record<string, unknown>, request: RequestMessage) => unknown;

/** Given by an answer that the test sends by itself, later or never. */
export const SILENT = Symbol('silent');

/**
 * Keeps all it receives for the test to look at: requests in `requests`, frames of other types
 * than JSON in `frames`. Tests add to `answers` or replace them at any time, as they are looked up
 * per request; a method without an entry is answered with `{}`.
 */
export class FakeEngine {
  readonly folder = mkdtempSync('/tmp/ke-');
  readonly socketPath = join(this.folder, 'e.sock');
  readonly token = randomUUID();
  readonly requests: RequestMessage[] = [];
  readonly frames: WireFrame[] = [];
  /**
   * The proof is made from the same token that the client is given, so a client that checks it
   * accepts this engine.
   */
  readonly answers: Record<string, Answer> = {
    'hello.prove': ({ nonce }) => ({ proof: helloProof(this.token, String(nonce)) }),
    hello: () => ({ protocol: 1, engine: '9.9', platform: 'linux', dataDir: '/data', features: ['undo'] }),
  };
  private server: Server | null = null;
  private sockets = new Set<Socket>();

  constructor() {
    writeFileSync(join(this.folder, 'engine.token'), `${this.token}\n`);
  }

  async listen(): Promise<this> {
    this.server = createServer((socket) => this.accept(socket));
    // Waits until the socket exists, so that a client may connect as soon as `listen` is done.
    await new Promise<void>((done) => this.server!.listen(this.socketPath, done));
    return this;
  }

  /** All parts leave in one write, so the other side reads them at once. */
  send(...parts: Uint8Array[]): void {
    for (const socket of this.sockets) socket.write(Buffer.concat(parts));
  }

  /**
   * Like `terminal` and `ok`, this only builds the bytes. They leave with `send`, which reaches
   * every open connection.
   */
  event(name: string, payload: unknown): Uint8Array {
    return encodeJSON({ t: 'ev', e: name, p: payload });
  }

  terminal(channel: number, text: string): Uint8Array {
    return encodeTerminal(channel, Buffer.from(text));
  }

  ok(id: number, result: unknown): Uint8Array {
    return encodeJSON({ t: 'res', id, ok: result });
  }

  asked(method: string): unknown[] {
    return this.requests.filter((request) => request.m === method).map((request) => request.p);
  }

  get connections(): number {
    return this.sockets.size;
  }

  drop(): void {
    for (const socket of this.sockets) socket.destroy();
  }

  async close(): Promise<void> {
    this.drop();
    // A server finishes closing only once its connections are gone, hence the drop before. One
    // that never listened has nothing to wait for.
    await new Promise((done) => (this.server ? this.server.close(done) : done(null)));
    rmSync(this.folder, { recursive: true, force: true });
  }

  private accept(socket: Socket): void {
    // One for each connection: a chunk may end in the middle of a frame, and the rest must not mix
    // with another client's bytes.
    const decoder = new FrameDecoder();
    this.sockets.add(socket);
    // A client may go away while it is written to; without a listener the error would end the test
    // process.
    socket.on('error', () => {});
    socket.on('close', () => this.sockets.delete(socket));
    socket.on('data', (chunk) => {
      for (const frame of decoder.push(chunk)) {
        if (frame.type !== 0) this.frames.push(frame);
        else this.answer(socket, parseMessage(frame.message) as RequestMessage);
      }
    });
  }

  private answer(socket: Socket, request: RequestMessage): void {
    // Noted before it is answered, so `asked` also finds requests that are left in silence.
    this.requests.push(request);
    const answer = this.answers[request.m];
    const result = answer ? answer(request.p as Record<string, unknown>, request) : {};
    if (result === SILENT) return;
    if (result instanceof Error) {
      // An error's own `code` is kept if it has one: `new Error('x')` becomes the code `failed`
      // with the message `x`. An EngineError brings its whole reply along.
      const { code = 'failed' } = result as { code?: string };
      const err = result instanceof EngineError ? result.dto : { code, msg: result.message };
      socket.write(encodeJSON({ t: 'res', id: request.id, err }));
    } else socket.write(this.ok(request.id, result));
  }
}
