// A debugging connection to one page and nothing else: a test library's own would slow down the start that is measured.
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';

interface Answer {
  id?: number;
  result?: { result?: { value?: unknown }; exceptionDetails?: object };
}

interface Target {
  type: string;
  url: string;
  webSocketDebuggerUrl?: string;
}

/** More often would hold up the browser that is measured. */
const LOOK_EVERY = 25;

export class PageLink {
  /** The page has gone, and mostly the browser with it. */
  readonly closed: Promise<void>;
  private readonly socket: Duplex;
  private readonly calls = new Map<number, (answer: Answer) => void>();
  private received = Buffer.alloc(0);
  private lastId = 0;

  private constructor(socket: Duplex) {
    this.socket = socket;
    this.closed = new Promise((resolve) => socket.on('close', () => resolve()).on('error', () => {}));
    socket.on('data', (bytes: Buffer) => this.read(bytes));
  }

  /** Waits until the browser of this profile shows a page whose address begins so. */
  static async open(profile: string, address: string): Promise<PageLink> {
    for (;;) {
      const page = (await targets(profile)).find(({ type, url }) => type === 'page' && url.startsWith(address));
      if (page?.webSocketDebuggerUrl) return new PageLink(await connect(page.webSocketDebuggerUrl));
      await pause(LOOK_EVERY);
    }
  }

  /** What the expression gives; undefined when it throws, or its page is replaced. */
  async run<T>(expression: string): Promise<T | undefined> {
    const { result } = await this.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
    return result?.exceptionDetails ? undefined : (result?.result?.value as T | undefined);
  }

  send(method: string, params: object): Promise<Answer> {
    const id = ++this.lastId;
    const text = Buffer.from(JSON.stringify({ id, method, params }));
    const head = Buffer.from([0x81, 0x80 | 126, text.length >> 8, text.length & 255, 0, 0, 0, 0]); // masked with zeros
    this.socket.write(Buffer.concat([head, text]));
    return new Promise((resolve) => this.calls.set(id, resolve));
  }

  private read(bytes: Buffer): void {
    this.received = Buffer.concat([this.received, bytes]);
    for (;;) {
      const { received } = this;
      if (received.length < 4) return;
      const short = received[1]! & 127;
      const from = short === 127 ? 10 : short === 126 ? 4 : 2;
      if (received.length < from) return;
      const size =
        short === 127 ? Number(received.readBigUInt64BE(2)) : short === 126 ? received.readUInt16BE(2) : short;
      if (received.length < from + size) return;
      this.received = received.subarray(from + size);
      if ((received[0]! & 15) !== 1) continue; // not a text
      const answer = JSON.parse(received.toString('utf8', from, from + size)) as Answer;
      this.calls.get(answer.id!)?.(answer);
      this.calls.delete(answer.id!);
    }
  }
}

/** None while the browser is not there yet. */
async function targets(profile: string): Promise<Target[]> {
  try {
    const [port] = readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n');
    return (await (await fetch(`http://127.0.0.1:${port}/json/list`)).json()) as Target[];
  } catch {
    return [];
  }
}

function connect(address: string): Promise<Duplex> {
  const headers = {
    connection: 'Upgrade',
    upgrade: 'websocket',
    'sec-websocket-version': '13',
    'sec-websocket-key': randomBytes(16).toString('base64'),
  };
  return new Promise((resolve, reject) => {
    get(address.replace(/^ws/, 'http'), { headers })
      .on('upgrade', (_answer, socket) => resolve(socket))
      .on('error', reject);
  });
}
