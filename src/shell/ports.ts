// Message ports to a page. What is posted goes out in order, a little at a time: the pipe is shared, and a flood on one
// port must not hold up the others or a key's echo.
import { deflateRawSync } from 'node:zlib';
import { HEAR, type HeardByPorts, type Said } from '../shared/page-link.ts';
import { attempt } from '../shared/report.ts';
import type { Session } from './pipe.ts';

/** Bytes sent to the page and not yet taken by it. Enough to keep the pipe busy, and some ms of the page's time. */
const IN_FLIGHT = 512 * 1024;
/** The most bytes in one message. */
const PIECE = 64 * 1024;
/** Larger messages are packed: the browser takes some times longer for a byte than it takes to pack it here. */
const PACKED = 4 * 1024;
/** With less than this waiting, whoever held back the source may let it go on. */
const LOW = 256 * 1024;

type Message = Uint8Array | object;

/** What the ports of one page share. */
export interface PortRoad {
  /** The bytes of all ports that the page has not taken yet. */
  inFlight: number;
  /** Settles when the page has taken the message. */
  hear(...message: HeardByPorts): Promise<unknown>;
}

/** The message ports of one page, and the worker in it that carries them. */
export class PagePorts implements PortRoad {
  inFlight = 0;
  private readonly ports = new Map<number, PagePort>();
  private last = 0;
  private carrier: Session | null = null;

  add(): { id: number; port: PagePort } {
    const id = ++this.last;
    const port = new PagePort(id, this);
    this.ports.set(id, port);
    return { id, port };
  }

  carriedBy(session: Session): void {
    this.carrier = session;
  }

  heard([verb, id, value]: Said): void {
    const port = this.ports.get(id as number);
    if (verb === 'opened') port?.opened();
    else if (verb === 'post') port?.onmessage?.(value);
    else if (verb === 'bytes') port?.onmessage?.(Buffer.from(value, 'base64'));
    else if (verb === 'close' && this.ports.delete(id as number)) port!.ended();
  }

  /** As code with its values in it: the browser takes a long text as an argument at a third of the speed. */
  hear(...message: HeardByPorts): Promise<unknown> {
    if (message[0] === 'close') this.ports.delete(message[1]); // the page has nothing more to say of it
    if (!this.carrier) return Promise.reject(new Error('the page has no ports yet'));
    const expression = `${HEAR}(...${JSON.stringify(message)})`;
    return this.carrier.send('Runtime.evaluate', { expression, silent: true, awaitPromise: true });
  }

  /** The page has gone. */
  end(): void {
    const ports = [...this.ports.values()];
    this.ports.clear();
    for (const port of ports) attempt(() => port.ended());
  }
}

export class PagePort {
  onmessage: ((message: unknown) => void) | null = null;
  /** The page's end has closed, also because the page reloaded or went away. */
  onclose: (() => void) | null = null;
  /** `backlog` was high and is low again. */
  ondrain: (() => void) | null = null;
  /** Bytes that the page has not taken yet. */
  backlog = 0;

  private readonly id: number;
  private readonly road: PortRoad;
  private readonly queue: Message[] = [];
  private inFlight = 0;
  private high = false;
  /** The page has its end. */
  private ready = false;
  private state: 'open' | 'closing' | 'closed' = 'open';

  constructor(id: number, road: PortRoad) {
    this.id = id;
    this.road = road;
  }

  postMessage(message: Message): void {
    if (this.state !== 'open') return;
    this.queue.push(message);
    if (message instanceof Uint8Array) this.backlog += message.length;
    if (this.backlog > LOW) this.high = true;
    this.pump();
  }

  opened(): void {
    this.ready = true;
    this.pump();
  }

  /** What was posted before still arrives. */
  close(): void {
    if (this.state !== 'open') return;
    this.state = 'closing';
    this.pump();
  }

  /** The page has closed its end, or is gone. */
  ended(): void {
    if (this.state === 'closed') return;
    this.state = 'closed';
    this.queue.length = 0;
    this.backlog = 0;
    this.onclose?.();
  }

  private pump(): void {
    if (!this.ready) return;
    while (this.queue.length && (this.inFlight === 0 || this.road.inFlight < IN_FLIGHT)) {
      const next = this.queue[0]!;
      if (next instanceof Uint8Array) {
        // A message costs the page as much as some kB of its bytes, so small ones gather while it is busy with others.
        if (this.inFlight > 0 && this.backlog - this.inFlight < PIECE) return;
        this.sendBytes(this.takeBytes());
      } else {
        this.queue.shift();
        this.road.hear('post', this.id, next).catch(() => {});
      }
    }
    if (this.queue.length || this.state !== 'closing') return;
    this.state = 'closed';
    this.road.hear('close', this.id).catch(() => {});
  }

  /** One message's worth: part of a long piece, or as many short ones as fit. */
  private takeBytes(): Uint8Array {
    const first = this.queue.shift() as Uint8Array;
    if (first.length > PIECE) {
      this.queue.unshift(first.subarray(PIECE));
      return first.subarray(0, PIECE);
    }
    const pieces = [first];
    let size = first.length;
    for (let next = this.queue[0]; next instanceof Uint8Array && size + next.length <= PIECE; next = this.queue[0]) {
      pieces.push(next);
      size += next.length;
      this.queue.shift();
    }
    return pieces.length === 1 ? first : Buffer.concat(pieces, size);
  }

  private sendBytes(bytes: Uint8Array): void {
    this.inFlight += bytes.length;
    this.road.inFlight += bytes.length;
    const taken = (): void => {
      this.inFlight -= bytes.length;
      this.road.inFlight -= bytes.length;
      if (this.state === 'closed') return;
      this.backlog -= bytes.length;
      this.pump();
      if (!this.high || this.backlog > LOW) return;
      this.high = false;
      this.ondrain?.();
    };
    const packed = bytes.length > PACKED;
    const sent = packed
      ? deflateRawSync(bytes, { level: 1 })
      : Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
    this.road.hear(packed ? 'packed' : 'bytes', this.id, sent.toString('base64')).then(taken, taken);
  }
}
