// The page's way to the app window around it. Nobody else is heard, and nobody else hears.
import { pageOrigin } from '../src/shared/addresses.ts';
import { isChatFn, type ChatFn, type ChatPageMessage } from '../src/shared/chat.ts';

const APP = pageOrigin('app');

export type PageCalls = { readonly [F in ChatFn]?: (arg: never) => void };

/** One envelope for the window. */
export function tell(envelope: Readonly<Record<string, unknown>>): void {
  parent.postMessage(envelope, APP);
}

export function post(message: ChatPageMessage): void {
  if (parent === window)
    console.log('kestChat', JSON.stringify(message)); // opened by itself, to look at it
  else tell({ kestChat: message });
}

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** Runs what applies an update. The page is out of step when that fails, so it asks for everything again. */
export function guarded(name: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    post({ type: 'jsError', text: `${name}: ${messageOf(error)}`, fatal: true });
    post({ type: 'needReset' });
  }
}

export function reportErrors(): void {
  addEventListener('error', ({ message, lineno }) => post({ type: 'jsError', text: `${message} (${lineno})` }));
  addEventListener('unhandledrejection', ({ reason }) => post({ type: 'jsError', text: messageOf(reason) }));
}

/** What the window posts. */
export function hear(listener: (envelope: Readonly<Record<string, unknown>>) => void): void {
  addEventListener('message', ({ source, origin, data }) => {
    if (source === parent && origin === APP && typeof data === 'object' && data !== null) listener(data);
  });
}

/** Runs the calls of the window. */
export function hearCalls(functions: PageCalls): void {
  hear(({ fn, arg }) => {
    if (!isChatFn(fn)) return;
    const call = functions[fn] as ((arg: unknown) => void) | undefined;
    if (!call) {
      post({ type: 'jsError', text: `kest.${fn} não existe`, fatal: false });
      return;
    }
    try {
      call(arg);
    } catch (error) {
      post({ type: 'jsError', text: `kest.${fn}: ${messageOf(error)}`, fatal: false });
    }
  });
}
