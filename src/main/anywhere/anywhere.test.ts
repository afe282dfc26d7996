/*
 * Plays a whole dictation against fakes of the desktop, the page and the person, whose effects
 * land as strings in one list, `done`. `open` wires an `Anywhere` to them, `dictate` goes on to
 * the first tap, and the tests then speak through `page` and look at what was written down. The
 * fakes read `front`, `caret`, `pasted` and `refuses` when they are called, so a test may change
 * these midway. Time is faked too: what waits for a promise or a timer shows only after the clock
 * has been advanced.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AnywhereEvent } from '../../shared/voice/anywhere.ts';
import type { Caret, FrontApp, OtherApps, PasteResult } from '../../shell/index.ts';
import { KeysRefused } from '../../shell/index.ts';
import { Anywhere } from './anywhere.ts';
import { ApartPrograms } from './apart.ts';

// Everything that reaches another program, the page and the person is written down in order.

const OWN = 9;

let folder: string;
let done: string[];
let front: FrontApp;
let caret: Caret | null;
let pasted: PasteResult;
let tap: () => void;
let press: (key: 'Return' | 'Escape') => void;
let refuses: boolean;
/**
 * Not emptied between tests: a later `open` overwrites the handlers, so `page` speaks to the
 * `Anywhere` that was opened last.
 */
const asked = new Map<string, (...args: never[]) => unknown>();
const page = (channel: string, ...args: unknown[]) => asked.get(`anywhere:${channel}`)!(...(args as never[]));
const note = (what: unknown) => void done.push(String(what));

const apps = {
  watchTaps: async (tapped: () => void) => {
    tap = tapped;
    return () => note('unwatched');
  },
  front: async () => front,
  maySelect: async () => false,
  hold: (_: FrontApp, heard: typeof press) => {
    press = heard;
    return () => note('keys free');
  },
  paste: async (text: string) => {
    note(`paste ${text}`);
    return pasted;
  },
  copy: async (text: string) => note(`copy ${text}`),
  press: async (_: FrontApp, key: string) => note(key),
} as unknown as OtherApps;

/**
 * `apart` picks the way to other programs: through `ApartPrograms` or through `apps`, with null
 * for the other one.
 */
function open(apart: boolean): Anywhere {
  const shortcut = { ensure: async () => {}, binding: async () => null } as never;
  const keyboard = async (token: string | null) => {
    // Throws before the note, so a refused request leaves no "asked with" in `done`.
    if (refuses) throw new KeysRefused();
    note(`asked with ${token}`);
    return { token: 'next', press: async (...keys: string[]) => note(keys.join('+')) } as never;
  };
  const host = { shortcut, keyboard, command: 'kestrun --voz', tokenFile: join(folder, 'token'), log: note };
  const anywhere = new Anywhere({
    platform: 'linux',
    apart: apart ? new ApartPrograms({ ...host, copy: async (text) => note(`copy ${text}`) }) : null,
    otherApps: async () => (apart ? null : apps),
    isInFront: async () => false,
    isOn: () => true,
    hasVoice: () => true,
    caretOf: async () => caret,
    isOurs: (process) => process === OWN,
    tell: async (event: AnywhereEvent) => note(event.kind),
    barIsOpen: () => false,
    closeBar: () => note('bar closed'),
    showBar: () => note('bar shown'),
    bringToFront: () => {},
    notify: note,
    t: (text, ...args) => text.replace('%@', String(args[0])),
    log: note,
  });
  const handle = (channel: string, run: (...args: never[]) => unknown) => void asked.set(channel, run);
  anywhere.register({ handle, listen: handle });
  anywhere.update();
  return anywhere;
}

