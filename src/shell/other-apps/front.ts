// The program in front on an X11 desktop.
import { readdir, readFile } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { SUBSTRUCTURE_NOTIFY, SUBSTRUCTURE_REDIRECT, words, type XDisplay } from '../x-display.ts';
import type { FrontApp } from './other-apps.ts';

const CLIENT_MESSAGE = 33;
const WM_CLASS = 67;
/** The kernel's numbers of pseudo terminals. */
const TERMINALS = { first: 136, last: 143 } as const;
/** The message comes from a taskbar or the like, which desktops obey. */
const PAGER = 2;
const FRONT_TRIES = 100;
const FRONT_MS = 20;

async function number(display: XDisplay, window: number, name: string): Promise<number> {
  const { data } = await display.property(window, await display.atom(name));
  return data.length < 4 ? 0 : data.readUInt32LE();
}

/** 0 when no window is in front. */
export const frontWindow = (display: XDisplay): Promise<number> => number(display, display.root, '_NET_ACTIVE_WINDOW');

export const processOf = (display: XDisplay, window: number): Promise<number> => number(display, window, '_NET_WM_PID');

/** A window that has just closed is still the one in front until the desktop says which one comes after it. */
export async function frontApp(display: XDisplay): Promise<FrontApp | null> {
  for (let tries = 1; ; tries++) {
    const window = await frontWindow(display);
    if (!window) return null;
    try {
      return await appOf(display, window);
    } catch (error) {
      if (tries === FRONT_TRIES) throw error;
    }
    await pause(FRONT_MS);
  }
}

async function appOf(display: XDisplay, window: number): Promise<FrontApp> {
  const process = await processOf(display, window);
  const { data } = await display.property(window, WM_CLASS);
  const name = data.toString('latin1').split('\0')[1] ?? '';
  return { window, process, name, terminal: process > 0 && (await holdsTerminal(process)) };
}

/** A window that only tells something has no use for the keyboard, but may have got it. */
export async function onlyTells(display: XDisplay, window: number): Promise<boolean> {
  const type = await number(display, window, '_NET_WM_WINDOW_TYPE');
  return type === (await display.atom('_NET_WM_WINDOW_TYPE_NOTIFICATION'));
}

export async function activate(display: XDisplay, window: number): Promise<void> {
  const message = words([0, window, await display.atom('_NET_ACTIVE_WINDOW'), PAGER, 0, 0, 0, 0]);
  message.writeUInt8(CLIENT_MESSAGE, 0);
  message.writeUInt8(32, 1);
  display.client.SendEvent(display.root, false, SUBSTRUCTURE_NOTIFY | SUBSTRUCTURE_REDIRECT, message);
  for (let tries = 0; tries < 50 && (await frontWindow(display)) !== window; tries++) await pause(10);
}

/** The next window of that program gets the keyboard, which desktops keep from a window that nobody has clicked for. */
export async function nextGetsKeyboard(display: XDisplay, program: number): Promise<void> {
  const list = await display.atom('_NET_CLIENT_LIST');
  const windows = async (): Promise<number[]> => {
    const { data } = await display.property(display.root, list);
    return Array.from({ length: data.length / 4 }, (_, at) => data.readUInt32LE(at * 4));
  };
  const before = new Set(await windows());
  const find = async (): Promise<void> => {
    for (let tries = 0; tries < 150; tries++) {
      await pause(20);
      const added = (await windows()).filter((window) => !before.has(window));
      for (const window of added) {
        if ((await processOf(display, window)) === program) return activate(display, window);
      }
    }
  };
  find().catch(() => {}); // it has gone again
}

/** The number of the terminal that a process belongs to. */
async function terminalOf(process: string | number): Promise<number> {
  const stat = await readFile(`/proc/${process}/stat`, 'utf8').catch(() => ''); // it may have ended
  return Number(stat.replace(/.*\) /s, '').split(' ')[4] ?? 0);
}

async function childrenOf(process: string | number): Promise<string[]> {
  const tasks = `/proc/${process}/task`;
  const threads = await readdir(tasks).catch(() => []);
  const lists = await Promise.all(threads.map((id) => readFile(`${tasks}/${id}/children`, 'utf8').catch(() => '')));
  return lists.flatMap((list) => list.split(' ').filter(Boolean));
}

/** Something below it runs on a pseudo terminal, and not on the one from which the program itself was started. */
async function holdsTerminal(program: number): Promise<boolean> {
  const own = await terminalOf(program);
  const below = await childrenOf(program);
  for (const child of below) {
    const terminal = await terminalOf(child);
    const kind = terminal >> 8;
    if (kind >= TERMINALS.first && kind <= TERMINALS.last && terminal !== own) return true;
    below.push(...(await childrenOf(child)));
  }
  return false;
}
