// The voice from the page's question to the speech service and back: the real engine keeps the key, the main process's own
// service uses it, and a stand-in answers for the speech service.
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { PolishAnswer, VoiceOpened } from '../src/shared/bridge.ts';
import { Disposers } from '../src/shared/disposers.ts';
import { VoiceMain } from '../src/main/voice/voice.ts';
import { TestEngine, type TestClient } from './engine.ts';
import { everyFile } from './traces.ts';
import { GOOD_KEY, VoiceService } from './voice-service.ts';

/**
 * One engine serves all the tests here, so a saved key outlives the test that saved it.
 * `beforeEach` sets the good one again.
 */
let engine: TestEngine;
let client: TestClient;
beforeAll(async () => {
  engine = await new TestEngine().start();
  client = await engine.connect();
});
afterAll(() => engine.dispose());

/** A document of the app, as the bridge shows it. */
class Page {
  readonly heard: [channel: string, payload: unknown][] = [];
  private readonly owned = new Disposers();
  private gone = false;
  push(channel: string, payload: unknown): void {
    this.heard.push([channel, payload]);
  }
  isDestroyed(): boolean {
    return this.gone;
  }
  whenDestroyed(run: () => void): void {
    this.owned.add(run);
  }
  reload(): void {
    // Set before the callbacks run, so that one which asks `isDestroyed` already gets true.
    this.gone = true;
    this.owned.dispose();
  }
}

type Handler = (...args: never[]) => unknown;

let service: VoiceService;
let voice: VoiceMain;
let hasVoice: boolean;
let allowed: boolean[];
/**
 * Nothing in this file clears it, so its calls can add up from test to test.
 */
const log = vi.fn();
/**
 * Each new `VoiceMain` registers its channels again, so these handlers belong to the service of
 * the current test.
 */
const channels = new Map<string, Handler>();
/**
 * Calls a handler directly, as the bridge would. A channel that was not registered fails here with
 * a TypeError.
 */
const sent = (channel: string, ...args: unknown[]) => channels.get(channel)!(...(args as never[]));
/**
 * Only notes each change of the microphone permission, in order, for the tests to compare.
 */
const window = { allowMicrophone: async (on: boolean) => void allowed.push(on) };
const open = (place: Page, options: object = {}) =>
  sent('voice:open', { window, place }, options) as Promise<VoiceOpened>;

beforeEach(async () => {
  // Must come first: its address goes into the environment of the `VoiceMain` below.
  service = await VoiceService.start();
  hasVoice = true;
  allowed = [];
  voice = new VoiceMain({
    request: async (method, params) => ({ ok: await client.ask(method, params) }),
    hasVoice: () => hasVoice,
    openAddress: async () => {},
    platform: 'linux',
    env: { KEST_GEMINI_URL: service.address, KEST_VOICE_LOG: '1' },
    testHooks: true,
    log,
  });
  const register = (channel: string, run: Handler) => void channels.set(channel, run);
  // All three kinds of registration end up in the same map, so a test needs only the channel's
  // name.
  voice.register({ handle: register, handleFrom: register as never, listen: register });
  // The space and the line break are there to be trimmed. The first test expects the bare key
  // back.
  await client.ask('voice.key.set', { key: ` ${GOOD_KEY}\n` });
});
afterEach(() => service.stop());

test('the engine keeps one key, never in the clear, and forgets it when asked to', async () => {
  expect(await client.ask('voice.key')).toEqual({ saved: true });
  expect(await client.ask('voice.key.get')).toEqual({ key: GOOD_KEY });
  expect(everyFile(engine.folder)).not.toContain(GOOD_KEY);
  // A key that is blank after trimming is an error and leaves the saved one alone. Only a call
  // without a key forgets it.
  await expect(client.ask('voice.key.set', { key: ' ' })).rejects.toMatchObject({ code: 'bad_request' });
  await client.ask('voice.key.set');
  expect([await client.ask('voice.key'), await client.ask('voice.key.get')]).toEqual([{ saved: false }, {}]);
});

