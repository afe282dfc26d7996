/*
 * Plays whole dictations and one polish through a VoiceController and checks its phase, the text
 * that reached the target and the notices. The test acts as the service by letting the latest fake
 * session say events or end, as the microphone by calling the captured chunk callback, and as the
 * keyboard by calling the captured key filter. Those callbacks exist only once a dictation has
 * begun. The host and sink write into shared variables, which are set anew before each test. Time
 * is faked, so pauses and polling advance only when a test moves the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { say } from '../../shared/said.ts';
import type { CloseReason, LiveEvent, LiveSession } from '../../shared/voice/live.ts';
import type { PolishRequest } from '../../shared/voice/polish.ts';
import { VOICE_DEFAULTS } from '../../shared/voice/settings.ts';
import { VoiceController, type PolishOutcome } from './controller.ts';
import { MicDenied } from './microphone.ts';
import type { KeyFilter, TargetKind, VoiceTarget } from './target.ts';

// The voice with a service, a microphone and a target in the test's hands.

class Session implements LiveSession {
  onEvent: LiveSession['onEvent'] = null;
  onClose: LiveSession['onClose'] = null;
  isReady = true;
  isClosed = false;
  readonly heard: number[] = [];
  finished: (() => void) | null = null;
  start(): void {}
  sendAudio(pcm: Uint8Array): void {
    this.heard.push(pcm.length);
  }
  /**
   * Stays pending until the test calls finished, which holds a paused dictation in the closing
   * phase for as long as the test needs.
   */
  finish(): Promise<void> {
    return new Promise((settle) => (this.finished = settle));
  }
  /**
   * Reports the same normal end as a service that closes by itself. A dictation that took its own
   * close for the service's would open a second session, which the tests that count sessions would
   * notice.
   */
  close(): void {
    this.end({ kind: 'normal' });
  }
  say(...events: LiveEvent[]): void {
    // The handler is looked up again for every event, so one that is detached by an event no
    // longer gets those after it.
    for (const event of events) this.onEvent?.(event);
  }
  end(reason: CloseReason): void {
    // Only the first end reaches the handler; ending a closed session again is silent.
    if (!this.isClosed) this.onClose?.(reason);
    this.isClosed = true;
  }
}

const ready: LiveEvent = { kind: 'setupComplete' };
const interim = (text: string): LiveEvent => ({ kind: 'interim', text });
const final = (text: string): LiveEvent => ({ kind: 'final', text });

let sessions: Session[];
let written: string[];
let grey: string;
let notices: string[];
let polishes: PolishRequest[];
let filter: KeyFilter;
let hears: (chunk: Uint8Array) => void;
let kind: TargetKind;
let isOpen: boolean;
let settings: typeof VOICE_DEFAULTS;
let microphone: { start(): Promise<void> };
let voice: VoiceController;

const session = () => sessions.at(-1)!;
const target = (node: string): VoiceTarget => ({ node, workspace: 'w', kind, title: 'Pedidos' });
/**
 * Returns what the filter returns: true when the voice keeps the key for itself, false when the
 * target gets it too.
 */
const key = (name: string, options: KeyboardEventInit = {}) =>
  filter(new KeyboardEvent('keydown', { key: name, ...options }));

beforeEach(() => {
  // Comes before the controller is built, because its fields read the clock at once.
  vi.useFakeTimers();
  sessions = [];
  written = [];
  grey = '';
  notices = [];
  polishes = [];
  kind = 'shell';
  isOpen = true;
  settings = VOICE_DEFAULTS;
  microphone = { start: async () => {} };
  voice = new VoiceController({
    // Reads the variable at every call, so a test may replace the settings after the controller
    // exists.
    settings: () => settings,
    language: () => 'pt-BR',
    resolve: target,
    selectionTarget: () => null,
    context: () => [],
    hasKey: async () => true,
    microphone: async () => 'unknown',
    // push returns the new length, so length minus one is the session just added.
    open: () => sessions[sessions.push(new Session()) - 1]!,
    audioSource: () => ({
      start: (onChunk) => {
        hears = onChunk;
        // Looked up when the source starts, so a test can swap in a microphone that fails.
        return microphone.start();
      },
      stop: () => {},
    }),
    polish: async (request) => {
      polishes.push(request);
      return { ok: { text: 'fechar o arquivo', model: 'm', seconds: 1 } };
    },
    sink: () => ({
      isOpen: () => isOpen,
      interim: (text) => void (grey = text),
      commit: (text) => ({ text: written[written.push(text) - 1]! }),
      replace: ({ text: old }, text) => {
        // A phrase is identified by its text alone; of two equal ones the later is replaced.
        written[written.lastIndexOf(old)] = text;
        return true;
      },
      caret: () => null,
      interimEnd: () => null,
      watchKeys: (next) => void (filter = next),
      end: () => void (grey = ''),
    }),
    notice: (text) => notices.push(text),
    askForKey: () => notices.push('key'),
    microphoneDenied: () => notices.push('microphone'),
    changed: () => {},
  });
});
afterEach(() => vi.useRealTimers());

