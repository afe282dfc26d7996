// Who has the keyboard. It belongs to a card, to the page in a card, or to the canvas. Sheets, menus, panels and palettes
// only borrow it: each gives it back to whoever had it before, and when that one has gone meanwhile, the keyboard goes home.
import type { Disposer } from '../../shared/disposers.ts';
import { listen } from './element.ts';
import { keepFocusInside } from './tab-stops.ts';

interface Loan {
  readonly el: HTMLElement;
  readonly before: HTMLElement | null;
  /** `before` was part of something that had borrowed the keyboard itself. */
  readonly from: Loan | undefined;
}

const loans: Loan[] = [];
let goHome = (): void => {};

/** Windows that the person last used with the mouse. */
const pointedAt = new WeakSet<Window>();

/** Call it once for each window. */
export function watchHands(view: Window = window): void {
  listen(view, 'pointerdown', () => void pointedAt.add(view), true);
  listen(view, 'keydown', () => void pointedAt.delete(view), true);
}

/** What was opened with the mouse marks no row as having the keyboard; the browser would, for whoever comes from a text. */
export const usesMouse = (view: Window = window): boolean => pointedAt.has(view);

/** The card in use, else the canvas. */
export function setKeyboardHome(home: () => void): void {
  goHome = home;
}

/**
 * To be called before `el` takes the keyboard, which the Tab key leaves there. Giving it back does nothing when somebody else
 * has taken it since.
 */
export function borrowKeyboard(el: HTMLElement, view: Window = window): Disposer {
  const { document } = view;
  const before = document.activeElement as HTMLElement | null;
  const loan = { el, before, from: loans.findLast((one) => one.el.contains(before)) };
  loans.push(loan);
  const free = listen(el, 'keydown', (event) => event.key === 'Tab' && keepFocusInside(el, event));
  return () => {
    const at = loans.indexOf(loan);
    if (at < 0) return;
    free();
    loans.splice(at, 1);
    const { activeElement, body } = document;
    if (activeElement && activeElement !== body && !el.contains(activeElement)) return;
    if (before === body) return;
    for (let one: Loan | undefined = loan; one; one = one.from) {
      if (takes(one.before) || (one.from && loans.includes(one.from) && takes(one.from.el))) return;
    }
    if (view === window) goHome();
  };
}

/** To be called by what goes away with the keyboard: it goes home unless the caller gives it to somebody at once. */
export function giveKeyboardUp(): void {
  queueMicrotask(() => document.activeElement === document.body && goHome());
}

/** An element that is gone, hidden or off takes no keyboard. */
function takes(el: HTMLElement | null): boolean {
  el?.focus({ preventScroll: true });
  return el !== null && el.ownerDocument.activeElement === el;
}
