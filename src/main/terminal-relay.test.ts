/*
 * Drives TerminalRelay between a fake engine client and fake ports, without a socket or a window.
 * Requests, input and flow signals to the engine all land in `sent`, in order, while each port
 * keeps what was posted to the page. Tests play the engine by calling `data`, `exited` and `lost`,
 * and the page by calling a port's handlers. `answer`, `isOpen` and `destroyed` are read at call
 * time, so a test can change them after the relay is built.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TerminalRelay, type PortOutput, type TerminalPort } from './terminal-relay.ts';

class FakePort implements TerminalPort {
  readonly posted: unknown[] = [];
  closed = false;
  backlog = 0;
  ondrain: (() => void) | null = null;
  onmessage: ((message: unknown) => void) | null = null;
  onclose: (() => void) | null = null;

  postMessage(message: PortOutput): void {
    // Bytes become text so that they compare with plain strings; notices stay objects.
    this.posted.push(message instanceof Uint8Array ? Buffer.from(message).toString() : message);
  }

  close(): void {
    // Closing does not call `onclose`, so a test that needs that event raises it itself.
    this.closed = true;
  }
}

const bytes = (text: string): Uint8Array => Buffer.from(text);
const request = { key: 'k', workspace: 'w', node: 'n', cols: 80, rows: 24 };
/**
 * Immediates run in the order they were queued, so this settles after a flush the relay scheduled
 * earlier.
 */
const turn = (): Promise<void> => new Promise((done) => setImmediate(done));

let sent: unknown[][];
let ports: FakePort[];
let answer: unknown;
let isOpen: boolean;
let destroyed: boolean;
const client = {
  get isOpen() {
    return isOpen;
  },
  result: async (...args: unknown[]) => {
    sent.push(args);
    return { ok: answer };
  },
  sendTerminal: (...args: unknown[]) => void sent.push(args),
  sendFlow: (...args: unknown[]) => void sent.push(args),
};
const page = {
  isDestroyed: () => destroyed,
  openPort: () => {
    const port = new FakePort();
    ports.push(port);
    return port;
  },
};
let relay: TerminalRelay;

beforeEach(() => {
  [sent, ports, answer, isOpen, destroyed] = [[], [], { channel: 7 }, true, false];
  relay = new TerminalRelay(() => (isOpen ? client : null), vi.fn());
});
afterEach(() => {
  // Clears the timers of early output still held, while the clock that made them is in place.
  relay.lost();
  vi.useRealTimers();
});

async function attached(): Promise<FakePort> {
  expect(await relay.attach(page, request)).toEqual({ ok: { channel: 7 } });
  // Forgets the attach request, so that tests see only what follows it.
  sent = [];
  return ports.at(-1)!;
}

test('output before the port follows it in order, and one turn of output is one message', async () => {
  const waiting = relay.attach(page, request);
  // The attach has not resumed, so channel 7 has no port and this piece is kept as early output.
  // It is queued when the port opens, and its flush still waits for the turn that also brings `b`
  // and `c`.
  relay.data(7, bytes('a'));
  await waiting;
  relay.data(7, bytes('b'));
  relay.data(7, bytes('c'));
  expect(ports[0]!.posted).toEqual([]);
  await turn();
  expect(ports[0]!.posted).toEqual(['abc']);
  // 65,536 bytes are exactly the size that is posted without waiting for the turn to end.
  relay.data(7, bytes('x'.repeat(65_536)));
  expect(ports[0]!.posted).toHaveLength(2); // enough to go at once
});

test('a terminal that ends before its port exists still tells its page, after its output', async () => {
  const waiting = relay.attach(page, request);
  relay.data(7, bytes('command not found'));
  relay.exited({ channel: 7, code: 127, reason: 'ended' });
  expect(await waiting).toEqual({ ok: { channel: 7 } });
  // No turn has to pass, because ending a terminal flushes its pending output before the exit
  // notice.
  expect(ports[0]!.posted).toEqual(['command not found', { t: 'exit', code: 127, reason: 'ended' }]);
  expect(ports[0]!.closed).toBe(true);
  expect([relay.count, sent.length]).toEqual([0, 1]); // the engine has ended the channel by itself
});