async function begin(): Promise<void> {
  await voice.start('a', 'card');
  // Moves the phase from connecting to listening.
  session().say(ready);
}

test('phrases are written while the person speaks, and a pause keeps what was heard until the service knows better', async () => {
  await begin();
  session().say(interim('liste'), final('Liste os arquivos.'), interim(' e o branxe'));
  expect([written, grey]).toEqual([['Liste os arquivos.'], ' e o branxe']);
  // Another card's microphone does nothing while this card is the target.
  voice.micTapped('b');
  expect(voice.cardState('a')).toBe('listening');
  voice.micTapped('a');
  expect([written.at(-1), voice.phase]).toEqual([' e o branxe', 'closing']);
  // The phrase heard so far was written at the pause, so this final text replaces it instead of
  // adding a third entry.
  session().say(final('e o branch.'));
  session().finished?.();
  await vi.runAllTimersAsync();
  expect([written, voice.phase, sessions.length]).toEqual([['Liste os arquivos.', 'e o branch.'], 'idle', 1]);
  expect(voice.transcript.committed).toBe('Liste os arquivos. e o branch.');
});

test('an empty text of the service deletes nothing, and a better one may still follow', async () => {
  await begin();
  session().say(interim('git status plis'));
  voice.micTapped('a');
  session().say(final(''), final(' \n'));
  expect([written, voice.transcript.committed]).toEqual([['git status plis'], 'git status plis']);
  session().say(final('git status please'));
  expect(written).toEqual(['git status please']);
});

// Both paths look whether the target is still open: one when an event arrives, the other when a
// chunk of sound does.
test.each<[what: string, next: () => void]>([
  ['words', () => session().say(final('dois'))],
  ['sounds', () => hears(new Uint8Array(3200))],
])('a card that goes away ends the dictation with the next %s, and the person is told', async (_what, next) => {
  await begin();
  session().say(final('um'));
  isOpen = false;
  next();
  expect([voice.phase, session().isClosed, written]).toEqual(['idle', true, ['um']]);
  expect(notices).toEqual(['A voz parou: “Pedidos” não recebe mais texto.']);
});

test.each<
  [name: string, kind: TargetKind, options: KeyboardEventInit, taken: boolean, phase: string, written: string[]]
>([
  ['Escape', 'shell', {}, true, 'idle', []],
  ['Enter', 'shell', {}, false, 'sending', ['olá']],
  ['Enter', 'shell', { shiftKey: true }, false, 'closing', ['olá']],
  ['Enter', 'note', {}, false, 'closing', ['olá']],
  ['a', 'agentTerminal', {}, false, 'closing', ['olá']],
  ['Shift', 'shell', {}, false, 'listening', []],
  ['AltGraph', 'note', {}, false, 'listening', []],
  ['a', 'shell', { isComposing: true }, false, 'listening', []],
])('%s in a %s', async (name, where, options, taken, phase, text) => {
  // Must precede begin, since the target takes its kind when it is resolved.
  kind = where;
  await begin();
  session().say(interim('olá'));
  // The elements are evaluated from left to right, so the key has acted before the phase is read.
  expect([key(name, options), voice.phase, written]).toEqual([taken, phase, text]);
  expect(sessions.length).toBe(1); // whatever was closed was not opened again
});

test('a session that the service closes is opened again, three times', async () => {
  await begin();
  for (const phrase of ['um', 'dois', 'três']) {
    session().say(ready, interim(phrase));
    session().end({ kind: 'normal' });
  }
  session().say(ready, interim('quatro'), { kind: 'goAway' }, final('Quatro.')); // written already: no longer heard
  // Five sessions: the first, three after normal closes, and one after goAway, which does not
  // count towards the limit of three. The next normal close therefore ends the dictation.
  expect([sessions.length, voice.phase, written]).toEqual([5, 'listening', ['um', 'dois', 'três', 'quatro']]);
  session().end({ kind: 'normal' });
  expect([voice.phase, notices]).toEqual(['idle', ['A conexão com o Gemini fechou.']]);
});

