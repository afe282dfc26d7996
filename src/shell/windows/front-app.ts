// The program in front on Windows.
import { basename } from 'node:path/win32';
import type { Caret, FrontApp } from '../other-apps/other-apps.ts';
import {
  askWindow,
  closeHandle,
  fileOf,
  frontWindow,
  keyboardFocus,
  kindOf,
  openProcess,
  openToken,
  processOfWindow,
  readDescription,
  readToken,
  sizeOfDescription,
  styleOf,
  thisProcess,
} from './functions.ts';

/** Programs whose windows are terminals. Windows' own consoles belong to whatever runs in them, and are known by their kind. */
const CONSOLE = 'ConsoleWindowClass';
const TERMINALS =
  /^(windowsterminal|wezterm-gui|alacritty|mintty|putty|kitty|conemu(64)?|hyper|tabby|rio|warp|ghostty)\.exe$/i;
const [ASK_PROCESS, ASK_TOKEN, IS_ELEVATED] = [0x1000, 8, 20] as const;
const LONGEST_PATH = 32_768;
const FIELD = /(?:^|\.)(rich)?edit/i;
const [STYLE, IS_PASSWORD] = [-16, 0x20] as const;
const [SELECTION, TEXT, MOST_TEXT] = [0xb0, 0xd, 0xffff] as const;
const [UNLESS_BUSY, FIELD_PATIENCE] = [2, 100] as const;

export function processOf(window: number): number {
  const process = Buffer.alloc(4);
  processOfWindow(window, process);
  return process.readUInt32LE();
}

/** The part of it that has the keyboard. A window may be only the frame around another program. */
function focused(window: number): number {
  const info = Buffer.alloc(72);
  info.writeUInt32LE(info.length);
  return (keyboardFocus(0, info) && Number(info.readBigInt64LE(16))) || window;
}

function kind(window: number): string {
  const name = Buffer.alloc(512);
  return name.toString('utf16le', 0, kindOf(window, name, name.length / 2) * 2);
}

function withProcess<T>(process: number, otherwise: T, use: (handle: number) => T): T {
  const handle = openProcess(ASK_PROCESS, 0, process);
  if (!handle) return otherwise;
  try {
    return use(handle);
  } finally {
    closeHandle(handle);
  }
}

function pathOf(handle: number): string {
  const name = Buffer.alloc(LONGEST_PATH * 2);
  const size = Buffer.alloc(4);
  size.writeUInt32LE(LONGEST_PATH);
  return fileOf(handle, 0, name, size) ? name.toString('utf16le', 0, size.readUInt32LE() * 2) : '';
}

/** As its maker calls it. */
function nameOf(file: string): string {
  const info = Buffer.alloc(sizeOfDescription(file, 0));
  if (info.length > 0) readDescription(file, 0, info.length, info);
  // In front of the field's name stand its length and that it is text.
  const [, name = ''] = /[^\0]\x01FileDescription\0\0([^\0]+)/.exec(info.toString('utf16le')) ?? [];
  return name.trim() || basename(file, '.exe');
}

export function frontApp(): FrontApp | null {
  const window = frontWindow();
  if (!window) return null;
  const process = processOf(focused(window));
  const file = withProcess(process, '', pathOf);
  const terminal = kind(window) === CONSOLE || TERMINALS.test(basename(file));
  return { window, process, name: file && nameOf(file), terminal };
}

/** Where the program in front writes. Only Windows' own fields tell it. */
export function caret(): Caret | null {
  const field = focused(frontWindow());
  const known = FIELD.exec(kind(field));
  if (!known) return null;
  if ((styleOf(field, STYLE) & IS_PASSWORD) !== 0) return { secret: true, before: '' };
  const [place, text, length] = [Buffer.alloc(8), Buffer.alloc(MOST_TEXT * 2), Buffer.alloc(8)];
  const answers =
    askWindow(field, SELECTION, 0, null, UNLESS_BUSY, FIELD_PATIENCE, place) &&
    askWindow(field, TEXT, MOST_TEXT, text, UNLESS_BUSY, FIELD_PATIENCE, length);
  const at = place.readUInt16LE(); // at most that far
  if (!answers || at >= MOST_TEXT - 1) return null;
  const whole = text.toString('utf16le');
  // Fields with styles count the end of a line once.
  return { secret: false, before: (known[1] ? whole.replaceAll('\r\n', '\n') : whole).slice(0, at).slice(-1) };
}

/** Whoever may not ask that of a program has fewer rights than it. */
function isElevated(process: number): boolean {
  return withProcess(process, true, (handle) => {
    const [token, info, length] = [Buffer.alloc(8), Buffer.alloc(4), Buffer.alloc(4)];
    if (!openToken(handle, ASK_TOKEN, token)) return true;
    const has = readToken(Number(token.readBigInt64LE()), IS_ELEVATED, info, info.length, length);
    closeHandle(token.readBigInt64LE());
    return has === 0 || info.readUInt32LE() !== 0;
  });
}

/** Windows keeps the keys that a program presses from those that run as administrator. */
export const mayPress = (process: number): boolean => isElevated(thisProcess()) || !isElevated(process);
