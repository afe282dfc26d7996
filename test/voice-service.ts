// A stand-in for the speech service, as far as the app talks to it. `KEST_GEMINI_URL` takes its address.
import { createHash } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { PATIENCE } from './patience.ts';

/** The one key that it takes. */
export const GOOD_KEY = 'chave-certa';
/**
 * Both ways in give this text for a wrong key: the WebSocket as the reason of a 1007 close, the
 * HTTP routes as the message of a 400.
 */
const REFUSED_KEY = 'API key not valid. Please pass a valid API key.';

/**
 * A polish function may return this in place of a text. Its status must not be 200: `answer` would
 * take it for a success and send it without the `error` wrapper.
 */
export interface Refusal {
  status: number;
  /** The service's own word for it, as in `RESOURCE_EXHAUSTED`. */
  state?: string;
  message: string;
}

export interface PolishCall {
  model: string;
  /** Null when the model may think as it likes. */
  thinking: string | null;
  system: string;
  user: string;
}

export interface ServiceModel {
  name: string;
  displayName?: string;
  supportedGenerationMethods: string[];
}

/**
 * Takes the bare name and puts `models/` before it. A missing `displayName` drops out of the JSON,
 * because `JSON.stringify` skips undefined.
 */
export const writes = (name: string, displayName?: string): ServiceModel => ({
  name: `models/${name}`,
  displayName,
  supportedGenerationMethods: ['generateContent'],
});

/**
 * The WebSocket opcodes used here, found in the low four bits of a frame's first byte.
 */
const Kind = { text: 1, close: 8, ping: 9 } as const;

/** One live transcription, from the service's side. */
export class LiveCall {
  /**
   * Resolves with the first setup message. It never rejects, so a test that awaits it without a
   * setup waits until its own timeout.
   */
  readonly setup: Promise<Record<string, unknown>>;
  /** All the audio so far. */
  audio = Buffer.alloc(0);
  /** The app has said that no more audio comes. */
  ended = false;
  /** The code with which the app closed. */
  closed: number | null = null;
  private readonly stream: Duplex;
  private readonly greets: boolean;
  /**
   * Holds the place until the constructor puts the promise's `resolve` here. That happens
   * synchronously, before the stream has a data listener.
   */
  private begun: (setup: Record<string, unknown>) => void = () => {};
  private rest = Buffer.alloc(0);
  /**
   * The interim text that no final has replaced yet. `heard` turns it into a final when the audio
   * ends.
   */
  private saying = '';

  /** `greets`: it confirms the setup by itself. */
  constructor(stream: Duplex, greets: boolean) {
    this.stream = stream;
    this.greets = greets;
    this.setup = new Promise((resolve) => (this.begun = resolve));
    stream.on('data', (chunk: Buffer) => this.read(chunk));
    // An `error` event without a listener is thrown, so a connection reset by the app would
    // otherwise bring down the test process.
    stream.on('error', () => {});
  }

  confirm(): void {
    this.send({ setupComplete: {} });
  }

  interim(text: string): void {
    this.saying = text;
    this.send({ serverContent: { interimInputTranscription: { text } } });
  }

  final(text: string): void {
    this.saying = '';
    this.send({ serverContent: { inputTranscription: { text } } });
  }

  send(message: unknown): void {
    this.write(Kind.text, Buffer.from(JSON.stringify(message)));
  }

  ping(): void {
    this.write(Kind.ping, Buffer.from('?'));
  }

  /**
   * The payload is the code in two bytes, high byte first, then the reason: 1007 becomes 3, 239. A
   * control frame holds at most 125 bytes, which leaves 123 for the reason.
   */
  close(code: number, reason: string): void {
    const payload = Buffer.alloc(2 + Buffer.byteLength(reason));
    payload.writeUInt16BE(code);
    payload.write(reason, 2);
    this.write(Kind.close, payload);
  }

  /** As when the network goes. */
  drop(): void {
    this.stream.destroy();
  }

