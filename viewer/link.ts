// The page's way to the app window around it. Nobody else is heard, and nobody else hears.
import { pageOrigin } from '../src/shared/addresses.ts';
import { isViewerFn, type ViewerCalls, type ViewerMessage } from '../src/shared/viewer.ts';

const APP = pageOrigin('app');

export type PageCalls = { readonly [F in keyof ViewerCalls]: (arg: ViewerCalls[F]) => void };

function tell(envelope: Readonly<Record<string, unknown>>): void {
  if (parent !== window) parent.postMessage(envelope, APP);
}

export const post = (message: ViewerMessage): void => tell({ kestViewer: message });

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

export function reportErrors(): void {
  addEventListener('error', ({ message, lineno }) => post({ type: 'jsError', text: `${message} (${lineno})` }));
  addEventListener('unhandledrejection', ({ reason }) => post({ type: 'jsError', text: messageOf(reason) }));
  addEventListener('securitypolicyviolation', ({ violatedDirective, blockedURI }) =>
    tell({ kestCSP: { directive: violatedDirective, blocked: blockedURI } }),
  );
}

/** What the window posts. */
export function hear(listener: (envelope: Readonly<Record<string, unknown>>) => void): void {
  addEventListener('message', ({ source, origin, data }) => {
    if (source === parent && origin === APP && typeof data === 'object' && data !== null) listener(data);
  });
}

export function hearCalls(calls: PageCalls): void {
  hear(({ fn, arg }) => {
    if (isViewerFn(fn)) (calls[fn] as (arg: unknown) => void)(arg);
  });
}

/** Ctrl and the wheel zoom the canvas, a press selects the card, and dropped files must not open in place of the page. */
export function relayToWindow(): void {
  const wheel = (event: WheelEvent): void => {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    const { deltaY, deltaMode, clientX, clientY } = event;
    tell({ kestWheel: { deltaY, deltaMode, clientX, clientY } });
  };
  addEventListener('wheel', wheel, { capture: true, passive: false });
  addEventListener('pointerdown', () => tell({ kestTouch: true }), true);
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (drag) => drag.dataTransfer?.types.includes('Files') && drag.preventDefault());
  }
}
