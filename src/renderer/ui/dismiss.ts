// What lies over the window for a while closes with Escape, and with a press anywhere else.
import { isFramedPage } from '../../shared/addresses.ts';
import { Disposers, type Disposer } from '../../shared/disposers.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { claim, listen } from './element.ts';
import { menuOpen } from './menu.ts';

/** How far this window's clock is ahead of each page's. Two processes may not even agree on the time of day. */
const aheadOf = new WeakMap<MessageEventSource, number>();

/**
 * The pages in cards hear their presses alone, and tell of them: when that was, on this window's clock. A busy window reads of
 * them only after presses of its own, which came later.
 */
export function pressedInPage({ data, origin, source }: MessageEvent): number | null {
  const { kestClock: begins, kestTouch: pressed } = fieldsOf(data);
  const at = begins ?? pressed;
  if (!isFramedPage(origin) || typeof at !== 'number' || !source) return null;
  const known = begins === undefined ? aheadOf.get(source) : undefined;
  const ahead = Math.min(performance.now() - at, known ?? Infinity); // the message that was fastest tells best
  aheadOf.set(source, ahead);
  return begins === undefined ? at + ahead : null;
}

/** Runs at each later press that is on none of its parts, which are elements or selectors, until disposed. */
export function onPressOutside(close: (by: Event) => void, ...parts: readonly (Element | string)[]): Disposer {
  const owned = new Disposers();
  const since = performance.now();
  const pressed = (event: Event): void => {
    const on = event.target as Element;
    if (!parts.some((part) => (typeof part === 'string' ? on.closest(part) : part.contains(on)))) close(event);
  };
  owned.add(listen(window, 'pointerdown', pressed, true));
  owned.add(listen(window, 'message', (event) => (pressedInPage(event) ?? 0) >= since && close(event)));
  return () => owned.dispose();
}

/** Escape anywhere in the window, or only inside an element. A menu above it closes first. */
export function onEscape(close: () => void, inside?: HTMLElement): Disposer {
  const pressed = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || event.isComposing || menuOpen()) return;
    claim(event);
    close();
  };
  return inside ? listen(inside, 'keydown', pressed) : listen(window, 'keydown', pressed, true);
}

/** Keys alone lead elsewhere too: runs when the keyboard goes from a panel to what is no part of it, nor over it. */
export function onKeyboardGone(close: () => void, panel: HTMLElement, button: HTMLElement): Disposer {
  return listen(window, 'focusin', ({ relatedTarget, target }) => {
    const to = target as Element;
    const stays = panel.contains(to) || button.contains(to) || to.closest('.sheet-backdrop, .kest-menu') !== null;
    if (panel.contains(relatedTarget as Element | null) && !stays) close();
  });
}
