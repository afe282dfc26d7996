// A browser that nobody sees, with cookies and site data of its own. It shows the web pages of the cards that share them,
// and each page is a window of it.
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import type { PortalPermission } from '../../shared/portal-bridge.ts';
import { isWebAddress } from '../../shared/web-address.ts';
import { launch, type Browser } from '../browser.ts';
import { type GuestDownload, GuestPage, type GuestPageHost } from './guest-page.ts';

/** The most pixels of a picture for each pixel of the page. */
export const SHARPEST = 2;

const SWITCHES = [
  '--headless=new',
  '--no-startup-window',
  `--force-device-scale-factor=${SHARPEST}`, // no picture can be sharper than this
  '--disable-blink-features=AutomationControlled', // a person uses it
  '--disable-back-forward-cache', // a page that comes back from there is not announced
];

const ATTACH = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };

const DESCRIPTORS: Readonly<Record<PortalPermission, readonly Protocol.Browser.PermissionDescriptor[]>> = {
  notifications: [{ name: 'notifications' }],
  geolocation: [{ name: 'geolocation' }],
  microphone: [{ name: 'microphone' }],
  camera: [{ name: 'camera' }],
  clipboard: [{ name: 'clipboard-read' }],
};

export interface GuestBrowserOptions {
  /** Holds the browser's data, so also the cookies. */
  folder: string;
  /** Where downloads arrive, each under its own id. */
  downloads: string;
  /** Runs before every page's own script. */
  script: string;
  language: string;
  /** The browser ended, also when it was told to. */
  ended(): void;
}

export class GuestBrowser {
  private readonly options: GuestBrowserOptions;
  private readonly browser: Browser;
  private readonly pages = new Map<string, GuestPage>();
  private readonly downloads = new Map<string, { page: GuestPage; download: GuestDownload }>();
  /** Who wants the pages that this process opens, by the mark in their first address. */
  private readonly wanted = new Map<string, { host: GuestPageHost; resolve(page: GuestPage): void }>();
  private readonly identity: Promise<Protocol.Emulation.SetUserAgentOverrideRequest>;
  private last = 0;
  private closing = false;

  constructor(options: GuestBrowserOptions) {
    this.options = options;
    this.browser = launch(options.folder, [...SWITCHES, `--lang=${options.language}`]);
    const { process, pipe } = this.browser;
    const main = pipe.browser;
    process.on('error', () => {}); // the pipe closes too
    pipe.closed.on(() => this.gone());
    main.on('Target.attachedToTarget', (attached) => this.attached(attached));
    main.on('Target.detachedFromTarget', ({ sessionId, targetId = '' }) => {
      pipe.forget(sessionId);
      const page = this.pages.get(targetId);
      this.pages.delete(targetId);
      page?.gone();
    });
    main.on('Browser.downloadWillBegin', ({ guid, frameId, suggestedFilename }) => {
      const page = this.pageOf(frameId);
      if (!page) return main.tell('Browser.cancelDownload', { guid });
      const download: GuestDownload = { id: guid, name: suggestedFilename, state: 'running', received: 0, total: 0 };
      this.downloads.set(guid, { page, download });
      page.host.downloading(download);
    });
    main.on('Browser.downloadProgress', ({ guid, state, receivedBytes, totalBytes }) => {
      const found = this.downloads.get(guid);
      if (!found) return;
      const next = ({ inProgress: 'running', completed: 'done', canceled: 'failed' } as const)[state];
      Object.assign(found.download, { state: next, received: receivedBytes, total: totalBytes });
      if (next !== 'running') this.downloads.delete(guid);
      found.page.host.downloading(found.download);
    });
    main.tell('Target.setAutoAttach', ATTACH);
    main.tell('Browser.setDownloadBehavior', {
      behavior: 'allowAndName',
      downloadPath: options.downloads,
      eventsEnabled: true,
    });
    this.identity = main
      .send('Browser.getVersion')
      .then(({ userAgent, product }) => identity(userAgent, product, options));
    this.identity.catch(() => {});
  }

  get isEmpty(): boolean {
    return this.pages.size === 0 && this.wanted.size === 0;
  }

