// Cookies and site data of the portals: a folder for each card, and for each named profile. Whoever shares one shares a
// profile of a browser. Where the browser's windows show, one browser holds all profiles; elsewhere each has its own.
//
//   portals/NAME/Default    what the browser keeps for that profile, whichever browser it is
//   portals/NAME@SERVER     the same for pages of that server: whatever these ask of `localhost` goes there
//   portals/NAME/downloads  what has not arrived yet
//   portals/browser         the common browser's own things, with links to the profiles; new at each start
import { existsSync, mkdirSync, readdirSync, rmSync, symlinkSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { report } from '../../shared/report.ts';
import { isLoopback } from '../../shared/web-address.ts';
import {
  GuestBrowser,
  GuestProfile,
  preparePerson,
  type Cookie,
  type GuestScreen,
  type ProfileWindow,
} from '../../shell/index.ts';
import type { PortalPermissions } from './permissions.ts';

export interface StoragesOptions {
  folder: string;
  script(): string;
  language(): string;
  permissions: PortalPermissions;
  /** Null: pages show by pictures only. */
  screen(): Promise<GuestScreen | null>;
  linger: number;
  /** The port of this computer to which pages of the server turn for everything, until `leave`. */
  layWay(storage: string, alias: string): Promise<number>;
  leave(storage: string): void;
}

interface Open {
  profile: GuestProfile;
  users: number;
}

const COMMON = 'browser';
/** The browser puts a profile away some time after its last window. */
const PUT_AWAY_MS = 2000;
const ANSWER_MS = 1000;

/** Whether it is that storage, or what pages of a server have in its place. */
export const isPartOf = (name: string, whole: string): boolean => name === whole || name.startsWith(`${whole}@`);

function serverOf(name: string): string | null {
  const [, server] = name.split('@');
  return server === undefined ? null : decodeURIComponent(server);
}

export class Storages {
  /** Pixels of the screen for each pixel of a page, for browsers that start from now on. */
  ratio = 1;
  private readonly options: StoragesOptions;
  private readonly open = new Map<string, Open>();
  /** By the name of their folder. */
  private readonly browsers = new Map<string, GuestBrowser>();
  /**
   * Many logins last until the browser closes, which for the person is this program. A profile forgets them with its last
   * window, so they wait here for its next one. They are never written.
   */
  private readonly logins = new Map<string, readonly Cookie[]>();
  /** What has to end before the same folder is used again. */
  private readonly busy = new Map<string, Promise<void>>();

  constructor(options: StoragesOptions) {
    this.options = options;
  }

  get names(): string[] {
    return [...this.open.keys()];
  }

  /** The cards and profiles that have something on the disk and are not in use, by their folders. */
  get idle(): Map<string, string> {
    const found = this.stored.flatMap((name) => {
      const id = /^(?:portal|profile)-([^@]+)/.exec(name)?.[1];
      return id && !this.open.has(name) ? [[name, id] as const] : [];
    });
    return new Map(found);
  }

  /** For as long as the caller does not release it. */
  async use(name: string): Promise<GuestProfile> {
    const screen = await this.options.screen();
    const home = screen ? COMMON : name;
    const busy = (): Promise<void> | undefined => this.busy.get(name) ?? this.busy.get(home);
    let before: Open | undefined;
    let way: number | null;
    do {
      while (busy()) await busy();
      before = this.open.get(name);
      await this.takeLogins(name);
      way = await this.layWay(name);
    } while (busy() || this.open.get(name) !== before); // its last page may have closed meanwhile, and the way with it
    const open = this.open.get(name) ?? { profile: this.start(name, home, screen, way), users: 0 };
    this.open.set(name, open);
    open.users++;
    return open.profile;
  }

  /** `windows`: those that the caller had of it, which close. */
  release(name: string, profile: GuestProfile, windows: readonly ProfileWindow[]): void {
    const open = this.open.get(name);
    if (open?.profile !== profile || --open.users > 0) return windows.forEach((window) => window.close());
    this.keepBusy(name, this.putAway(name, profile, windows)).catch(report);
  }

  downloads(name: string): string {
    return join(this.options.folder, name, 'downloads');
  }

  /** Erases cookies and site data. Portals that still show them have been closed. */
  async forget(name: string): Promise<void> {
    while (this.busy.has(name)) await this.busy.get(name);
    this.logins.delete(name);
    this.options.permissions.forget(name);
    await this.keepBusy(name, this.remove(name));
  }

  /** All that the storage has, after it was given `more`. */
  async cookies(name: string, more: readonly Cookie[] = []): Promise<readonly Cookie[]> {
    const profile = await this.use(name);
    const windows: ProfileWindow[] = [];
    try {
      const window = await profile.openEmpty(more);
      windows.push(window);
      return await window.cookies();
    } finally {
      this.release(name, profile, windows);
    }
  }

  async copyAll(from: string, to: string): Promise<void> {
    for (const name of this.partsOf(from)) {
      const copy = async () => this.cookies(to + name.slice(from.length), await this.cookies(name));
      await copy().catch(report); // that server may have gone
    }
  }

  async forgetAll(name: string): Promise<void> {
    for (const part of this.partsOf(name)) await this.forget(part);
  }

  /** The engine that had laid them has gone. */
  layWays(): void {
    for (const name of this.names) this.layWay(name).catch(report);
  }

  /** `closeAll`: the pages that are open. Browsers without any end sooner. */
  async end(closeAll: () => void): Promise<void> {
    this.open.clear();
    closeAll();
    for (const [home, browser] of this.browsers) this.endBrowser(home, browser);
    await Promise.all(this.busy.values());
  }

  private async putAway(name: string, profile: GuestProfile, windows: readonly ProfileWindow[]): Promise<void> {
    const { browser, logins } = profile;
    const late = pause(ANSWER_MS, [], { ref: false }); // a browser that hangs is ended all the same
    const cookies = windows[0] ? await Promise.race([windows[0].cookies(), late]).catch(() => []) : logins;
    this.logins.set(
      name,
      cookies.filter(({ session }) => session),
    );
    for (const window of windows) window.close();
    this.open.delete(name);
    if (serverOf(name) !== null) this.options.leave(name);
    this.options.permissions.ended(name);
    if ([...this.open.values()].some((other) => other.profile.browser === browser)) return;
    for (const [home, one] of this.browsers) if (one === browser) this.endBrowser(home, one);
  }

  private async remove(name: string): Promise<void> {
    if (this.browsers.has(COMMON)) await pause(PUT_AWAY_MS);
    await this.busy.get(COMMON);
    const { folder } = this.options;
    rmSync(join(folder, COMMON, name), { force: true });
    await rm(join(folder, name), { recursive: true, force: true, maxRetries: 5 }); // `rmSync` leaves what comes meanwhile
  }

  private get stored(): string[] {
    const { folder } = this.options;
    return existsSync(folder) ? readdirSync(folder) : [];
  }

  private partsOf(whole: string): string[] {
    return this.stored.filter((name) => isPartOf(name, whole));
  }

  private async layWay(name: string): Promise<number | null> {
    const server = serverOf(name);
    return server === null ? null : this.options.layWay(name, server);
  }

  /** Pages of a server begin with the logins that there are elsewhere. */
  private async takeLogins(name: string): Promise<void> {
    const [whole = ''] = name.split('@');
    const { stored } = this;
    if (stored.includes(name) || !stored.includes(whole)) return;
    const cookies = await this.cookies(whole);
    this.logins.set(
      name,
      cookies.filter(({ domain }) => !isLoopback(domain)),
    );
  }

  private start(name: string, home: string, screen: GuestScreen | null, way: number | null): GuestProfile {
    const { folder, permissions } = this.options;
    const downloads = this.downloads(name);
    rmSync(downloads, { recursive: true, force: true }); // what never became whole
    mkdirSync(downloads, { recursive: true, mode: 0o700 });
    preparePerson(join(folder, name, 'Default'), way);
    const browser = this.browsers.get(home) ?? this.startBrowser(home, screen);
    if (home === COMMON) {
      const link = join(folder, COMMON, name);
      rmSync(link, { force: true });
      symlinkSync(join('..', name, 'Default'), link);
    }
    const logins = this.logins.get(name) ?? [];
    this.logins.delete(name);
    const own = { name: home === COMMON ? name : null, downloads, permissions: permissions.all(name), logins };
    return new GuestProfile(browser, own);
  }

  private startBrowser(home: string, screen: GuestScreen | null): GuestBrowser {
    const { folder, script, language, linger } = this.options;
    if (home === COMMON) rmSync(join(folder, COMMON), { recursive: true, force: true, maxRetries: 5 });
    const browser = new GuestBrowser({
      folder: join(folder, home),
      script: script(),
      language: language(),
      ratio: this.ratio,
      linger,
      screen,
      ended: () => {
        if (this.browsers.get(home) === browser) this.browsers.delete(home);
        for (const [name, { profile }] of this.open) if (profile.browser === browser) this.open.delete(name);
      },
    });
    this.browsers.set(home, browser);
    return browser;
  }

  private endBrowser(home: string, browser: GuestBrowser): void {
    this.browsers.delete(home);
    this.keepBusy(home, browser.end()).catch(() => {});
  }

  private keepBusy(name: string, work: Promise<void>): Promise<void> {
    const done = work.finally(() => this.busy.get(name) === settled && this.busy.delete(name));
    const settled = done.catch(() => {});
    this.busy.set(name, settled);
    return done;
  }
}
