import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Channels } from './channels.ts';
import { Held } from './held.ts';
import type { Machine } from './machine.ts';
import type { Pty, PtyEvents } from './pty.ts';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

const turn = (): Promise<void> => new Promise((resolve) => setImmediate(resolve));

test('a socket that fills up as the client resumes costs no later output', async () => {
  let program!: PtyEvents;
  const pty = { pause() {}, resume() {}, resize() {} } as unknown as Pty;
  const open: Machine['open'] = (_argv, _size, events) => {
    program = events;
    return pty;
  };
  const machine = { open, run: () => Promise.resolve({ code: 0, stdout: '', stderr: '' }) } as unknown as Machine;

  let room = true;
  let sent = '';
  let drain = (): void => {};
  const channels = new Channels({
    sendTerminal: (_channel, pieces) => {
      sent += Buffer.concat(pieces).toString();
      return room;
    },
    drained: () => new Promise((resolve) => (drain = resolve)),
    send: () => {},
  });
  const start = (): Promise<never> => Promise.resolve({ directory: null, argv: ['cat'], env: {} } as never);
  const channel = await channels.add((viewer) => new Held(machine).view('card', start, { cols: 80, rows: 24 }, viewer));
  await turn();

  channel.flow(false);
  program.data(Buffer.from('flood'));
  room = false;
  channel.flow(true);
  room = true;
  drain();
  await turn();
  vi.advanceTimersByTime(5000);
  program.data(Buffer.from('$ '));
  await turn();
  expect(sent).toMatch(/flood\$ $/);
});
