import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Channels } from './channels.ts';
import { Held } from './held.ts';
import type { Machine } from './machine.ts';
import type { Pty, PtyEvents } from './pty.ts';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

const turn = (): Promise<void> => new Promise((resolve) => setImmediate(resolve));

/** A client's channel to a program that the test plays. */
async function opened() {
  let program!: PtyEvents;
  const pty = {
    rests: false,
    pause: () => void (pty.rests = true),
    resume: () => void (pty.rests = false),
    resize() {},
  };
  const open: Machine['open'] = (_argv, _size, events) => {
    program = events;
    return pty as unknown as Pty;
  };
  const machine = { open, run: () => Promise.resolve({ code: 0, stdout: '', stderr: '' }) } as unknown as Machine;
  const client = { room: true, got: '', drain: (): void => {} };
  const channels = new Channels({
    sendTerminal: (_channel, pieces) => {
      client.got += Buffer.concat(pieces).toString();
      return client.room;
    },
    drained: () => new Promise((resolve) => (client.drain = resolve)),
    send: () => {},
  });
  const start = (): Promise<never> => Promise.resolve({ directory: null, argv: ['cat'], env: {} } as never);
  const channel = await channels.add((viewer) => new Held(machine).view('card', start, { cols: 80, rows: 24 }, viewer));
  await turn();
  return { channel, client, pty, print: (text: string) => program.data(Buffer.from(text)) };
}

test('a socket that fills up as the client resumes costs no later output', async () => {
  const { channel, client, print } = await opened();
  channel.flow(false);
  print('flood');
  client.room = false;
  channel.flow(true);
  client.room = true;
  client.drain();
  await turn();
  vi.advanceTimersByTime(5000);
  print('$ ');
  await turn();
  expect(client.got).toMatch(/flood\$ $/);
});

test('a program prints a little ahead of a client that rests, then it waits', async () => {
  const { channel, client, pty, print } = await opened();
  const { got } = client;
  const lines = Array.from({ length: 30 }, (_, line) => `${line}`.padEnd(10_000));
  channel.flow(false);
  for (const line of lines.slice(0, 10)) print(line);
  expect(pty.rests).toBe(false);
  for (const line of lines.slice(10)) print(line);
  expect(pty.rests).toBe(true);
  expect(client.got).toBe(got);
  channel.flow(true);
  expect(pty.rests).toBe(false);
  expect(client.got).toBe(got + lines.join(''));
});
