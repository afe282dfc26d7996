// The connection of a live transcription: a WebSocket client whose handshake carries the person's key in a header.
import { createHash, randomBytes } from 'node:crypto';
import { request as plainRequest } from 'node:http';
import { request as secureRequest } from 'node:https';
import type { Duplex } from 'node:stream';
import { reasonOf, told } from '../../shared/protocol.ts';
import { asPrinted, say, type Said } from '../../shared/said.ts';
import { FrameReader, Opcode, writeFrame, type Frame } from './frames.ts';
import { wayTo } from '../way.ts';

export interface LiveSocket {
  onopen: (() => void) | null;
  onmessage: ((text: string) => void) | null;
  /** Called once. `failure` is null when both sides closed in order. */
  onclose: ((code: number, reason: string, failure: Said | null) => void) | null;
  /** Throws when nothing can be sent any more. */
  send(text: string): void;
  close(): void;
}

export type OpenSocket = (address: string, headers: Readonly<Record<string, string>>) => LiveSocket;

const KEY_SUFFIX = '258EAFA5-E914-47DA-95CA-C5AB0DC85B11';
const NORMAL = 1000;
const NO_CODE = 1005;
const BROKEN = 1006;
/** For the service to answer that it closes too. */
const CLOSE_PATIENCE = 2000;

export const openLiveSocket: OpenSocket = (address, headers) => new Client(address, headers);

class Client implements LiveSocket {
  onopen: LiveSocket['onopen'] = null;
  onmessage: LiveSocket['onmessage'] = null;
  onclose: LiveSocket['onclose'] = null;
  private readonly request: ReturnType<typeof plainRequest>;
  private readonly reader = new FrameReader();
  private stream: Duplex | null = null;
  /** Of a message that comes in several frames. */
  private parts: Buffer[] = [];
  private closing = false;
  private closed = false;
  private failure: Said | null = null;

  constructor(address: string, headers: Readonly<Record<string, string>>) {
    const key = randomBytes(16).toString('base64');
    const accept = createHash('sha1')
      .update(key + KEY_SUFFIX)
      .digest('base64');
    const request = address.startsWith('wss:') ? secureRequest : plainRequest;
    const place = address.replace(/^ws/, 'http');
    this.request = request(place, {
      ...wayTo(place),
      headers: {
        ...headers,
        connection: 'Upgrade',
        upgrade: 'websocket',
        'sec-websocket-version': '13',
        'sec-websocket-key': key,
      },
    });
    this.request.on('error', (error) => this.broke(reasonOf(error)));
    this.request.on('response', ({ statusCode }) => {
      this.broke(asPrinted(`HTTP ${statusCode}`));
      this.request.destroy();
    });
    this.request.on('upgrade', (answer, stream, head) => {
      this.stream = stream;
      stream.on('error', (error: Error) => (this.failure ??= reasonOf(error)));
      stream.on('close', () => this.broke(this.failure));
      if (answer.headers['sec-websocket-accept'] !== accept) return this.fail();
      stream.on('data', (chunk: Buffer) => this.read(chunk));
      this.onopen?.();
      if (head.length) this.read(head);
    });
    this.request.end();
  }

  send(text: string): void {
    if (!this.stream?.writable || this.closing) throw told('failed', 'a conexão caiu');
    this.stream.write(writeFrame(Opcode.text, Buffer.from(text)));
  }

  close(): void {
    if (this.stream) this.sayGoodbye(NORMAL);
    else this.request.destroy();
  }

  private read(chunk: Buffer): void {
    try {
      for (const frame of this.reader.read(chunk)) if (!this.closed) this.take(frame);
    } catch {
      this.fail();
    }
  }

  private take({ opcode, last, payload }: Frame): void {
    if (opcode === Opcode.ping) this.stream?.write(writeFrame(Opcode.pong, payload));
    else if (opcode === Opcode.close) {
      const code = payload.length < 2 ? NO_CODE : payload.readUInt16BE();
      this.sayGoodbye(payload.length < 2 ? NORMAL : code);
      this.stream?.end();
      this.report(code, payload.subarray(2).toString(), null);
    } else if (opcode <= Opcode.bytes) {
      this.parts.push(payload);
      if (!last) return;
      const text = Buffer.concat(this.parts).toString();
      this.parts = [];
      this.onmessage?.(text);
    }
  }

  private sayGoodbye(code: number): void {
    const { stream } = this;
    if (!stream || this.closing) return;
    this.closing = true;
    const payload = Buffer.alloc(2);
    payload.writeUInt16BE(code);
    if (stream.writable) stream.write(writeFrame(Opcode.close, payload));
    setTimeout(() => stream.destroy(), CLOSE_PATIENCE).unref();
  }

  /** The other side does not keep to the protocol. */
  private fail(): void {
    this.failure = say('resposta inválida');
    this.stream?.destroy();
  }

  private broke(failure: Said | null): void {
    this.report(BROKEN, '', failure ?? say('a conexão caiu (%@)', String(BROKEN)));
  }

  private report(code: number, reason: string, failure: Said | null): void {
    if (this.closed) return;
    this.closed = true;
    this.onclose?.(code, reason, failure);
  }
}