test.each<[CloseReason, RegExp]>([
  [{ kind: 'network', message: say('sem rede há %@', '5 s') }, /caiu: sem rede há 5 s/],
  [{ kind: 'invalidKey', message: '' }, /recusou a API key/],
  [{ kind: 'quota', message: '' }, /cota/],
])('what was heard stays when the service fails: %o', async (reason, notice) => {
  await begin();
  session().say(interim('quase tudo'));
  session().end(reason);
  // Failing settles the phrase being heard before the sink ends, so it is written and the grey
  // text is cleared.
  expect([written, grey, voice.phase]).toEqual([['quase tudo'], '', 'idle']);
  expect(notices).toEqual([expect.stringMatching(notice)]);
});

test('a refused microphone ends the dictation before it began', async () => {
  microphone.start = () => Promise.reject(new MicDenied());
  await begin();
  await vi.runAllTimersAsync();
  expect([voice.phase, notices, session().isClosed]).toEqual(['idle', ['microphone'], true]);
});

test('a second tap while the first is being checked starts nothing more', async () => {
  // Both calls find the phase idle. The first marks itself as starting before it waits for the
  // key, and the second gives up on that mark.
  await Promise.all([voice.start('a', 'card'), voice.start('a', 'card')]);
  expect(sessions.length).toBe(1);
});

test('silence after words pauses, silence before them does not', async () => {
  settings = { ...VOICE_DEFAULTS, silenceStop: 3 };
  // A constant 9000 out of 32768 is about -11 dBFS, far above the -42 that counts as sound; the
  // zero-filled chunks stay below it.
  const loud = new Uint8Array(new Int16Array(1600).fill(9000).buffer);
  await begin();
  const quietFor = async (seconds: number) => {
    for (let chunk = 0; chunk < seconds * 10; chunk++) {
      // The clock moves before the chunk arrives, because silence is measured only when a chunk is
      // heard.
      await vi.advanceTimersByTimeAsync(100);
      hears(new Uint8Array(3200));
    }
  };
  await quietFor(5);
  expect(voice.phase).toBe('listening');
  // Restarts the silence count. Without it the five quiet seconds before would pause the dictation
  // at the first chunk after the words.
  hears(loud);
  session().say(final('pronto'));
  await quietFor(2.9);
  expect(voice.phase).toBe('listening');
  // 2.9 s have passed since the loud chunk. The limit must be exceeded, so the chunk at 3.0 s
  // changes nothing and the one at 3.1 s pauses.
  await quietFor(0.3);
  expect(voice.phase).toBe('closing');
});

test('a dictation into another application pauses when no words come, whatever else is heard', async () => {
  kind = 'textField';
  await voice.startTarget(target(''));
  session().say(ready);
  await vi.advanceTimersByTimeAsync(9000);
  session().say(final('olá'));
  // 18 s after the start but only 9 s after the last words, which is what counts. The test holds
  // while the default miniIdle is at least 9 and below 12.
  await vi.advanceTimersByTimeAsync(9000);
  expect(voice.phase).toBe('listening');
  await vi.advanceTimersByTimeAsync(3000);
  expect(voice.phase).toBe('closing');
});

test('a polish waits for the dictation to end, and tells the new words', async () => {
  await begin();
  const outcomes: PolishOutcome[] = [];
  voice.polishSelection(target('a'), 'abrir o arquivo', { x: 0, y: 0, w: 1, h: 1 }, (outcome) =>
    outcomes.push(outcome),
  );
  expect(voice.phase).toBe('closing');
  // The polish looks every 50 ms whether the voice is idle, and the unfinished session keeps it
  // from being so.
  await vi.advanceTimersByTimeAsync(200);
  expect(polishes).toEqual([]);
  session().finished?.();
  await vi.advanceTimersByTimeAsync(100);
  expect(outcomes).toEqual([{ text: 'fechar o arquivo', added: ['fechar'] }]);
  expect(polishes[0]).toMatchObject({ text: 'abrir o arquivo', destination: 'shell' });
  expect(voice.phase).toBe('ready');
  await vi.advanceTimersByTimeAsync(700);
  expect(voice.phase).toBe('idle');
});
