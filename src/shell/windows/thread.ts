// The thread in which Windows' own functions run: a menu that is open, or a program that is slow to come, holds up nobody
// else. `desktop.ts` asks, and hears of what happens.
import { parentPort, workerData } from 'node:worker_threads';
import { beep, hearOfSession, isVisible, keepAwake, nextWindow, openWith, processOf, showWindow } from './functions.ts';
import { HiddenWindow } from './hidden-window.ts';
import { readClipboard, writeClipboard, type Format } from './system-clipboard.ts';
import { Taskbar } from './taskbar.ts';
import { TrayIcon, type MenuEntry, type TrayEvents } from './tray-icon.ts';

export interface ThreadEvents extends TrayEvents {
  sleeping(): void;
  woke(): void;
  locked(): void;
  unlocked(): void;
  shuttingDown(): void;
}

export interface ThreadData {
  readonly product: string;
  readonly icon: string;
  /** Woken when the thread has cleared away what others would still see of it. */
  readonly left: Int32Array;
}

const { product, icon, left } = workerData as ThreadData;
const port = parentPort!;

const tell =
  (event: keyof ThreadEvents) =>
  (...values: number[]): void =>
    port.postMessage({ event, values });

const window = new HiddenWindow(product);
const tray = new TrayIcon(window, icon, {
  clicked: tell('clicked'),
  chosen: tell('chosen'),
  noticeClicked: tell('noticeClicked'),
  noticeGone: tell('noticeGone'),
});

const taskbar = new Taskbar();

const [POWER, SESSION, MAY_END, ENDS] = [0x218, 0x2b1, 0x11, 0x16] as const;
const POWER_EVENTS = new Map<number, keyof ThreadEvents>([
  [4, 'sleeping'],
  [18, 'woke'],
]);
const SESSION_EVENTS = new Map<number, keyof ThreadEvents>([
  [7, 'locked'],
  [8, 'unlocked'],
]);
/** The system ends this program when the answer is given, and does not wait for it much longer. */
const FAREWELL = 4000;

function hearOf(events: ReadonlyMap<number, keyof ThreadEvents>, what: number): number {
  const event = events.get(what);
  if (event) tell(event)();
  return 1;
}

const [HIDDEN, SHOWN] = [0, 5] as const;
const [STAY, SYSTEM] = [0x80000000, 1] as const;

function windowsOf(wanted: number): number[] {
  const found: number[] = [];
  const process = Buffer.alloc(4);
  for (let one = nextWindow(0, 0, null, null); one; one = nextWindow(0, one, null, null)) {
    processOf(one, process);
    if (process.readUInt32LE() === wanted && isVisible(one)) found.push(one);
  }
  return found;
}

const calls = {
  /** Answers when the thread has begun. */
  begin: () => {},
  beep: () => void beep(0),
  /** `words`: the arguments of a program. */
  open(target: string, words: string | null): void {
    const code = openWith(0, null, target, words, null, SHOWN);
    if (code <= 32) throw new Error(`Windows does not open ${target.slice(0, 200)} (${code})`);
  },
  read: (formats: readonly Format[]) => readClipboard(window.handle, formats),
  write: (parts: readonly [Format, Uint8Array][]) => writeClipboard(window.handle, parts),
  tray: (tip: string, entries: readonly MenuEntry[]) => tray.show(tip, entries),
  notify: (notice: number, title: string, body: string, silent: boolean) => tray.notify(notice, title, body, silent),
  takeBack: (notice: number) => tray.takeBack(notice),
  stayAwake: (stays: boolean) => keepAwake(stays ? STAY + SYSTEM : STAY) !== 0,
  watchPower(): void {
    hearOfSession(window.handle, 0);
    window.on(POWER, (what) => hearOf(POWER_EVENTS, what));
    window.on(SESSION, (what) => hearOf(SESSION_EVENTS, what));
    window.on(MAY_END, () => 1);
    window.on(ENDS, (isTrue) => {
      if (!isTrue) return 0;
      tell('shuttingDown')();
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, FAREWELL);
      return 0;
    });
  },
  /** Answers the windows of a process that are no longer seen. */
  hide(process: number): number[] {
    const windows = windowsOf(process);
    for (const one of windows) showWindow(one, HIDDEN);
    return windows;
  },
  show(windows: readonly number[]): void {
    for (const one of windows) showWindow(one, SHOWN);
    taskbar.again(windows);
  },
  /** On the windows of a process. */
  badge: (process: number, picture: Uint8Array | null, label: string) =>
    taskbar.show(windowsOf(process), picture, label),
  leave(): void {
    tray.remove();
    Atomics.store(left, 0, 1);
    Atomics.notify(left, 0);
  },
};

export type Calls = typeof calls;

port.on('message', ({ id, name, values }: { id: number; name: keyof Calls; values: never[] }) => {
  try {
    const call = calls[name] as (...values: never[]) => unknown;
    port.postMessage({ id, answer: call(...values) });
  } catch (error) {
    port.postMessage({ id, error });
  }
});