test('a page dictates, and hears only of its own session', async () => {
  const [page, other] = [new Page(), new Page()];
  // Opened first, so it takes place 0 at the service and the page under test takes place 1. It
  // stays open to show that events don't cross over.
  await open(other);
  // Values of the wrong type are left out rather than refused: of the languages only `es-ES`
  // reaches the setup.
  const { id } = (await open(page, { languages: ['es-ES', 5], vocabulary: 'no list', smart: 1 })) as { id: number };
  const call = await service.liveCall(1);
  expect(await call.setup).toEqual({
    generationConfig: { responseModalities: ['TEXT'] },
    inputAudioTranscription: { languageCodes: ['es-ES'] },
    model: 'models/gemini-3.5-transcribe-live',
  });
  // The middle chunk, of 64,001 bytes, must be turned away. The other two make 3200 + 3200 = 6400
  // bytes, and the statistics below count 2 chunks.
  for (const size of [3200, 64_001, 3200]) sent('voice:audio', id, Buffer.alloc(size, 1).toString('base64'));
  await vi.waitFor(() => expect(call.audio).toHaveLength(6400));
  call.interim('hola');
  await vi.waitFor(() =>
    expect(page.heard).toContainEqual(['voice:event', { id, event: { kind: 'interim', text: 'hola' } }]),
  );
  // Finishing ends the audio, and the service then turns the pending `hola` into a final. The page
  // must have that before `voice:closed`, and a second finish finds no session.
  expect(await sent('voice:finish', id, true)).toBe(true);
  expect(page.heard).toContainEqual(['voice:event', { id, event: { kind: 'final', text: 'hola' } }]);
  expect(page.heard.at(-1)).toEqual(['voice:closed', { id, reason: { kind: 'normal' } }]);
  expect(await sent('voice:finish', id, true)).toBe(false);
  expect(other.heard.every(([, payload]) => (payload as { id: number }).id !== id)).toBe(true);
  // The one still open belongs to `other`, and the reload of its page must close it.
  expect(voice.stats()).toMatchObject({ open: 1, chunks: 2, bytes: 6400, closes: ['normal'] });
  other.reload();
  expect(voice.stats().open).toBe(0);
});

test("the microphone is the page's only around a dictation", async () => {
  // Only these two timers are faked, so that everything else keeps running on real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const page = new Page();
    expect(await sent('voice:mic', { window, place: page })).toBe('unknown');
    const { id } = (await open(page)) as { id: number };
    // The permission must still be held after 12 seconds of an open dictation. The same stretch
    // after the close takes it away.
    vi.advanceTimersByTime(12_000);
    expect(allowed).toEqual([true]);
    sent('voice:close', id);
    vi.advanceTimersByTime(12_000);
    expect(allowed).toEqual([true, false]);
    voice.microphone.pretended = 'denied';
    expect(await sent('voice:mic', { window, place: page })).toBe('denied');
    expect(allowed).toEqual([true, false, false]);
  } finally {
    // Without this, a failure above would leave the following tests on a clock that stands still.
    vi.useRealTimers();
  }
});

test('a polish uses the models that can be asked for, and a place that is not known is a chat', async () => {
  // Every model but `models/d` fails with a 500, which makes the voice go down the list.
  service.polish = ({ model }) => (model === 'models/d' ? 'Pronto.' : { status: 500, message: 'sorry' });
  const models = ['a b', 'a', 'b', ' ', 'c', 'models/d', 'e'];
  const answer = (await sent('voice:polish', { text: 'pronto', destination: 'moon' }, models, 'high')) as PolishAnswer;
  expect(answer).toMatchObject({ ok: { text: 'Pronto.', model: 'models/d' } });
  // `a b` and the blank name are never asked for, and `e` is not reached because `models/d` has
  // answered.
  expect(service.polishes.map(({ model }) => model)).toEqual(['a', 'b', 'c', 'models/d']);
  expect(service.polishes[0]).toMatchObject({ thinking: 'high', user: expect.stringContaining('um chat') as string });
});

// With 100,001 characters the refusal must come before any request, so the service has noted no
// polish.
test('a text that would come back shorter is not polished', async () => {
  const answer = await sent('voice:polish', { text: 'a'.repeat(100_001), destination: 'note' }, ['a'], 'low');
  expect([answer, service.polishes]).toMatchObject([{ error: { kind: 'rejected' } }, []]);
});

test('without a key nothing is asked of the service; a refused one is told, and never logged', async () => {
  // Four ways to need the key, each with its own form of answer when there is none.
  const asked = async () => [
    await open(new Page()),
    await sent('voice:polish', { text: 'a' }, [], 'low'),
    await sent('voice:check'),
    await sent('voice:models'),
  ];
  const none = [
    { error: 'nokey' },
    { error: { kind: 'invalidKey', message: 'sem chave' } },
    { error: { kind: 'nokey' } },
    [],
  ];
  hasVoice = false;
  expect(await asked()).toEqual(none);
  // A key is saved at this point, but while `hasVoice` is false the count must stay at 0.
  expect(voice.stats().keys).toBe(0);
  hasVoice = true;
  await client.ask('voice.key.set');
  expect(await asked()).toEqual(none);

  // The hyphen in this key is not the ASCII one, and an HTTP header can't carry it as it stands.
  // The result must still be `invalidKey`.
  await client.ask('voice.key.set', { key: 'chave‑errada' });
  const page = new Page();
  await open(page);
  await vi.waitFor(() => expect(page.heard).toMatchObject([['voice:closed', { reason: { kind: 'invalidKey' } }]]));
  expect(await sent('voice:check')).toMatchObject({ error: { kind: 'invalidKey' } });
  // Gives callbacks that are already due a turn before the log is read.
  await pause(0);
  expect(log.mock.calls.flat().join()).toMatch(/fechou: invalidKey,API key not valid/);
  // Both the good key and the wrong one contain `chave`, so this catches either of them in any
  // logged line.
  expect(log.mock.calls.flat().join()).not.toMatch(/chave/);
});
