// The thread in which Windows' own functions run: a menu that is open, or a program that is slow to come, holds up nobody
// else. `desktop.ts` asks, and hears of what happens.
import { parentPort, workerData } from 'node:worker_threads';
import { attempt } from '../../shared/report.ts';
import { beep, hearOfSession, isVisible, keepAwake, nextWindow, openWith, showWindow } from './functions.ts';
import { caret, frontApp, mayPress, processOf } from './front-app.ts';
import { HeldKeys } from './held-keys.ts';
import { HiddenWindow } from './hidden-window.ts';
import { KEYS, type KeyName } from './key-codes.ts';
import { areFree, press } from './keys.ts';
import { LentClipboard } from './lent-clipboard.ts';
import { PictureWindow } from './picture-window.ts';
import { readClipboard, writeClipboard, type Format, type Part } from './system-clipboard.ts';
import { Taps } from './taps.ts';
import { Taskbar } from './taskbar.ts';
import { TrayIcon, type MenuEntry, type TrayEvents } from './tray-icon.ts';

export interface ThreadEvents extends TrayEvents {
  sleeping(): void;
  woke(): void;
  locked(): void;
  unlocked(): void;
  shuttingDown(): void;
  /** Of the right Alt key alone. */
  tapped(): void;
  heldKey(key: number): void;
  /** The text that was lent to another program. */
  fetched(): void;
  clipboardLost(): void;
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
const taps = new Taps(tell('tapped'));
const heldKeys = new HeldKeys(window, tell('heldKey'));
const lent = new LentClipboard(window, tell('fetched'), tell('clipboardLost'));
const picture = new PictureWindow();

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
  for (let one = nextWindow(0, 0, null, null); one; one = nextWindow(0, one, null, null)) {
    if (processOf(one) === wanted && isVisible(one)) found.push(one);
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
  write: (parts: readonly Part[]) => writeClipboard(window.handle, parts),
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
  watchTaps: (on: boolean) => (on ? taps.watch() : taps.stop()),
  front: frontApp,
  caret,
  mayPress,
  /** False while the person holds keys that would change what these mean. */
  press(keys: readonly KeyName[]): boolean {
    const free = areFree();
    if (free) press(...keys.map((name) => KEYS[name]));
    return free;
  },
  /** `target`: 0 for none. */
  hold: (target: number) => (target ? heldKeys.hold(target) : heldKeys.letGo()),
  lend: (text: Uint8Array | null, reader: number) => lent.lend(text, reader),
  giveBack: () => lent.giveBack(),
  showPicture: (pixels: Uint8Array, width: number, height: number) => picture.show(pixels, width, height),
  hidePicture: () => picture.hide(),
  leave(): void {
    taps.stop();
    attempt(() => lent.giveBack());
    tray.remove();
    Atomics.store(left, 0, 1);
    Atomics.notify(left, 0);
  },
};

export type Calls = typeof calls;

port.on('message', async ({ id, name, values }: { id: number; name: keyof Calls; values: never[] }) => {
  try {
    const call = calls[name] as (...values: never[]) => unknown;
    port.postMessage({ id, answer: await call(...values) });
  } catch (error) {
    port.postMessage({ id, error });
  }
});
