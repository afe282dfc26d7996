// The pages of one card: the tab on view, and the pop-ups that became tabs beside it.
import { randomUUID } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PortalPermission, PortalState, PortalView } from '../../shared/portal-bridge.ts';
import type { PortalSaid } from '../../shared/portal-link.ts';
import type { Target } from '../../shared/target.ts';
import {
  tellPage,
  type GuestContext,
  type GuestDialog,
  type GuestDownload,
  type GuestPage,
  type GuestPageHost,
  type GuestPicture,
  type GuestProfile,
} from '../../shell/index.ts';
import { GivenFiles } from './given-files.ts';
import { Pictures } from './pictures.ts';

export interface GuestServices {
  send(channel: string, payload: unknown): void;
  pickFiles(several: boolean): Promise<string[]>;
  copy(text: string, html: string): void;
  /** Settles when the browser knows the answer. */
  permission(guest: Guest, page: GuestPage, origin: string, kind: PortalPermission): Promise<void>;
  /** Whether the page may give files by itself. */
  mayGive(guest: Guest, page: GuestPage): Promise<boolean>;
  /** Whether the person lets the site show notifications. */
  mayNotify(guest: Guest, origin: string): boolean;
  dialog(guest: Guest, page: GuestPage, dialog: GuestDialog): void;
  /** Takes back what the page has asked. */
  withdraw(page: GuestPage, what: 'dialog' | 'all'): void;
  downloads: string;
  log(...parts: unknown[]): void;
  /** Closes its pages. */
  closed(guest: Guest): void;
}

interface GuestPlace {
  id: number;
  node: string;
  storage: string;
  profile: GuestProfile;
  target: Target;
  view: PortalView;
  /** Where the browser leaves what it downloads. */
  arrivals: string;
}

/** A page that wants the pointer, the clipboard or a file of the person's must have been used by them a moment ago. */
const USED_MS = 5000;

const CONSOLE_LINES = 300;
const LONGEST_LINE = 4000;

export class Guest implements GuestPageHost {
  readonly place: GuestPlace;
  readonly pictures = new Pictures();
  readonly pages = new Map<number, GuestPage>();
  readonly files: GivenFiles;
  /** It waits here until somebody asks: a page may print without end. */
  readonly console: string[] = [];
  /** Settles when its first page is there. */
  ready: Promise<void> = Promise.resolve();
  private readonly services: GuestServices;
  private current = 0;
  private last = 0;
  private usedAt = 0;
  /** The person's keys go to its pages. */
  private hasKeyboard = false;
  /** Has the person's pointer. */
  private locked: GuestContext | null = null;
  private told = '';
  private isPrinting = false;
  private ended = false;

  constructor(place: GuestPlace, services: GuestServices) {
    this.place = place;
    this.services = services;
    const { arrivals, id: guest, profile } = place;
    this.files = new GivenFiles({
      arrivals,
      folder: services.downloads,
      show: (download) => services.send('portal:download', { ...download, guest }),
      cancel: (id) => profile.cancelDownload(id),
      failed: (error) => services.log('[portais] o arquivo baixado não foi guardado:', error),
    });
  }

  get id(): number {
    return this.place.id;
  }

  open(): Promise<void> {
    this.ready = this.place.profile.open(this).then((page) => this.opened(page));
    return this.ready;
  }

  /** Null: the tab on view. */
  page(tab: unknown = null): GuestPage {
    const page = this.pages.get(typeof tab === 'number' ? tab : this.current);
    if (!page) throw new Error('this tab was closed');
    return page;
  }

  used(byAgent = false): void {
    if (!byAgent) {
      this.usedAt = Date.now();
      this.hasKeyboard = true;
    }
    this.files.invite();
  }

  /** Whoever goes on elsewhere takes their mouse along. */
  keyboard(has: boolean): void {
    this.hasKeyboard = has;
    if (!has) this.unlock();
  }

  private unlock(): void {
    const { locked } = this;
    this.locked = null;
    if (locked) tellPage(locked, 'unlock').catch(() => {}); // it has gone
  }

  show(view: PortalView): void {
    this.place.view = view;
    if (!view.shown) this.pictures.pause();
    this.pages.get(this.current)?.show(view);
  }

  choose(tab: number): void {
    const { view } = this.place;
    if (!this.pages.has(tab) || tab === this.current) return;
    this.pages.get(this.current)?.show({ ...view, shown: false });
    this.current = tab;
    this.pages.get(tab)!.show(view);
    this.tell();
  }

  close(): void {
    if (this.ended) return;
    this.ended = true;
    this.pictures.pause();
    this.services.closed(this);
  }

