// The page's way to the main process, and the window in which menus and sheets open.

import type { AttachRequest, KestNative, TerminalCommand } from '../../shared/bridge.ts';
import { readableError } from './engine-text.ts';
import { t } from './i18n.ts';

type AttachError = { code: string; msg: string };

/** From the moment it is given, the port belongs to the caller. */
export type AttachOutcome = { port: MessagePort; channel: number } | { error: AttachError };

export function native(): KestNative {
  return (window as unknown as { kestNative: KestNative }).kestNative;
}

type Waiter = (port: MessagePort, channel: number) => void;

const waiters = new Map<string, Waiter>();
const randomPart = () => Math.random().toString(36).slice(2);

if (typeof window !== 'undefined') {
  window.addEventListener('message', (event) => {
    const offer = (event.data as { kestTerminalPort?: { key: string; channel: number } } | null)?.kestTerminalPort;
    if (event.source !== window || !offer) return;
    const waiter = waiters.get(offer.key);
    waiters.delete(offer.key);
    const [port] = event.ports;
    if (port && waiter) waiter(port, offer.channel);
    else if (port) letGo(port);
  });
}

/** The other side does not notice when a port closes, so it is told. */
function letGo(port: MessagePort): void {
  port.postMessage({ t: 'detach' } satisfies TerminalCommand);
  port.close();
}

/** The port may come before the answer or after it, so its waiter stands ready before the request goes out. */
async function attach(request: AttachRequest): Promise<AttachOutcome> {
  const arrived = new Promise<AttachOutcome>((settle) => {
    waiters.set(request.key, (port, channel) => settle({ port, channel }));
  });
  try {
    const answer = await native().attach(request);
    if (!('err' in answer)) return await arrived;
    waiters.delete(request.key);
    return { error: readableError(answer.err) };
  } catch (error) {
    waiters.delete(request.key);
    throw error;
  }
}

export interface TerminalPlace {
  workspace: string;
  node: string;
  cols: number;
  rows: number;
  /** Present when a card attaches again after a loss or at the person's request. */
  retry?: true;
  shown?: string;
}

export function attachTerminal(place: TerminalPlace): Promise<AttachOutcome> {
  const divider = t('A sessão anterior terminou; acima estão as últimas linhas dela.');
  return attach({ key: `${place.node}:${randomPart()}`, ...place, divider });
}

export function attachRun(run: NonNullable<AttachRequest['run']>, cols: number, rows: number): Promise<AttachOutcome> {
  return attach({ key: `setup:${randomPart()}`, workspace: '', node: '', cols, rows, run });
}

let second: Window | undefined;

/** The window the person works in: this one, or the second window that this script fills. */
export function uiWindow(): Window & typeof globalThis {
  return (second && !second.closed ? second : window) as Window & typeof globalThis;
}

export function setUiWindow(next?: Window): void {
  second = next;
}

/** Where menus and sheets are put. */
export function uiParent(view: Window = uiWindow()): HTMLElement {
  return view.document.getElementById('app') ?? view.document.body;
}
