// Cookies, site data, permissions and downloads that some web pages share, and others do not. A browser whose windows show
// holds several of them; one without windows can hold only one.
import { setTimeout as pause } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import type { PortalPermission } from '../../shared/portal-bridge.ts';
import type { Disposer } from '../../shared/disposers.ts';
import { report } from '../../shared/report.ts';
import { isWebAddress } from '../../shared/web-address.ts';
import type { Session } from '../pipe.ts';
import { addCookies, readCookies, type Cookie } from './cookies.ts';
import type { GuestBrowser } from './guest-browser.ts';
import type { GuestPage, GuestPageHost } from './guest-page.ts';
import { PageReader } from './page-reader.ts';

const DESCRIPTORS: Readonly<Record<PortalPermission, readonly Protocol.Browser.PermissionDescriptor[]>> = {
  notifications: [{ name: 'notifications' }],
  geolocation: [{ name: 'geolocation' }],
  microphone: [{ name: 'microphone' }],
  camera: [{ name: 'camera' }],
  clipboard: [{ name: 'clipboard-read' }],
  downloads: [], // nothing that the browser knows of
};

export interface SitePermission {
  readonly origin: string;
  readonly kind: PortalPermission;
  readonly allowed: boolean;
}

export interface GuestProfileOptions {
  /** The name that a browser with several profiles knows it by; null: the browser has no other. */
  readonly name: string | null;
  /** Where downloads arrive, each under its own id. */
  readonly downloads: string;
  /** What the person has allowed and refused before. */
  readonly permissions: readonly SitePermission[];
  /** Cookies without an end, from when it was last open: the browser forgets them with the last window. */
  readonly logins: readonly Cookie[];
}

/** Any window of a profile, seen or not. */
export interface ProfileWindow {
  /** All that the profile has. */
  cookies(): Promise<readonly Cookie[]>;
  close(): void;
}

/** For frames that belong to no site. */
const NOWHERE = 'http://localhost/';
/** What a document shows may come late, or never. */
const PRINT_MS = 5000;
const FRONT_TRIES = 40;
const FRONT_MS = 50;

export class GuestProfile {
  readonly browser: GuestBrowser;
  private readonly options: GuestProfileOptions;
  /** The browser's own name for it, once a window has opened. */
  private context = '';
  private readonly unwanted: string[] = [];
  /** Those that no window has got yet. */
  logins: readonly Cookie[];

  constructor(browser: GuestBrowser, options: GuestProfileOptions) {
    this.browser = browser;
    this.options = options;
    this.logins = options.logins;
  }

  /** In a window of its own: of several pages in one, only the front one is drawn. */
  open(host: GuestPageHost): Promise<GuestPage> {
    return this.browser.inTurn(async () => {
      const attached = await this.openWindow();
      return this.browser.adopt(attached, host);
    });
  }

  permit(permission: SitePermission): Promise<void> {
    return this.atFront(() => this.tell(permission));
  }

  /** A window without a page, in which the profile gets these cookies. */
  openEmpty(cookies: readonly Cookie[] = []): Promise<ProfileWindow> {
    return this.inWindow(async (page, close) => {
      await addCookies(page, cookies);
      return { cookies: () => readCookies(page), close };
    });
  }