  private write(kind: number, payload: Buffer): void {
    // A payload under 126 bytes has its length in one byte. A longer one gets the marker 126 and
    // two length bytes, so 300 is written as 126, 1, 44. Payloads must stay under 65,536 bytes.
    const size = payload.length < 126 ? [payload.length] : [126, payload.length >> 8, payload.length & 255];
    // Sends one whole frame, unmasked as a server must. After `drop` or the end of the stream the
    // message is discarded without an error.
    if (this.stream.writable) this.stream.write(Buffer.concat([Buffer.from([0x80 | kind, ...size]), payload]));
  }

  private read(chunk: Buffer): void {
    this.rest = Buffer.concat([this.rest, chunk]);
    // One chunk can hold several frames or a piece of one. Each early return leaves the unfinished
    // bytes in `rest` for the next chunk.
    for (;;) {
      const { rest } = this;
      if (rest.length < 2) return;
      if (!(rest[1]! & 0x80)) throw new Error('a client must mask what it sends');
      const short = rest[1]! & 0x7f;
      // Where the payload starts: two header bytes, then no, two or eight more length bytes, then
      // the four bytes of the mask.
      const start = short === 126 ? 8 : short === 127 ? 14 : 6;
      if (rest.length < start) return;
      const size = short === 126 ? rest.readUInt16BE(2) : short === 127 ? rest.readUInt32BE(6) : short;
      if (rest.length < start + size) return;
      const mask = rest.subarray(start - 4, start);
      // Each byte is XORed with the mask byte at its position modulo 4, so byte 5 uses `mask[1]`.
      const payload = Buffer.from(rest.subarray(start, start + size).map((byte, at) => byte ^ mask[at % 4]!));
      this.rest = rest.subarray(start + size);
      // Frames of other kinds, such as the pong that answers `ping`, have been cut from `rest` by
      // now and are ignored.
      if ((rest[0]! & 15) === Kind.close) this.left(payload);
      else if ((rest[0]! & 15) === Kind.text) this.heard(JSON.parse(payload.toString()) as Record<string, never>);
    }
  }

  /**
   * Completes the closing handshake: the app's code goes back with no reason, and then this side
   * ends the stream.
   */
  private left(payload: Buffer): void {
    this.closed = payload.readUInt16BE();
    this.close(this.closed, '');
    this.stream.end();
  }

  private heard({ setup, realtimeInput }: Record<string, Record<string, unknown>>): void {
    if (setup) {
      this.begun(setup);
      if (this.greets) this.confirm();
    }
    const { data } = (realtimeInput?.audio ?? {}) as { data?: string };
    if (data) this.audio = Buffer.concat([this.audio, Buffer.from(data, 'base64')]);
    // The end of the audio settles the transcription in a fixed order: a pending interim text goes
    // out as final, then `generationComplete`. After `interim('hola')` the app gets a final `hola`
    // first.
    if (!realtimeInput?.audioStreamEnd) return;
    this.ended = true;
    if (this.saying) this.final(this.saying);
    this.send({ serverContent: { generationComplete: true } });
  }
}

export class VoiceService {
  /**
   * Connections with the right key, in the order they opened. Closed ones stay, so an index keeps
   * its meaning until a test empties the list.
   */
  readonly lives: LiveCall[] = [];
  readonly polishes: PolishCall[] = [];
  models: ServiceModel[] = [writes('gemini-3.8-flash', 'Gemini 3.8 Flash'), writes('gemini-3.9-pro', 'Gemini 3.9 Pro')];
  /** A live transcription is confirmed by itself. */
  greets = true;
  /** Why a polish ends, as the service tells it. */
  finishReason = 'STOP';
  /** What a polish gives. */
  polish: (call: PolishCall) => string | Refusal | Promise<string | Refusal> = ({ user }) =>
    user.split('Transcrição:\n')[1]!.toUpperCase();
  private readonly server: Server;

  private constructor(server: Server) {
    this.server = server;
  }

