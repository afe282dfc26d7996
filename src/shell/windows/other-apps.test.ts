/*
 * Runs pastes against a fake thread and a fake clipboard, then compares the result and the steps
 * gathered in `done`. The switches in `system` decide what the thread answers: which window is in
 * front, whether keys may be pressed there, and whether the program fetches the text. Time is
 * faked, so waits of seconds pass at once.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SystemClipboard } from '../clipboard-formats.ts';
import { WindowsOtherApps } from './other-apps.ts';
import type { Thread } from './thread-link.ts';

// The thread with the system's functions is played: what it is asked for is written down in order.

const NOTEPAD = { window: 7, process: 70, name: 'Notepad', terminal: false };
let done: string[];
let system: { front: number; mayPress: boolean; fetches: boolean };
let apps: WindowsOtherApps;

beforeEach(() => {
  vi.useFakeTimers();
  done = [];
  system = { front: 7, mayPress: true, fetches: true };
  const events: Thread['events'] = {};
  const answers: Record<string, (given: never) => unknown> = {
    front: () => ({ ...NOTEPAD, window: system.front }),
    mayPress: () => system.mayPress,
    // The lent bytes are UTF-16 with one more character at the end, which is cut off here.
    lend: (text: Uint8Array) => void done.push(`lend ${Buffer.from(text).toString('utf16le').slice(0, -1)}`),
    press: (keys: string[]) => {
      done.push(keys.join('+'));
      // Comes before the press is answered, so `paste` must be listening before it presses.
      if (system.fetches) events.fetched!();
      return true;
    },
    giveBack: () => void done.push('give back'),
  };
  const ask = async (name: string, given: never) => answers[name]?.(given);
  const clipboard = { write: async (formats: object) => void done.push(`copy ${Object.values(formats).join()}`) };
  apps = new WindowsOtherApps({ events, ask } as unknown as Thread, clipboard as unknown as SystemClipboard);
  return () => vi.useRealTimers();
});

async function paste(to = NOTEPAD) {
  const result = apps.paste('olá', to);
  // Longer than the 4000 ms that `paste` waits for a fetch, so the case where nobody takes the
  // text ends too.
  await vi.advanceTimersByTimeAsync(10_000);
  return result;
}

test.each<[what: string, change: Partial<typeof system>, result: string, done: string[]]>([
  ['a program that takes it', {}, 'pasted', ['lend olá', 'Control+V']],
  ['another one in front', { front: 8 }, 'notFrontmost', ['copy olá']],
  ['an administrator', { mayPress: false }, 'elevated', ['copy olá']],
  ['nobody who takes it', { fetches: false }, 'unavailable', ['lend olá', 'Control+V', 'copy olá']],
])('a text for %s', async (_, change, result, expected) => {
  Object.assign(system, change);
  expect([await paste(), done]).toEqual([result, expected]);
});

test('the clipboard is given back once the last phrase is in, and not between two dictations', async () => {
  // Letting go starts a timer of 500 ms. The next paste comes after 100 ms and must stop it, or
  // 'give back' would turn up in `done` during the 10 seconds that follow.
  apps.hold(NOTEPAD, () => {})();
  await vi.advanceTimersByTimeAsync(100);
  const again = apps.hold(NOTEPAD, () => {});
  await paste({ ...NOTEPAD, terminal: true });
  expect(done).toEqual(['lend olá', 'Shift+Insert']);
  again();
  await vi.advanceTimersByTimeAsync(1000);
  expect(done.at(-1)).toBe('give back');
});