  /** In a window of its own: of several pages in one, only the front one is drawn. */
  async open(host: GuestPageHost): Promise<GuestPage> {
    const address = `about:blank#${++this.last}`;
    const page = new Promise<GuestPage>((resolve) => this.wanted.set(address, { host, resolve }));
    await Promise.all([page, this.browser.pipe.browser.send('Target.createTarget', { url: address, newWindow: true })]);
    return page;
  }

  /** Null: the person has not answered yet. */
  async permit(origin: string, kind: PortalPermission, allowed: boolean | null): Promise<void> {
    const setting = allowed === null ? 'prompt' : allowed ? 'granted' : 'denied';
    const main = this.browser.pipe.browser;
    for (const permission of DESCRIPTORS[kind])
      await main.send('Browser.setPermission', { origin, permission, setting });
  }

  async cookies(): Promise<Protocol.Network.Cookie[]> {
    return (await this.browser.pipe.browser.send('Storage.getCookies')).cookies;
  }

  async addCookies(cookies: readonly Protocol.Network.Cookie[]): Promise<void> {
    // A cookie of the session has no end, which the browser gives as −1 and does not take back.
    const known = cookies.map(({ name, value, domain, path, expires, httpOnly, secure, sameSite, session }) => {
      const kept = { name, value, domain, path, httpOnly, secure, ...(sameSite && { sameSite }) };
      return session ? kept : { ...kept, expires };
    });
    await this.browser.pipe.browser.send('Storage.setCookies', { cookies: known });
  }

  /** Settles when its files may be removed. */
  async end(): Promise<void> {
    if (this.closing) return;
    this.closing = true;
    const { process, pipe } = this.browser;
    if (process.exitCode !== null || process.signalCode !== null) return;
    const ended = new Promise((resolve) => process.once('exit', resolve));
    pipe.browser.tell('Browser.close');
    const patience = setTimeout(() => process.kill(), 2000);
    await ended;
    clearTimeout(patience);
  }

  private attached({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): void {
    const { pipe } = this.browser;
    const session = pipe.session(sessionId);
    const { targetId, type, url } = targetInfo;
    const own = this.wanted.get(url);
    this.wanted.delete(url);
    const host = type === 'page' ? (own?.host ?? this.popupHost(targetInfo)) : null;
    if (!host) {
      session.tell('Runtime.runIfWaitingForDebugger');
      if (type === 'page') pipe.browser.tell('Target.closeTarget', { targetId });
      return;
    }
    const page = new GuestPage(pipe, session, targetId, this.options.script, this.identity, host);
    this.pages.set(targetId, page);
    own?.resolve(page);
    if (!own) host.opened(page);
  }

  /** A page has opened another one. Only pages of the web stay. */
  private popupHost({ openerId, url }: Protocol.Target.TargetInfo): GuestPageHost | null {
    const opener = this.pages.get(openerId ?? '') ?? [...this.pages.values()].find((page) => page.tookPopup(url));
    const allowed = url === '' || url.startsWith('about:blank') || isWebAddress(url);
    return allowed ? (opener?.host.popup() ?? null) : null;
  }

  private pageOf(frame: string): GuestPage | undefined {
    return this.pages.get(frame) ?? [...this.pages.values()].find((page) => page.hasFrame(frame)) ?? this.anyPage();
  }

  /** A download of a window that closed at once, as pop-ups for downloads do. */
  private anyPage(): GuestPage | undefined {
    return [...this.pages.values()].at(-1);
  }

  private gone(): void {
    const pages = [...this.pages.values()];
    this.pages.clear();
    for (const page of pages) page.gone();
    this.options.ended();
  }
}

/** Sites turn away browsers without a window, so pages are told what the same browser would say with one. */
function identity(
  userAgent: string,
  product: string,
  { language }: GuestBrowserOptions,
): Protocol.Emulation.SetUserAgentOverrideRequest {
  const version = product.split('/')[1] ?? '';
  const [major = ''] = version.split('.');
  const brands = [
    { brand: 'Chromium', version: major },
    { brand: 'Not)A;Brand', version: '24' },
  ];
  const platform = process.platform === 'win32' ? 'Windows' : 'Linux';
  const architecture = process.arch === 'arm64' ? 'arm' : 'x86';
  return {
    userAgent: userAgent.replace('HeadlessChrome', 'Chrome'),
    acceptLanguage: language,
    userAgentMetadata: { brands, platform, platformVersion: '', architecture, model: '', mobile: false, bitness: '64' },
  };
}
