// A framed page's way to the app window around it. Nobody else is heard, and nobody else hears.
import { pageOrigin } from '../shared/addresses.ts';

type Envelope = Readonly<Record<string, unknown>>;

const APP = pageOrigin('app');

/** Opened by itself, to look at it, the page says what it does. */
export function tell(envelope: Envelope): void {
  if (parent === window) console.log(JSON.stringify(envelope));
  else parent.postMessage(envelope, APP);
}

/** What the window posts. */
export function hear(listener: (envelope: Envelope) => void): void {
  addEventListener('message', ({ source, origin, data }) => {
    if (source === parent && origin === APP && typeof data === 'object' && data !== null) listener(data);
  });
}

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** `post` takes each script error; what the page was not allowed to load goes to the window as it is. */
export function reportErrors(post: (error: { type: 'jsError'; text: string }) => void): void {
  addEventListener('error', ({ message, lineno }) => post({ type: 'jsError', text: `${message} (${lineno})` }));
  addEventListener('unhandledrejection', ({ reason }) => post({ type: 'jsError', text: messageOf(reason) }));
  addEventListener('securitypolicyviolation', ({ violatedDirective, blockedURI }) =>
    tell({ kestCSP: { directive: violatedDirective, blocked: blockedURI } }),
  );
}

/** The page's address tells how the window looks when the page begins. Without that, the desktop's theme holds. */
export function followTheme(): void {
  const follow = (theme: unknown): void => {
    if (theme === 'dark' || theme === 'light') document.documentElement.dataset.theme = theme;
  };
  follow(new URLSearchParams(location.search).get('theme'));
  hear(({ kestTheme }) => follow(kestTheme));
}

/** The window never sees the keys pressed here, and must not interrupt somebody who writes. */
export function relayTyping(): void {
  addEventListener('keydown', () => tell({ kestKey: true }), true);
}

/** It never sees the presses here either. A busy window reads of one late, so each tells its time on this page's clock. */
export function relayPress(): void {
  tell({ kestClock: performance.now() });
  addEventListener('pointerdown', ({ timeStamp }) => tell({ kestTouch: timeStamp }), true);
}

const STOPS = 'a[href], button, input, select, textarea, summary, [tabindex], [contenteditable=true]';

/** Past the last control the browser would go on in another card, wherever that is. The window leads to what comes next. */
export function relayTab(): void {
  addEventListener('keydown', (event) => {
    const { key, ctrlKey, altKey, metaKey, shiftKey, target } = event;
    if (key !== 'Tab' || event.defaultPrevented || ctrlKey || altKey || metaKey) return;
    const stops = [...document.querySelectorAll<HTMLElement>(STOPS)].filter(
      (el) => (el.tabIndex >= 0 || el.isContentEditable) && !el.matches(':disabled') && el.checkVisibility(),
    );
    const last = shiftKey ? stops[0] : stops.at(-1);
    if (last && target !== last) return;
    event.preventDefault();
    tell({ kestTab: shiftKey ? 'back' : 'on' });
  });
}

/** A sheet of the window takes the keyboard from the page, which gets it back as a whole: the person goes on where they were. */
export function keepPlace(): void {
  let place: HTMLElement | null = null;
  addEventListener('focusin', ({ target }) => (place = target as HTMLElement));
  addEventListener('focusout', () =>
    setTimeout(() => {
      if (document.hasFocus() && document.activeElement === document.body) place = null; // the person left it
    }),
  );
  addEventListener('focus', ({ target }) => {
    if (target === window && document.activeElement === document.body) place?.focus({ preventScroll: true });
  });
}

/** Ctrl and the wheel zoom the canvas, never the page. */
export function relayWheel(): void {
  const wheel = (event: WheelEvent): void => {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const { deltaX, deltaY, deltaMode, clientX, clientY } = event;
    tell({ kestWheel: { deltaX, deltaY, deltaMode, clientX, clientY } });
  };
  addEventListener('wheel', wheel, { capture: true, passive: false });
}
