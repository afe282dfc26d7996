// How the main process and the engine talk over their socket, the same in both directions:
//
//   offset 0  u32  length: the bytes that follow (type byte and payload), 1 to MAX_FRAME
//   offset 4  u8   type
//   offset 5       payload   JSON      one message as UTF-8 text
//                            terminal  u32 channel, then raw bytes
//                            flow      u32 channel, then one byte: 0 pause, 1 resume
//
// All numbers are big-endian. Terminal output is the bulk of the traffic, so a frame that lies inside one received
// chunk is handed on as a view of it, and one that spans chunks is copied once.
import { ProtocolError } from './validate.ts';

export const FRAME_JSON = 0;
export const FRAME_TERMINAL = 1;
export const FRAME_FLOW = 2;
export const MAX_FRAME = 16 * 1024 * 1024;

/** The most terminal bytes that one frame can carry: its length also counts the type byte and the channel. */
export const MAX_TERMINAL_DATA = MAX_FRAME - 5;

export type WireFrame =
  | { type: typeof FRAME_JSON; message: unknown }
  | { type: typeof FRAME_TERMINAL; channel: number; data: Uint8Array }
  | { type: typeof FRAME_FLOW; channel: number; resume: boolean };

const encoder = new TextEncoder();
const decoder = new TextDecoder('utf-8', { fatal: true });

/** No frame can carry it. */
export class TooLong extends ProtocolError {
  constructor(length: number) {
    super(`quadro de ${length} bytes passa do limite de ${MAX_FRAME}`);
  }
}

function readU32(bytes: Uint8Array, at: number): number {
  return ((bytes[at]! << 24) | (bytes[at + 1]! << 16) | (bytes[at + 2]! << 8) | bytes[at + 3]!) >>> 0;
}

function writeU32(bytes: Uint8Array, at: number, value: number): void {
  bytes[at] = value >>> 24;
  bytes[at + 1] = value >>> 16;
  bytes[at + 2] = value >>> 8;
  bytes[at + 3] = value;
}

/** An empty frame with its head written. The payload's free part starts behind `extra` bytes of fixed fields. */
export function header(length: number, type: number, extra: number): { frame: Uint8Array<ArrayBuffer>; start: number } {
  if (length > MAX_FRAME) throw new TooLong(length);
  const frame = new Uint8Array(4 + length);
  writeU32(frame, 0, length);
  frame[4] = type;
  return { frame, start: 5 + extra };
}

export function encodeJSON(message: unknown): Uint8Array<ArrayBuffer> {
  const text = JSON.stringify(message) as string | undefined;
  if (text === undefined) throw new ProtocolError('mensagem sem forma em JSON');
  const bytes = encoder.encode(text);
  const { frame, start } = header(1 + bytes.length, FRAME_JSON, 0);
  frame.set(bytes, start);
  return frame;
}

export function encodeTerminal(channel: number, data: Uint8Array): Uint8Array<ArrayBuffer> {
  const { frame, start } = header(5 + data.length, FRAME_TERMINAL, 4);
  writeU32(frame, 5, channel);
  frame.set(data, start);
  return frame;
}

export function encodeFlow(channel: number, resume: boolean): Uint8Array<ArrayBuffer> {
  const { frame, start } = header(6, FRAME_FLOW, 4);
  writeU32(frame, 5, channel);
  frame[start] = resume ? 1 : 0;
  return frame;
}

function parseJSON(bytes: Uint8Array): unknown {
  let text: string;
  try {
    text = decoder.decode(bytes);
  } catch {
    throw new ProtocolError('JSON com UTF-8 inválido');
  }
  try {
    return JSON.parse(text);
  } catch {
    throw new ProtocolError('JSON inválido');
  }
}

/** Reads one frame's body: the type byte and the payload, without the length. */
export function parseFrame(body: Uint8Array): WireFrame {
  const type = body[0];
  switch (type) {
    case FRAME_JSON:
      return { type, message: parseJSON(body.subarray(1)) };
    case FRAME_TERMINAL:
      if (body.length < 5) throw new ProtocolError('quadro de terminal sem o canal');
      return { type, channel: readU32(body, 1), data: body.subarray(5) };
    case FRAME_FLOW: {
      if (body.length !== 6) throw new ProtocolError('quadro de fluxo com tamanho errado');
      const value = body[5]!;
      if (value > 1) throw new ProtocolError(`quadro de fluxo com valor ${value}`);
      return { type, channel: readU32(body, 1), resume: value === 1 };
    }
    default:
      throw new ProtocolError(`tipo de quadro desconhecido: ${type}`);
  }
}

/** Cuts one connection's bytes into frames. It is of no use any more once it has thrown. */
export class FrameDecoder {
  private chunks: Uint8Array[] = [];
  /** Chunks before this one are used up; they are dropped together, since taking from an array's front is slow. */
  private first = 0;
  private held = 0;
  /** The length of the frame whose body is awaited, 0 while its length field is. */
  private length = 0;

  /** Received bytes that do not yet form a whole frame. */
  get buffered(): number {
    return this.held + (this.length ? 4 : 0);
  }

  push(chunk: Uint8Array): WireFrame[] {
    if (chunk.length) {
      this.chunks.push(chunk);
      this.held += chunk.length;
    }
    const frames: WireFrame[] = [];
    while (this.readLength() && this.held >= this.length) {
      const body = this.take(this.length);
      this.length = 0;
      frames.push(parseFrame(body));
    }
    return frames;
  }

  private readLength(): boolean {
    if (this.length) return true;
    if (this.held < 4) return false;
    const length = readU32(this.take(4), 0);
    if (length === 0) throw new ProtocolError('quadro vazio (sem o byte de tipo)');
    if (length > MAX_FRAME) throw new TooLong(length);
    this.length = length;
    return true;
  }

  private take(size: number): Uint8Array {
    this.held -= size;
    const chunk = this.chunks[this.first]!;
    if (chunk.length > size) {
      this.chunks[this.first] = chunk.subarray(size);
      return chunk.subarray(0, size);
    }
    if (chunk.length === size) {
      this.dropFirst();
      return chunk;
    }
    return this.join(size);
  }

  private join(size: number): Uint8Array {
    const joined = new Uint8Array(size);
    let filled = 0;
    while (filled < size) {
      const chunk = this.chunks[this.first]!;
      const wanted = size - filled;
      if (chunk.length > wanted) {
        joined.set(chunk.subarray(0, wanted), filled);
        this.chunks[this.first] = chunk.subarray(wanted);
        break;
      }
      joined.set(chunk, filled);
      filled += chunk.length;
      this.dropFirst();
    }
    return joined;
  }

  private dropFirst(): void {
    this.first++;
    if (this.first * 2 < this.chunks.length) return;
    this.chunks = this.chunks.slice(this.first);
    this.first = 0;
  }
}
