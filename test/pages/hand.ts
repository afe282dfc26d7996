// A person's hand on a page: presses and moves go to what lies under the pointer.
import { cdp } from '@vitest/browser/context';

const KEYS = { ctrlKey: false, shiftKey: false, altKey: false };
type Press = Partial<typeof KEYS> & { button?: number };

export function point(type: string, x: number, y: number, more: Press = {}): void {
  // `elementFromPoint` gives null outside the viewport; the body then takes the event, so a drag
  // can go past the edge.
  const target = document.elementFromPoint(x, y) ?? document.body;
  // The main button counts as held for every type but `pointerup`, moves included.
  const buttons = type === 'pointerup' ? 0 : 1;
  const event = {
    clientX: x,
    clientY: y,
    bubbles: true,
    cancelable: true,
    composed: true,
    pointerId: 1,
    buttons,
    ...more,
  };
  target.dispatchEvent(new PointerEvent(type, event));
}

/**
 * Presses at once and answers a hand that can be chained: `press(10, 10).to(50, 10).release()`.
 * The keys of the press hold for later steps unless a step passes its own.
 */
export function press(x: number, y: number, keys: Press = {}) {
  point('pointerdown', x, y, keys);
  const hand = {
    to(nextX: number, nextY: number, more = keys) {
      point('pointermove', nextX, nextY, more);
      // Remembers the last place, so that `release` lets go there and not where the press began.
      [x, y] = [nextX, nextY];
      return hand;
    },
    release: (more = keys) => point('pointerup', x, y, more),
  };
  return hand;
}

/**
 * Returns false when a listener called `preventDefault`, so a test can tell whether the key was
 * taken.
 */
export const key = (name: string, more: KeyboardEventInit = {}): boolean =>
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...more }));

/** An accent that waits for its letter, which the answer types. */
export async function accent(): Promise<(letter: string) => Promise<void>> {
  const { send } = cdp() as unknown as { send(method: string, params: object): Promise<void> };
  // Leaves the accent as an unfinished composition with the caret behind it; the text inserted
  // later takes its place.
  await send('Input.imeSetComposition', { text: '´', selectionStart: 1, selectionEnd: 1 });
  return (text) => send('Input.insertText', { text });
}
