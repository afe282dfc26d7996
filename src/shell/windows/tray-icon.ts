// The program's icon in the tray, with its menu. Notifications come out of the same icon, one at a time.
import { readFileSync } from 'node:fs';
import {
  addToMenu,
  askMenu,
  createIcon,
  createMenu,
  destroyMenu,
  messageNamed,
  pointerPlace,
  postMessage,
  toFront,
  trayIcon,
} from './functions.ts';
import type { HiddenWindow } from './hidden-window.ts';

export interface MenuEntry {
  /** Absent: a line between entries. */
  readonly label?: string | undefined;
  /** What a click answers. */
  readonly number: number;
  readonly disabled: boolean;
  readonly checked: boolean;
  readonly entries?: readonly MenuEntry[] | undefined;
}

export interface TrayEvents {
  clicked(): void;
  chosen(entry: number): void;
  noticeClicked(notice: number): void;
  noticeGone(notice: number): void;
}

const [ADD, CHANGE, REMOVE, SPEAK] = [0, 1, 2, 4] as const;
/** The way in which the tray tells of clicks on notifications and of keys. */
const LANGUAGE = 3;
const CALLBACK = 0x8001;
const ICON_VERSION = 0x30000;
/** Which fields of the icon's description hold. */
const [MESSAGE, ICON, TIP, NOTICE] = [1, 2, 4, 16];
const SILENT = 16;
/** What happened to the icon, or to its notification. */
const CLICKED: readonly number[] = [0x202, 0x401];
const MENU_WANTED: readonly number[] = [0x205, 0x7b];
const NOTICE_GONE: readonly number[] = [0x403, 0x404];
const NOTICE_CLICKED = 0x405;
const MENU = { line: 0x800, entries: 0x10, checked: 8, disabled: 1, answers: 0x180 };

export class TrayIcon {
  private readonly window: HiddenWindow;
  private readonly icon: number;
  private readonly events: TrayEvents;
  private tip = '';
  private entries: readonly MenuEntry[] = [];
  private isThere = false;
  private isAsking = false;
  private notice = 0;

  /** `icon`: a PNG file. */
  constructor(window: HiddenWindow, icon: string, events: TrayEvents) {
    this.window = window;
    this.events = events;
    const bytes = readFileSync(icon);
    this.icon = createIcon(bytes, bytes.length, 1, ICON_VERSION, 32, 32, 0);
    window.on(CALLBACK, (_, what) => this.happened(what));
    window.on(messageNamed('TaskbarCreated'), () => this.again()); // the tray began anew, and is empty
  }

  show(tip: string, entries: readonly MenuEntry[]): boolean {
    this.tip = tip;
    this.entries = entries;
    return this.place(MESSAGE | ICON | TIP);
  }

  notify(notice: number, title: string, body: string, silent: boolean): boolean {
    this.noticeEnds();
    const isShown = this.place(MESSAGE | ICON | TIP | NOTICE, { title, body, silent });
    if (isShown) this.notice = notice;
    return isShown;
  }

  takeBack(notice: number): void {
    if (notice !== this.notice) return;
    this.notice = 0;
    this.place(NOTICE, { title: '', body: '', silent: true });
  }

  remove(): void {
    if (this.isThere) trayIcon(REMOVE, this.described(0));
    this.isThere = false;
  }

  private again(): void {
    if (!this.isThere) return;
    this.isThere = false;
    this.place(MESSAGE | ICON | TIP);
  }

  private place(fields: number, notice?: { title: string; body: string; silent: boolean }): boolean {
    const done = trayIcon(this.isThere ? CHANGE : ADD, this.described(fields, notice)) !== 0;
    if (!this.isThere) trayIcon(SPEAK, this.described(0));
    this.isThere ||= done;
    return done;
  }

  /** As the system lays it out: NOTIFYICONDATAW. */
  private described(fields: number, notice = { title: '', body: '', silent: true }): Buffer {
    const bytes = Buffer.alloc(976);
    const text = (value: string, at: number, most: number): void =>
      void bytes.write(value.slice(0, most - 1), at, 'utf16le');
    bytes.writeUInt32LE(bytes.length, 0);
    bytes.writeBigInt64LE(BigInt(this.window.handle), 8);
    bytes.writeUInt32LE(1, 16);
    bytes.writeUInt32LE(fields, 20);
    bytes.writeUInt32LE(CALLBACK, 24);
    bytes.writeBigInt64LE(BigInt(this.icon), 32);
    text(this.tip, 40, 128);
    text(notice.body || (notice.title && ' '), 304, 256); // without a text it would not be shown
    bytes.writeUInt32LE(LANGUAGE, 816);
    text(notice.title, 820, 64);
    bytes.writeUInt32LE(notice.silent ? SILENT : 0, 948);
    return bytes;
  }

  private happened(what: number): void {
    if (CLICKED.includes(what)) this.events.clicked();
    else if (MENU_WANTED.includes(what)) this.ask();
    else if (NOTICE_GONE.includes(what)) this.noticeEnds();
    else if (what === NOTICE_CLICKED) {
      const { notice } = this;
      this.notice = 0;
      if (notice) this.events.noticeClicked(notice);
    }
  }

  private noticeEnds(): void {
    if (this.notice) this.events.noticeGone(this.notice);
    this.notice = 0;
  }

  /** Without the keyboard the menu would stay when the person presses elsewhere. */
  private ask(): void {
    if (this.isAsking) return; // a press tells it twice
    this.isAsking = true;
    const { handle } = this.window;
    const point = Buffer.alloc(8);
    const menu = built(this.entries);
    pointerPlace(point);
    toFront(handle);
    const chosen = askMenu(menu, MENU.answers, point.readInt32LE(0), point.readInt32LE(4), 0, handle, 0);
    postMessage(handle, 0, 0, 0);
    destroyMenu(menu);
    this.isAsking = false;
    if (chosen) this.events.chosen(chosen);
  }
}

function built(entries: readonly MenuEntry[]): number {
  const menu = createMenu();
  for (const { label, number, disabled, checked, entries: own } of entries) {
    const look = (disabled ? MENU.disabled : 0) | (checked ? MENU.checked : 0) | (own ? MENU.entries : 0);
    const text = label?.replaceAll('&', '&&') ?? null; // one marks the access key
    addToMenu(menu, text === null ? MENU.line : look, own ? built(own) : number, text);
  }
  return menu;
}