  /**
   * Port 0 lets the system pick a free port, so services in parallel test runs don't collide.
   * `address` can be read only once this has resolved.
   */
  static async start(): Promise<VoiceService> {
    const server = createServer();
    const service = new VoiceService(server);
    server.on('upgrade', (request, stream) => service.live(request, stream));
    server.on('request', (request, answer) => void service.answer(request, answer));
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    return service;
  }

  get address(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /** Waits for the transcription of that number, counted from 0. */
  async liveCall(index = 0): Promise<LiveCall> {
    // Looks every 25 ms. An index of 1 waits for the second accepted connection.
    for (const end = performance.now() + PATIENCE; !this.lives[index]; await pause(25)) {
      if (performance.now() > end) throw new Error(`no live transcription ${index} was opened`);
    }
    return this.lives[index];
  }

  async stop(): Promise<void> {
    // `closeAllConnections` leaves upgraded sockets alone, and `close` waits for them, so the live
    // ones must be destroyed first.
    for (const live of this.lives) live.drop();
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  private live({ headers, url }: IncomingMessage, stream: Duplex): void {
    if (!url?.endsWith('GenerativeService.BidiGenerateContent'))
      return void stream.end('HTTP/1.1 404 Not Found\r\n\r\n');
    // The proof that the WebSocket handshake asks for: SHA-1 over the client's key and the
    // standard's fixed GUID, in base64. A client gives up the connection when it doesn't match.
    const accept = createHash('sha1')
      .update(`${headers['sec-websocket-key']}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`)
      .digest('base64');
    const answer = ['HTTP/1.1 101 Switching Protocols', 'Upgrade: websocket', 'Connection: Upgrade'];
    stream.write([...answer, `Sec-WebSocket-Accept: ${accept}`, '\r\n'].join('\r\n'));
    // Made before the key is checked, because a refusal also travels in a close frame. `greets` is
    // read now, so a later change touches only later connections.
    const call = new LiveCall(stream, this.greets);
    if (headers['x-goog-api-key'] === GOOD_KEY) this.lives.push(call);
    else call.close(1007, REFUSED_KEY);
  }

  private async answer(request: IncomingMessage, answer: ServerResponse): Promise<void> {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk as Buffer);
    const given =
      request.headers['x-goog-api-key'] === GOOD_KEY
        ? await this.result(request.url ?? '', Buffer.concat(chunks).toString())
        : { status: 400, state: 'INVALID_ARGUMENT', message: REFUSED_KEY };
    // Results from `result` carry no status unless a polish was refused, hence the default of 200.
    const { status = 200, state, message } = given as Partial<Refusal>;
    answer.writeHead(status, { 'content-type': 'application/json' });
    answer.end(JSON.stringify(status === 200 ? given : { error: { message, status: state } }));
  }

  private async result(url: string, body: string): Promise<object> {
    // `/v1beta/models` gives no model and so the list, `/v1beta/models/a` gives that model, and
    // `/v1beta/models/a:generateContent` polishes. The name may contain a slash, and the query is
    // cut off.
    const [, model, action] = /^\/v1beta\/models\/?([^:?]*):?([^?]*)/.exec(url) ?? [];
    if (!model) return { models: this.models };
    if (!action) return { name: `models/${model}` };
    const { systemInstruction, contents, generationConfig } = JSON.parse(body) as {
      systemInstruction: { parts: { text: string }[] };
      contents: { parts: { text: string }[] }[];
      generationConfig: { thinkingConfig?: { thinkingLevel: string } };
    };
    const call: PolishCall = {
      model,
      thinking: generationConfig.thinkingConfig?.thinkingLevel ?? null,
      system: systemInstruction.parts[0]!.text,
      user: contents[0]!.parts[0]!.text,
    };
    // Noted before the polish runs, so refused calls are counted too.
    this.polishes.push(call);
    const given = await this.polish(call);
    if (typeof given !== 'string') return given;
    // A thought comes before the real text. A reader that joined all parts would get `hm` in front
    // of the answer.
    const thought = { text: 'hm', thought: true };
    return { candidates: [{ content: { parts: [thought, { text: given }] }, finishReason: this.finishReason }] };
  }
}