test('early output is bounded in size and in time', async () => {
  vi.useFakeTimers();
  const megabyte = 'x'.repeat(1024 * 1024);
  // Four pieces fill the 4 MiB exactly and are kept; the fifth would exceed it and is dropped
  // whole. Each is large enough to be posted at once, so the faked clock holds none back.
  for (let piece = 0; piece < 5; piece++) relay.data(7, bytes(megabyte));
  const port = await attached();
  expect(port.posted.join('')).toHaveLength(4 * 1024 * 1024);
  relay.data(8, bytes('old'));
  vi.advanceTimersByTime(9_999);
  // The lifetime counts from the first piece and is not renewed, so this one goes one millisecond
  // later together with `old`.
  relay.data(8, bytes('older than it looks'));
  vi.advanceTimersByTime(1);
  answer = { channel: 8 };
  await relay.attach(page, request);
  relay.exited({ channel: 8 });
  expect(ports[1]!.posted).toEqual([{ t: 'exit', code: null, reason: null }]);
});

test('what the page posts goes to the engine', async () => {
  const port = await attached();
  const input = bytes('ls\r');
  // The last two messages name no known action and must leave nothing in `sent`.
  for (const message of [
    input,
    { t: 'pause' },
    { t: 'resume' },
    { t: 'resize', cols: 90, rows: 30 },
    null,
    { t: '?' },
  ]) {
    port.onmessage!(message);
  }
  expect(sent).toEqual([
    [7, input],
    [7, false],
    [7, true],
    ['terminal.resize', { channel: 7, cols: 90, rows: 30 }],
  ]);
});

test('a channel rests while the page or the road to it is behind', async () => {
  const port = await attached();
  // 2 MiB is above the limit of 1 MiB, which is checked after each post, so the next flush makes
  // the road ask for rest.
  port.backlog = 2 ** 21;
  relay.data(7, bytes('x'.repeat(65_536)));
  port.onmessage!({ t: 'pause' });
  // The road is clear but the page still wants a pause, so the engine hears nothing until both
  // have let go.
  port.ondrain!();
  expect(sent).toEqual([[7, false]]);
  port.onmessage!({ t: 'resume' });
  expect(sent).toEqual([
    [7, false],
    [7, true],
  ]);
});

test('a page lets a channel go once, and never the newer one of the same number', async () => {
  const old = await attached();
  const port = await attached();
  // Both attaches got channel 7. The late close of the old port must not detach the terminal now
  // registered there, so records are compared, not numbers.
  old.onclose!();
  expect([relay.count, sent]).toEqual([1, []]);
  port.onmessage!({ t: 'detach' });
  port.onclose!();
  expect([relay.count, sent]).toEqual([0, [['terminal.detach', { channel: 7 }]]]);
});

test('a lost connection ends every port without a detach', async () => {
  const port = await attached();
  relay.data(7, bytes('unseen'));
  relay.lost();
  // The flush scheduled for `unseen` still runs, but finds its relay no longer registered and
  // posts nothing.
  await turn();
  expect([port.posted, port.closed, relay.count, sent]).toEqual([[{ t: 'lost' }], true, 0, []]);
});

/**
 * `requests` counts what reached the engine. 2 ** 32 is one past the largest u32. For the vanished
 * page the second request is the detach, without which the opened channel would stay with no
 * reader.
 */
const failures: [what: string, prepare: () => void, msg: string, requests: number][] = [
  ['no connection', () => (isOpen = false), 'sem conexão com o motor', 0],
  ['a channel out of range', () => (answer = { channel: 2 ** 32 }), 'result.channel: canal fora de u32', 1],
  ['a page that has gone', () => (destroyed = true), 'a janela fechou', 2],
];

test.each(failures)('attach fails with %s', async (_what, prepare, msg, requests) => {
  prepare();
  expect(await relay.attach(page, request)).toMatchObject({ err: { msg } });
  expect([relay.count, ports.length, sent.length]).toEqual([0, 0, requests]);
});

test('a setup run and a card ask with their own fields and limits', async () => {
  await relay.attach(page, { ...request, run: { purpose: 'install', tool: 'git' } });
  await relay.attach(page, { ...request, retry: true });
  // Only the attach carries a time limit of its own; the setup run passes none.
  expect(sent).toEqual([
    ['setup.run', { purpose: 'install', tool: 'git', agent: undefined, cols: 80, rows: 24 }],
    ['terminal.attach', { workspace: 'w', node: 'n', cols: 80, rows: 24, retry: true }, 120_000],
  ]);
});
