// The frames of a WebSocket as its client reads and writes them: its own are masked, the server's are not.
import { randomBytes } from 'node:crypto';

export const Opcode = { more: 0, text: 1, bytes: 2, close: 8, ping: 9, pong: 10 } as const;

export interface Frame {
  opcode: number;
  last: boolean;
  payload: Buffer;
}

/** The service's messages are a few lines long. */
const LARGEST = 16 * 1024 * 1024;

export function writeFrame(opcode: number, payload: Uint8Array): Buffer {
  const size = payload.length;
  const sizeBytes = size < 126 ? 0 : size < 65_536 ? 2 : 8;
  const frame = Buffer.alloc(2 + sizeBytes + 4 + size);
  frame[0] = 0x80 | opcode;
  frame[1] = 0x80 | (sizeBytes === 0 ? size : sizeBytes === 2 ? 126 : 127);
  if (sizeBytes === 2) frame.writeUInt16BE(size, 2);
  if (sizeBytes === 8) frame.writeBigUInt64BE(BigInt(size), 2);
  const mask = randomBytes(4);
  const start = 2 + sizeBytes + 4;
  frame.set(mask, start - 4);
  for (let at = 0; at < size; at++) frame[start + at] = payload[at]! ^ mask[at & 3]!;
  return frame;
}

/** Cuts the stream of a connection into frames. */
export class FrameReader {
  private rest: Buffer = Buffer.alloc(0);

  /** Throws when the server does not keep to the protocol. */
  *read(chunk: Uint8Array): Generator<Frame> {
    this.rest = this.rest.length ? Buffer.concat([this.rest, chunk]) : Buffer.from(chunk);
    for (let frame = this.next(); frame; frame = this.next()) yield frame;
  }

  private next(): Frame | null {
    const { rest } = this;
    if (rest.length < 2) return null;
    const [first, second] = [rest[0]!, rest[1]!];
    if (first & 0x70 || second & 0x80) throw new Error('not a frame');
    const short = second & 0x7f;
    const start = short === 126 ? 4 : short === 127 ? 10 : 2;
    if (rest.length < start) return null;
    const size = short === 126 ? rest.readUInt16BE(2) : short === 127 ? Number(rest.readBigUInt64BE(2)) : short;
    if (size > LARGEST) throw new Error('the message is too long');
    if (rest.length < start + size) return null;
    this.rest = rest.subarray(start + size);
    return { opcode: first & 15, last: (first & 0x80) !== 0, payload: rest.subarray(start, start + size) };
  }
}