beforeEach(() => {
  vi.useFakeTimers();
  folder = mkdtempSync(join(tmpdir(), 'kest-voice-'));
  done = [];
  front = { window: 1, process: 2, name: 'Editor', terminal: false };
  caret = null;
  pasted = 'pasted';
  refuses = false;
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

async function dictate(): Promise<Anywhere> {
  const anywhere = open(false);
  // `tap` is set only when `watchTaps` runs; advancing by zero lets the pending promises get that
  // far.
  await vi.advanceTimersByTimeAsync(0);
  tap();
  await vi.advanceTimersByTimeAsync(0);
  return anywhere;
}

// The control character and the line break are dropped from "git add". The second phrase gets a
// space in front, hence two spaces in "paste  tudo". The held keys are freed before Return is
// sent.
test('phrases are apart from each other, and Return comes last', async () => {
  front = { ...front, terminal: true };
  (await dictate()).barOpened();
  await page('phrase', 'git add\x0f\n');
  press('Return');
  await page('phrase', 'tudo');
  await page('return');
  expect(done).toEqual(['start', 'paste git add', 'return', 'paste  tudo', 'bar closed', 'keys free', 'Return']);
});

// After "a" the phrase gets a space in front, in an empty field it gets none. In a secret field it
// is copied instead of pasted, and the dictation ends.
test.each<[caret: Caret | null, done: string[]]>([
  [{ secret: false, before: 'a' }, ['paste  olá']],
  [{ secret: false, before: '' }, ['paste olá']],
  [
    { secret: true, before: '*' },
    ['copy  olá', 'bar closed', 'keys free', 'gone', 'Campo de senha: não colei. O texto ficou copiado.'],
  ],
])('the first phrase where the program tells %o', async (where, expected) => {
  caret = where;
  (await dictate()).barOpened();
  await page('phrase', 'olá');
  expect(done.slice(1)).toEqual(expected);
});

// `barOpened` is not called here, so the dictation gives up within the five seconds and frees the
// keys.
test('a page that does not answer keeps nobody from their Return key', async () => {
  await dictate();
  await vi.advanceTimersByTimeAsync(5000);
  expect(done).toEqual(['start', 'bar closed', 'keys free', 'gone']);
});

test('a phrase that could not be put in ends the dictation, and the person is told where it is', async () => {
  (await dictate()).barOpened();
  // The last phrase finds the dictation already over, so it too is answered with false.
  pasted = 'notFrontmost';
  expect(await page('phrase', 'olá')).toBe(false);
  expect(done.slice(-2)).toEqual(['gone', 'Editor não estava mais na frente. O texto ficou copiado: Ctrl+V.']);
  expect(await page('phrase', 'mais')).toBe(false);
});

test('with this program in front, the tap speaks to its own card', async () => {
  front = { ...front, process: OWN };
  await dictate();
  expect(done).toEqual(['here']);
});

test('the shortcut is as good as a tap', async () => {
  const anywhere = open(false);
  await anywhere.shortcut();
  await vi.advanceTimersByTimeAsync(0);
  await page('phrase', 'olá');
  expect(done).toEqual(['start', 'paste olá']);
});

test('where programs are kept apart, the text is copied and pasted by the desktop, which asks once', async () => {
  const anywhere = open(true);
  await anywhere.shortcut();
  const deliver = async (text: string) => {
    // Awaited only after the clock has moved, since a timer inside would not fire by itself.
    const delivered = page('deliver', text);
    await vi.advanceTimersByTimeAsync(400);
    return delivered;
  };
  expect(await deliver('Bom dia\x1b \n')).toBe(true);
  expect(done).toEqual(['start', 'copy Bom dia', 'bar closed', 'asked with null', 'Shift+Insert']);
  await deliver('de novo');
  expect(done.filter((one) => one.startsWith('asked'))).toHaveLength(1);

  refuses = true;
  // A fresh `ApartPrograms` holds no keyboard yet, so it has to ask again and meets the refusal.
  open(true);
  expect(await deliver('sem licença')).toBe(false);
  expect(done.at(-1)).toMatch(/^Sem a permissão para colar/);
});
