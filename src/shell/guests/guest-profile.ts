// Cookies, site data, permissions and downloads that some web pages share, and others do not. A browser whose windows show
// holds several of them; one without windows can hold only one.
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import type { PortalPermission } from '../../shared/portal-bridge.ts';
import { report } from '../../shared/report.ts';
import type { GuestBrowser } from './guest-browser.ts';
import type { GuestPage, GuestPageHost } from './guest-page.ts';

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
}

export class GuestProfile {
  readonly browser: GuestBrowser;
  private readonly options: GuestProfileOptions;
  /** The browser's own name for it, once a window has opened. */
  private context = '';
  private readonly unwanted: string[] = [];

  constructor(browser: GuestBrowser, options: GuestProfileOptions) {
    this.browser = browser;
    this.options = options;
  }

  /** In a window of its own: of several pages in one, only the front one is drawn. */
  open(host: GuestPageHost): Promise<GuestPage> {
    return this.browser.inTurn(async () => {
      const attached = await this.openWindow();
      return this.browser.adopt(attached, host);
    });
  }

  permit(permission: SitePermission): Promise<void> {
    return this.asDefault(() => this.tell(permission));
  }

  cookies(): Promise<Protocol.Network.Cookie[]> {
    return this.asDefault(async () => (await this.browser.main.send('Storage.getCookies')).cookies);
  }

  async addCookies(cookies: readonly Protocol.Network.Cookie[]): Promise<void> {
    // A cookie of the session has no end, which the browser gives as −1 and does not take back.
    const known = cookies.map(({ name, value, domain, path, expires, httpOnly, secure, sameSite, session }) => {
      const kept = { name, value, domain, path, httpOnly, secure, ...(sameSite && { sameSite }) };
      return session ? kept : { ...kept, expires };
    });
    await this.asDefault(() => this.browser.main.send('Storage.setCookies', { cookies: known }));
  }

  /** Several at a time: each time the profile may have to come to the front. */
  cancelDownload(guid: string): void {
    this.unwanted.push(guid);
    if (this.unwanted.length > 1) return;
    const cancel = async () => {
      for (const id of this.unwanted.splice(0)) this.browser.main.tell('Browser.cancelDownload', { guid: id });
    };
    this.asDefault(cancel).catch(report);
  }

  private async tell({ origin, kind, allowed }: SitePermission): Promise<void> {
    const setting = allowed ? 'granted' : 'denied';
    for (const permission of DESCRIPTORS[kind]) {
      await this.browser.main.send('Browser.setPermission', { origin, permission, setting });
    }
  }

  /** What is sent to the browser itself it does for the profile whose window came to the front last. */
  private asDefault<T>(run: () => Promise<T>): Promise<T> {
    const { browser, context, options } = this;
    if (options.name === null && context) return run();
    return browser.inTurn(async () => {
      const { sessionId, targetInfo } = await this.openWindow();
      browser.letGo(sessionId);
      try {
        return await run();
      } finally {
        browser.main.tell('Target.closeTarget', { targetId: targetInfo.targetId });
      }
    });
  }

  private async openWindow(): Promise<Protocol.Target.AttachedToTargetEvent> {
    const { browser, context, options } = this;
    const attached = await browser.openWindow(options.name, context);
    const { browserContextId = '' } = attached.targetInfo;
    if (browserContextId === context) return attached;
    this.context = browserContextId; // new, or the browser had put it away
    await browser.main.send('Browser.setDownloadBehavior', {
      behavior: 'allowAndName',
      downloadPath: options.downloads,
      eventsEnabled: true,
    });
    for (const permission of options.permissions) await this.tell(permission).catch(() => {}); // an odd address
    return attached;
  }
}
