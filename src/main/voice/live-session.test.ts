import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GOOD_KEY, VoiceService } from '../../../test/voice-service.ts';
import { say } from '../../shared/said.ts';
import type { CloseReason, LiveEvent } from '../../shared/voice/live.ts';
import { geminiEndpoints } from './endpoints.ts';
import { GeminiLiveSession } from './live-session.ts';
import { openLiveSocket, type LiveSocket } from './live-socket.ts';

const OPTIONS = { model: 'm', languages: ['pt-BR'], vocabulary: [], smart: false };

let service: VoiceService;
let events: LiveEvent[];
let reasons: CloseReason[];

beforeEach(async () => {
  service = await VoiceService.start();
  events = [];
  reasons = [];
});
afterEach(() => service.stop());

function follow(session: GeminiLiveSession): GeminiLiveSession {
  session.onEvent = (event) => events.push(event);
  session.onClose = (reason) => reasons.push(reason);
  session.start();
  return session;
}

function open(apiKey = GOOD_KEY, address = service.address): GeminiLiveSession {
  const { live } = geminiEndpoints({ KEST_GEMINI_URL: address }, true);
  return follow(new GeminiLiveSession({ ...OPTIONS, apiKey, endpoint: live, socket: openLiveSocket }));
}

test('what is said before the service is ready reaches it in order, and the last phrase is waited for', async () => {
  service.greets = false;
  const session = open();
  for (const byte of [1, 2, 3]) session.sendAudio(new Uint8Array([byte]));
  const call = await service.liveCall();
  expect(await call.setup).toMatchObject({ model: 'models/m' });
  expect(call.audio).toHaveLength(0);
  const finished = session.finish(true, 5000);
  call.confirm();
  session.sendAudio(new Uint8Array(70_000)); // longer than any chunk, and in the frame of the longest kind
  call.ping();
  call.interim('olá mun');
  await finished;
  expect([...call.audio.subarray(0, 3)]).toEqual([1, 2, 3]);
  expect(call.audio).toHaveLength(70_003);
  expect(events).toContainEqual({ kind: 'final', text: 'olá mun' });
  expect([call.ended, reasons]).toEqual([true, [{ kind: 'normal' }]]);
  await vi.waitFor(() => expect(call.closed).toBe(1000));
});

test('a finish waits for nothing when nothing was said', async () => {
  await open().finish(false);
  expect(reasons).toEqual([{ kind: 'normal' }]);
  const session = open();
  await vi.waitFor(() => expect(session.isReady).toBe(true));
  const start = performance.now();
  await session.finish(false, 5000);
  expect(performance.now() - start).toBeLessThan(5000);
});

test.each<[what: string, end: (session: GeminiLiveSession) => Promise<unknown> | void, reason: object]>([
  ['the service closes', async () => (await service.liveCall()).close(1008, 'policy'), { kind: 'rejected' }],
  [
    'the network goes',
    async () => (await service.liveCall()).drop(),
    { kind: 'network', message: say('a conexão caiu (%@)', '1006') },
  ],
  [
    'the page closes, twice',
    (session) => {
      session.close();
      session.close();
    },
    { kind: 'normal' },
  ],
])('when %s, that is told once', async (_what, end, reason) => {
  const session = open();
  await vi.waitFor(() => expect(session.isReady).toBe(true));
  await end(session);
  await vi.waitFor(() => expect(reasons).toHaveLength(1));
  await session.finish(true);
  session.sendAudio(new Uint8Array(2));
  await pause(50);
  expect(reasons).toEqual([expect.objectContaining(reason)]);
});

test('a refused key and a service that is not there are told apart', async () => {
  open('outra');
  await vi.waitFor(() => expect(reasons).toMatchObject([{ kind: 'invalidKey' }]));
  open(GOOD_KEY, 'http://127.0.0.1:1');
  await vi.waitFor(() => expect(reasons[1]).toMatchObject({ kind: 'network' }));
});

test('a service that never answers ends the session, and only half a minute of audio is held for it', async () => {
  vi.useFakeTimers();
  try {
    const sent: string[] = [];
    const socket: LiveSocket = {
      onopen: null,
      onmessage: null,
      onclose: null,
      send: (text) => void sent.push(text),
      close: () => {},
    };
    const never = { ...OPTIONS, apiKey: 'k', endpoint: 'ws://x', socket: () => socket };
    follow(new GeminiLiveSession(never));
    vi.advanceTimersByTime(15_000);
    expect(reasons).toEqual([{ kind: 'network', message: say('A solicitação expirou.') }]);

    const session = follow(new GeminiLiveSession(never));
    for (let tenth = 0; tenth < 310; tenth++) session.sendAudio(new Uint8Array(3200));
    socket.onopen!();
    socket.onmessage!('{"setupComplete":{}}');
    expect(sent).toHaveLength(1 + 300);
    session.close();
  } finally {
    vi.useRealTimers();
  }
});
