// The binary form of the browser's messages (CBOR). The browser reads it several times faster than JSON, and takes bytes as
// they are. Records and lists stand in envelopes that tell their length, and so does each message as a whole.

/** Of an envelope: what it is, and its length in four bytes. */
export const HEAD = 7;
const ENVELOPE = [0xd8, 0x18, 0x5a] as const;
const [LIST, RECORD, STOP] = [0x9f, 0xbf, 0xff] as const;
const [FALSE, TRUE, NULL, DOUBLE] = [0xf4, 0xf5, 0xf6, 0xfb] as const;
/** Before bytes that are no text. */
const BINARY = 0xd6;

/** What the first bits of an item say. */
const Kind = { positive: 0, negative: 1, bytes: 2, text: 3 } as const;

const END = Buffer.from([STOP]);

/** The length of the message that begins here, with its envelope. */
export const lengthOf = (bytes: Buffer, from: number): number => HEAD + bytes.readUInt32BE(from + ENVELOPE.length);

/** Leaves out what is undefined, as JSON does. */
export function encode(message: object): Buffer {
  const parts: Uint8Array[] = [];
  const size = add(parts, message);
  return Buffer.concat(parts, size);
}

function add(parts: Uint8Array[], value: unknown): number {
  if (typeof value === 'string') return addBytes(parts, Kind.text, Buffer.from(value));
  if (typeof value === 'number') return put(parts, number(value));
  if (typeof value === 'boolean') return put(parts, Buffer.from([value ? TRUE : FALSE]));
  if (typeof value !== 'object' || value === null) return put(parts, Buffer.from([NULL]));
  if (value instanceof Uint8Array) return put(parts, Buffer.from([BINARY])) + addBytes(parts, Kind.bytes, value);
  const isList = Array.isArray(value);
  const head = Buffer.from([...ENVELOPE, 0, 0, 0, 0, isList ? LIST : RECORD]);
  let size = put(parts, head);
  if (isList) for (const item of value) size += add(parts, item);
  else {
    for (const [name, item] of Object.entries(value)) {
      if (item !== undefined) size += add(parts, name) + add(parts, item);
    }
  }
  size += put(parts, END);
  head.writeUInt32BE(size - HEAD, ENVELOPE.length);
  return size;
}

function put(parts: Uint8Array[], bytes: Uint8Array): number {
  parts.push(bytes);
  return bytes.length;
}

const addBytes = (parts: Uint8Array[], kind: number, bytes: Uint8Array): number =>
  put(parts, count(kind, bytes.length)) + put(parts, bytes);

/** A kind with a number, in as few bytes as it needs. */
function count(kind: number, value: number): Buffer {
  const first = kind << 5;
  if (value < 24) return Buffer.from([first | value]);
  if (value < 0x100) return Buffer.from([first | 24, value]);
  if (value < 0x10000) return Buffer.from([first | 25, value >> 8, value & 255]);
  const long = Buffer.from([first | 26, 0, 0, 0, 0]);
  long.writeUInt32BE(value, 1);
  return long;
}

/** The browser's whole numbers have 32 bits. */
function number(value: number): Buffer {
  if ((value | 0) === value && !Object.is(value, -0)) {
    return value < 0 ? count(Kind.negative, -1 - value) : count(Kind.positive, value);
  }
  const bytes = Buffer.from([DOUBLE, 0, 0, 0, 0, 0, 0, 0, 0]);
  bytes.writeDoubleBE(value, 1);
  return bytes;
}

/** Bytes come as base64 texts, as the protocol's types have them. */
export function decode(bytes: Buffer): unknown {
  return new Reader(bytes).next();
}

class Reader {
  private readonly bytes: Buffer;
  private at = 0;

  constructor(bytes: Buffer) {
    this.bytes = bytes;
  }

  next(): unknown {
    const first = this.bytes[this.at++];
    switch (first) {
      case ENVELOPE[0]:
        this.at += HEAD - 1;
        return this.next();
      case RECORD:
        return this.record();
      case LIST:
        return this.list();
      case TRUE:
      case FALSE:
        return first === TRUE;
      case NULL:
        return null;
      case DOUBLE:
        return this.bytes.readDoubleBE((this.at += 8) - 8);
      case BINARY:
        return this.text('base64', this.count(this.bytes[this.at++]!));
      case undefined:
        throw new Error('a message of the browser ends too soon');
    }
    const value = this.count(first);
    switch (first >> 5) {
      case Kind.positive:
        return value;
      case Kind.negative:
        return -1 - value;
      case Kind.bytes:
        return this.text('utf16le', value);
      case Kind.text:
        return this.text('utf8', value);
    }
    throw new Error(`a message of the browser has an unknown item: ${first}`);
  }

  private record(): object {
    const record: Record<string, unknown> = {};
    while (this.bytes[this.at] !== STOP) {
      const name = this.next() as string;
      if (name === '__proto__')
        this.next(); // a web page may have named something so
      else record[name] = this.next();
    }
    this.at++;
    return record;
  }

  private list(): unknown[] {
    const list: unknown[] = [];
    while (this.bytes[this.at] !== STOP) list.push(this.next());
    this.at++;
    return list;
  }

  private count(first: number): number {
    const short = first & 31;
    if (short < 24) return short;
    const size = 1 << (short - 24);
    return this.bytes.readUIntBE((this.at += size) - size, size as 1 | 2 | 4);
  }

  private text(encoding: BufferEncoding, length: number): string {
    return this.bytes.toString(encoding, this.at, (this.at += length));
  }
}