  /** A document of that site as a file for a printer, in base64. */
  print(origin: string, html: string): Promise<string> {
    const { href: url } = new URL(isWebAddress(origin) ? origin : NOWHERE);
    return this.inWindow(async (window, close) => {
      const loaded = new Promise((resolve) => window.on('Page.loadEventFired', resolve));
      const body = Buffer.from(html).toString('base64');
      const responseHeaders = [
        { name: 'content-type', value: 'text/html; charset=utf-8' },
        // No script runs, also in its frames: a question that nobody sees would hold up the file, and all windows after it.
        { name: 'content-security-policy', value: 'sandbox allow-same-origin' },
      ];
      window.on('Fetch.requestPaused', ({ requestId }) => {
        window.tell('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders, body });
      });
      try {
        window.tell('Page.enable');
        await window.send('Fetch.enable', { patterns: [{ urlPattern: url }] }); // the frames in it come as ever
        await window.send('Page.navigate', { url });
        await Promise.race([loaded, pause(PRINT_MS)]);
        return await new PageReader(window, '').pdf();
      } finally {
        close();
      }
    });
  }

  /** Several at a time: each time the profile may have to come to the front. */
  cancelDownload(guid: string): void {
    this.unwanted.push(guid);
    if (this.unwanted.length > 1) return;
    const known: string[] = [];
    const cancel = async () => {
      known.push(...this.unwanted.splice(0));
      for (const id of known) this.browser.main.tell('Browser.cancelDownload', { guid: id });
    };
    this.atFront(cancel).catch((error: unknown) => {
      this.unwanted.length = 0; // the next one tries again
      report(error);
    });
  }

  private async tell({ origin, kind, allowed }: SitePermission): Promise<void> {
    const setting = allowed ? 'granted' : 'denied';
    for (const permission of DESCRIPTORS[kind]) {
      await this.browser.main.send('Browser.setPermission', { origin, permission, setting });
    }
  }

  /** `run` speaks with the browser itself, and may be called again. */
  private atFront(run: () => Promise<void>): Promise<void> {
    const isAlone = this.options.name === null && this.context !== '';
    return isAlone ? run() : this.inWindow((page, close) => this.whileAtFront(page, run).finally(close));
  }

  /** What a page's own session is asked it answers for its profile, whichever window is at the front. */
  private inWindow<T>(run: (page: Session, close: Disposer) => Promise<T>): Promise<T> {
    const { browser } = this;
    return browser.inTurn(async () => {
      const { sessionId, targetInfo } = await this.openWindow();
      browser.letGo(sessionId);
      const { targetId } = targetInfo;
      return run(browser.page(sessionId), () => browser.main.tell('Target.closeTarget', { targetId }));
    });
  }

  /**
   * The browser itself does everything for the profile whose window came to the front last, and the person or a page may
   * bring another one there at any moment. `page`: a window of this profile.
   */
  private async whileAtFront(page: Session, run: () => Promise<unknown>): Promise<void> {
    for (let tries = 0; tries < FRONT_TRIES; tries++) {
      if (await this.isAtFront()) {
        await run();
        if (await this.isAtFront()) return;
      }
      await page.send('Page.bringToFront');
      await pause(FRONT_MS);
    }
    throw new Error('another profile stays at the front');
  }

  private async isAtFront(): Promise<boolean> {
    if (this.options.name === null) return true;
    const { defaultBrowserContextId } = await this.browser.main.send('Target.getBrowserContexts');
    return (defaultBrowserContextId ?? this.context) === this.context; // older browsers do not tell
  }

  private async openWindow(): Promise<Protocol.Target.AttachedToTargetEvent> {
    const { browser, context, options } = this;
    const attached = await browser.openWindow(options.name, context);
    const { browserContextId = '' } = attached.targetInfo;
    if (browserContextId === context) return attached;
    this.context = browserContextId; // new, or the browser had put it away
    const prepare = async (): Promise<void> => {
      const saver = await browser.saver(options.name);
      await saver.send('Browser.setDownloadBehavior', { behavior: 'allowAndName', downloadPath: options.downloads });
      for (const permission of options.permissions) await this.tell(permission).catch(() => {}); // an odd address
    };
    try {
      const page = browser.page(attached.sessionId);
      await this.whileAtFront(page, prepare);
      await addCookies(page, this.logins);
      this.logins = [];
    } catch (error) {
      this.context = ''; // the next window prepares it
      browser.letGo(attached.sessionId);
      browser.main.tell('Target.closeTarget', { targetId: attached.targetInfo.targetId });
      throw error;
    }
    return attached;
  }
}
