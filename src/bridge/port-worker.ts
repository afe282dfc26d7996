// Carries the page's message ports, in a worker. What a flood costs until its bytes are plain again is thereby not taken
// from the page's own time, and what a person types leaves while the page is busy drawing.
import { HEAR, type HeardByPorts } from '../shared/page-link.ts';
import { decode, encode } from './base64.ts';
import { say } from './link.ts';

type Bytes = Uint8Array<ArrayBuffer>;

interface Carried {
  readonly port: MessagePort;
  /** Settles when the messages so far have gone on. Each port has its own: an echo does not wait for another's flood. */
  last: Promise<void>;
}

const worker = self as unknown as { postMessage(message: unknown): void; onmessage: (event: MessageEvent) => void };
const ports = new Map<number, Carried>();
/** For each message of bytes that the page has not answered yet, oldest first. */
const untaken: (() => void)[] = [];

async function unpack(packed: Bytes): Promise<Bytes> {
  const inflate = new DecompressionStream('deflate-raw');
  const writer = inflate.writable.getWriter();
  const written = Promise.all([writer.write(packed), writer.close()]);
  const parts: Bytes[] = [];
  let size = 0;
  for (const reader = inflate.readable.getReader(); ;) {
    const { done, value } = await reader.read();
    if (done) break;
    parts.push(value);
    size += value.length;
  }
  await written;
  if (parts.length === 1) return parts[0]!;
  const whole = new Uint8Array(size);
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

function next(carried: Carried, run: () => void | Promise<void>): Promise<void> {
  carried.last = carried.last.then(run);
  return carried.last;
}

function open(id: number, port: MessagePort): void {
  ports.set(id, { port, last: Promise.resolve() });
  port.onmessage = ({ data }: MessageEvent<unknown>) => {
    if (data instanceof ArrayBuffer) say('bytes', id, encode(new Uint8Array(data)));
    else if (data instanceof Uint8Array) say('bytes', id, encode(data as Bytes));
    else say('post', id, data);
  };
  say('opened', id);
}

/** Settles when the page has taken the message. */
async function hear(...message: HeardByPorts): Promise<void> {
  const [verb, id, value] = message;
  const carried = ports.get(id);
  if (!carried) return;
  const { port } = carried;
  if (verb === 'post') return next(carried, () => port.postMessage(value));
  if (verb === 'close') {
    ports.delete(id);
    return next(carried, () => port.close());
  }
  const unpacked = verb === 'packed' ? unpack(decode(value)) : decode(value);
  let taken: Promise<void> | undefined;
  await next(carried, async () => {
    const bytes = await unpacked;
    port.postMessage(bytes, [bytes.buffer]);
    worker.postMessage(null);
    taken = new Promise((resolve) => untaken.push(resolve));
  });
  await taken;
}

export function carryPorts(): void {
  Object.defineProperty(self, HEAR, { value: hear });
  worker.onmessage = ({ data, ports: [port] }: MessageEvent<number | null>) => {
    if (data === null) untaken.shift()?.();
    else if (port) open(data, port);
    else if (ports.delete(data)) say('close', data);
  };
}
