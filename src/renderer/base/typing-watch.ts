// When the person last pressed a key. What appears by itself (a request, an announcement) waits for a pause in the
// typing, and a sheet that has just opened under a keystroke is not answered by it.

export const TYPING_PAUSE_MS = 1200;
/** The longest that a waiting request is held back while the person types. */
export const LONGEST_WAIT_MS = 20_000;
/** How long a sheet that opened by itself ignores Enter and Escape. */
export const ARM_MS = 800;
/** Typing in a card this recently keeps the view where it is. */
export const AT_CARD_MS = 10_000;

let lastKey = -Infinity;
let watching = false;

/** Also for keys pressed inside framed pages, which never reach this window. */
export function noteTyping(): void {
  lastKey = performance.now();
}

export function watchTyping(view: Window = window): void {
  if (watching) return;
  watching = true;
  view.addEventListener('keydown', noteTyping, true);
}

export const msSinceKey = (): number => performance.now() - lastKey;

export const typingNow = (): boolean => msSinceKey() < TYPING_PAUSE_MS;