  tabs(): { tab: number; url: string; title: string }[] {
    return [...this.pages].map(([tab, { url, title }]) => ({ tab, url, title }));
  }

  // ---- what its pages tell

  changed(): void {
    this.tell();
  }

  said(page: GuestPage, message: PortalSaid, context: GuestContext): void {
    const { services } = this;
    if (message.kind === 'locked') {
      this.locked = context;
      if (!this.isInUse) this.unlock();
    } else if (message.kind === 'copied') {
      if (this.wasUsed) services.copy(String(message.text), String(message.html));
    } else if (message.kind === 'print') {
      this.print(page, message, context)
        .catch((error: unknown) => services.log('[portais] a página não foi impressa:', error))
        .then(() => tellPage(context, 'printed'))
        .catch(() => {}); // it has gone
    } else if (message.kind === 'ask') {
      const answered = () => tellPage(context, 'answered', Number(message.id));
      services
        .permission(this, page, context.origin, message.permission)
        .then(answered)
        .catch(() => {}); // it has gone
    } else if (message.kind !== 'notice' || services.mayNotify(this, context.origin)) {
      const tab = [...this.pages].find(([, one]) => one === page)?.[0];
      services.send('portal:sign', { ...message, guest: this.id, tab, context: context.id });
    }
  }

  picture(page: GuestPage, picture: GuestPicture): void {
    if (page === this.pages.get(this.current) && this.place.view.shown) this.pictures.add(picture);
    else picture.drawn();
  }

  asked(page: GuestPage, dialog: GuestDialog): void {
    this.services.dialog(this, page, dialog);
  }

  moot(page: GuestPage, what: 'dialog' | 'all'): void {
    this.services.withdraw(page, what);
  }

  async wantsFiles(several: boolean): Promise<string[]> {
    return this.isInUse ? this.services.pickFiles(several) : [];
  }

  downloading(page: GuestPage, download: GuestDownload): void {
    this.files.take(download, () => this.services.mayGive(this, page));
  }

  printed(text: string): void {
    this.console.push(text.slice(0, LONGEST_LINE));
    if (this.console.length > CONSOLE_LINES) this.console.shift();
  }

  popup(): GuestPageHost | null {
    return this.ended ? null : this;
  }

  opened(page: GuestPage): void {
    if (this.ended) return page.close();
    const tab = ++this.last;
    this.pages.set(tab, page);
    if (tab === 1) {
      this.current = tab;
      page.show(this.place.view);
    } else this.choose(tab);
  }

  get isElsewhere(): boolean {
    return this.place.target.kind === 'host';
  }

  closed(page: GuestPage): void {
    this.moot(page, 'all');
    for (const [tab, one] of this.pages) if (one === page) this.pages.delete(tab);
    const next = [...this.pages.keys()].at(-1);
    if (this.ended) return;
    if (next === undefined) {
      this.services.send('portal:gone', { guest: this.id });
      return this.close();
    }
    if (!this.pages.has(this.current)) this.choose(next);
    this.tell();
  }

  /** A card has no place for the dialog of a printer, so the person gets a file of what would be printed. */
  private async print(
    page: GuestPage,
    { frame }: Extract<PortalSaid, { kind: 'print' }>,
    { origin }: GuestContext,
  ): Promise<void> {
    if (this.isPrinting) return;
    this.isPrinting = true;
    try {
      const id = randomUUID();
      const pdf = await (frame ? this.place.profile.print(origin, String(frame.html)) : page.reader.pdf());
      const data = Buffer.from(pdf, 'base64');
      await writeFile(join(this.place.arrivals, id), data, { mode: 0o600 });
      const name = String(frame?.title || page.title).slice(0, 120) || new URL(page.url).host;
      const file = { id, name: `${name}.pdf`, received: data.length, total: data.length };
      this.files.take({ ...file, state: 'done' }, () => this.services.mayGive(this, page));
    } finally {
      this.isPrinting = false;
    }
  }

  /** Who copies something may be elsewhere by the time that the page says so. */
  private get wasUsed(): boolean {
    return Date.now() - this.usedAt < USED_MS;
  }

  private get isInUse(): boolean {
    return this.hasKeyboard && this.wasUsed;
  }

  private tell(): void {
    const page = this.pages.get(this.current);
    if (!page || this.ended) return;
    const { url, title, back, forward, loading, failure } = page;
    const state: PortalState = {
      guest: this.id,
      page: { tab: this.current, url, title, back, forward, loading, failure },
      tabs: this.tabs(),
    };
    const text = JSON.stringify(state);
    if (text === this.told) return;
    this.told = text;
    this.services.send('portal:state', state);
  }
}
