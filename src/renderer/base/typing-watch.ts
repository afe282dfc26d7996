// When the person last pressed a key, wherever in Kestrun they write. What appears by itself (a request, an error, an
// announcement) waits for a rest in the typing, and no key that goes on with the typing answers it.
import { isFramedPage } from '../../shared/addresses.ts';
import { isRecord } from '../../shared/validate.ts';

export const TYPING_PAUSE_MS = 1200;
/** How long the keys must have rested before Enter or Escape may answer a sheet that opened by itself. */
export const ARM_MS = 800;
/** Typing in a card this recently keeps the view where it is. */
export const AT_CARD_MS = 10_000;

/** They lead to a button, and write nothing. */
const LEADING = new Set(['Tab', 'Shift', 'Control', 'Alt', 'Meta', 'AltGraph', 'CapsLock', 'OS']);

let lastKey = -Infinity;
let lastWritten = -Infinity;
/** When the person wrote before they pressed the last key. */
let writtenBefore = -Infinity;
const watched = new WeakSet<Window>();

/** A busy window handles a key long after it was pressed. Each window counts from its own beginning. */
function pressedAt({ timeStamp, view }: KeyboardEvent): number {
  const { timeOrigin } = view?.performance ?? performance;
  return Math.min(performance.now(), timeStamp + timeOrigin - performance.timeOrigin);
}

export function noteTyping(event?: KeyboardEvent): void {
  lastKey = event ? pressedAt(event) : performance.now();
  writtenBefore = lastWritten;
  if (!event || !LEADING.has(event.key)) lastWritten = lastKey;
}

/** Each window that this script fills. Framed pages, whose keys never reach it, tell of theirs (`src/framed`). */
export function watchTyping(view: Window = window): void {
  if (watched.has(view)) return;
  watched.add(view);
  view.addEventListener('keydown', noteTyping, true);
  view.addEventListener('message', ({ data, origin }) => {
    if (isFramedPage(origin) && isRecord(data) && data.kestKey === true) noteTyping();
  });
}

export const msSinceKey = (): number => performance.now() - lastKey;

export const typingNow = (): boolean => msSinceKey() < TYPING_PAUSE_MS;

/** While a key is handled: whether the person has written something between then and this key. */
export const writtenSince = (at: number): boolean => writtenBefore > at;

/** While a key is handled: how long the person had written nothing before it, counted from `since` at the earliest. */
export const msRested = (since: number): number => lastKey - Math.max(since, writtenBefore);
