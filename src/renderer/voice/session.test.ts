/*
 * Runs RemoteLiveSession against a fake bridge on window, so each test plays the main process and
 * decides when it answers. Calls from the page are gathered in asked, and what the session reports
 * in told. The functions that answer exist only once the session has made the matching call, so a
 * test starts with open(). The cases turn on order: audio, finish or close may come before the
 * session has its number.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { KestNative, VoiceOpened } from '../../shared/bridge.ts';
import { asPrinted, inPortuguese } from '../../shared/said.ts';
import type { CloseReason, LiveEvent } from '../../shared/voice/live.ts';

const OPTIONS = { model: 'm', languages: [], vocabulary: [], smart: false };

/** The main process as the page reaches it: what was asked of it, in order, and what it says. */
let asked: string[];
let opened: (answer: VoiceOpened) => void;
let refuse: (error: Error) => void;
/**
 * Set only when voiceFinish is called, which needs the session's number: in the first test that is
 * after opened and settled.
 */
let finished: (done: boolean) => void;
let say: (message: { id: number; event: LiveEvent }) => void;
let end: (message: { id: number; reason: CloseReason }) => void;

async function open() {
  // Imported here, after the modules are reset and window is stubbed. The module remembers that it
  // is listening, so a copy kept from an earlier test would not register with this test's bridge.
  const { RemoteLiveSession } = await import('./session.ts');
  const session = new RemoteLiveSession(OPTIONS);
  const told: string[] = [];
  session.onEvent = ({ kind }) => told.push(kind);
  session.onClose = (reason) => {
    // Only a network failure has its message recorded; for the other reasons the kind is enough.
    const why = reason.kind === 'network' ? `, ${inPortuguese(reason.message)}` : '';
    told.push(`closed: ${reason.kind}${why}`);
  };
  session.onNoKey = () => told.push('no key');
  session.start();
  return { session, told };
}

beforeEach(() => {
  vi.resetModules();
  asked = [];
  const kestNative: Partial<KestNative> = {
    voiceOpen: () => new Promise((resolve, reject) => ([opened, refuse] = [resolve, reject])),
    voiceAudio: (id, pcm) => void asked.push(`audio ${id}: ${pcm.join()}`),
    voiceFinish: (id, expectFinal) => {
      asked.push(`finish ${id}: ${expectFinal}`);
      return new Promise((resolve) => (finished = resolve));
    },
    voiceClose: (id) => void asked.push(`close ${id}`),
    onVoiceEvent: (listener) => ((say = listener), () => {}),
    onVoiceClosed: (listener) => ((end = listener), () => {}),
  };
  vi.stubGlobal('window', { kestNative, addEventListener: () => {} });
});

/**
 * A timer fires after the promise callbacks already waiting, so the awaits inside the session have
 * run by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test('what the page says before its session is open follows as soon as it is', async () => {
  const { session, told } = await open();
  for (const byte of [1, 2]) session.sendAudio(new Uint8Array([byte]));
  let done = false;
  void session.finish(true).then(() => (done = true));
  // A second finish gets the very same promise and its argument is ignored: the bridge sees one
  // finish, with true.
  expect(session.finish(false)).toBe(session.finish(true));
  opened({ id: 7 });
  await settled();
  // The queue goes out in order, audio before finish. Opening does not settle the promise; only
  // the answer to voiceFinish does.
  expect([asked, done]).toEqual([['audio 7: 1', 'audio 7: 2', 'finish 7: true'], false]);
  say({ id: 7, event: { kind: 'setupComplete' } });
  // No session has the number 8, so this event must not show up in told.
  say({ id: 8, event: { kind: 'goAway' } });
  end({ id: 7, reason: { kind: 'normal' } });
  finished(true);
  await settled();
  expect([told, done, session.isReady]).toEqual([['setupComplete', 'closed: normal'], true, true]);
});

test('a session that is closed before it is open closes in the main process too, and is told once', async () => {
  const { session, told } = await open();
  const finish = session.finish(true);
  // There is no number yet, so nothing can be sent. The session ends on the page and settles
  // finish itself, or the await below would hang.
  session.close();
  await finish;
  session.sendAudio(new Uint8Array(2));
  // The number arrives for a session already closed: it sends only close 3, and the queued finish
  // is dropped.
  opened({ id: 3 });
  await settled();
  say({ id: 3, event: { kind: 'goAway' } });
  // The late end takes the session out of the map but does not call onClose again.
  end({ id: 3, reason: { kind: 'network', message: asPrinted('late') } });
  expect([asked, told]).toEqual([['close 3'], ['closed: normal']]);
});

// Both failures come before there is a number, so voiceFinish is never asked and the end of the
// session has to settle finish.
test.each<[what: string, fail: () => void, told: string[]]>([
  ['there is no key', () => opened({ error: 'nokey' }), ['no key', 'closed: invalidKey']],
  ['the call fails', () => refuse(new Error('gone')), ['closed: network, gone']],
])('when %s, the session ends', async (_what, fail, expected) => {
  const { session, told } = await open();
  const finish = session.finish(true);
  fail();
  await finish;
  expect([told, session.isClosed]).toEqual([expected, true]);
});
