// A browser of its own for the web pages of cards. Each page is a window of it, which nobody sees, or which lies over its card.
import { setTimeout as pause } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import { isWebAddress } from '../../shared/web-address.ts';
import { report } from '../../shared/report.ts';
import { endBrowser, launch, openWindowOf, type Browser } from '../browser.ts';
import type { Session } from '../pipe.ts';
import { type GuestDownload, GuestPage, type GuestPageHost, MOST_SIDES } from './guest-page.ts';
import { LaidWindows, type GuestScreen, type LaidWindow } from './laid-windows.ts';

const SWITCHES = [
  '--no-startup-window',
  '--disable-blink-features=AutomationControlled', // a person uses it
  '--disable-back-forward-cache', // a page that comes back from there is not announced
];

const START_TRIES = 4;
const START_MS = 5000;
/** A page says that it opens a window, but on a busy computer the window may be there first. */
const OPENER_MS = 2000;
const OPENER_PAUSE = 20;
const FIND_TRIES = 100;
const FIND_MS = 20;
const ATTACH = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };

/** The first address of a window that this process opens, with a number behind it. */
const MARKS = { opened: 'about:blank#', started: 'data:text/html;guest=' } as const;

type Attached = Protocol.Target.AttachedToTargetEvent;

export interface GuestBrowserOptions {
  /** Holds the browser's data, so also the cookies. */
  folder: string;
  /** Runs before every page's own script. */
  script: string;
  language: string;
  /** Pixels of the screen for each pixel of a page. */
  ratio: number;
  /** How long a page that nobody sees stays awake after an agent has used it, in milliseconds. */
  linger: number;
  /** Null: its windows show nowhere. */
  screen: GuestScreen | null;
  /** The browser ended, also when it was told to. */
  ended(): void;
}

export class GuestBrowser {
  private readonly options: GuestBrowserOptions;
  private readonly browser: Browser;
  private readonly pages = new Map<string, GuestPage>();
  /** Of pop-ups, by their targets. */
  private readonly openers = new Map<string, GuestPage>();
  /** Those whose opener is still looked for. */
  private readonly strangers = new Set<string>();
  private readonly downloads = new Map<string, { page: GuestPage; download: GuestDownload }>();
  /** The windows that this process opens, by their first address. */
  private readonly wanted = new Map<string, { resolve(attached: Attached): void; reject(error: Error): void }>();
  /** By profile. */
  private readonly savers = new Map<string | null, Promise<Session>>();
  private turn: Promise<unknown> = Promise.resolve();
  private readonly identity: Promise<Protocol.Emulation.SetUserAgentOverrideRequest>;
  private readonly laid: LaidWindows | null;
  /** By the browser's own numbers. */
  private readonly windows = new Map<number, Promise<LaidWindow | null>>();
  private last = 0;
  private lastUsed: GuestPage | undefined;
  private closing = false;

  constructor(options: GuestBrowserOptions) {
    this.options = options;
    this.browser = launch(options.folder, [
      ...SWITCHES,
      options.screen ? '--ozone-platform=x11' : '--headless=new',
      `--force-device-scale-factor=${options.ratio}`,
      `--lang=${options.language}`,
    ]);
    const { process, pipe } = this.browser;
    const main = pipe.browser;
    this.laid = options.screen && new LaidWindows(options.screen, process.pid ?? 0);
    process.on('error', () => {}); // the pipe closes too
    pipe.closed.on(() => this.gone());
    main.on('Target.attachedToTarget', (attached) => this.attached(attached));
    main.on('Target.detachedFromTarget', ({ sessionId, targetId = '' }) => {
      pipe.forget(sessionId);
      const page = this.pages.get(targetId);
      this.pages.delete(targetId);
      this.strangers.delete(targetId);
      for (const [popup, opener] of this.openers) if (opener === page) this.openers.delete(popup);
      page?.gone();
    });
    main.tell('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true });
    main.on('Browser.downloadWillBegin', ({ guid, frameId, suggestedFilename }) => {
      const page = this.pageOf(frameId);
      if (!page) return main.tell('Browser.cancelDownload', { guid });
      const download: GuestDownload = { id: guid, name: suggestedFilename, state: 'running', received: 0, total: 0 };
      this.downloads.set(guid, { page, download });
      page.host.downloading(page, download);
    });
    main.on('Browser.downloadProgress', ({ guid, state, receivedBytes, totalBytes }) => {
      const found = this.downloads.get(guid);
      if (!found) return;
      const next = ({ inProgress: 'running', completed: 'done', canceled: 'failed' } as const)[state];
      Object.assign(found.download, { state: next, received: receivedBytes, total: totalBytes });
      if (next !== 'running') this.downloads.delete(guid);
      found.page.host.downloading(found.page, { ...found.download });
    });
    main.tell('Target.setAutoAttach', ATTACH);
    this.identity = main
      .send('Browser.getVersion')
      .then(({ userAgent, product }) => identity(userAgent, product, options));
    this.identity.catch(() => {});
  }

  /** Whether its pages can show by windows of their own. */
  get isLaid(): boolean {
    return this.laid !== null;
  }

  /** The browser itself. */
  get main(): Session {
    return this.browser.pipe.browser;
  }

  /** Windows come one after the other: what is asked of the browser itself counts for the last one. */
  inTurn<T>(run: () => Promise<T>): Promise<T> {
    const done = this.turn.then(run);
    this.turn = done.catch(() => {});
    return done;
  }

  /** `profile`: its name, if there are several. `context`: what the browser calls it, if it is open. The page waits. */
  async openWindow(profile: string | null, context: string): Promise<Attached> {
    await this.identity; // it runs, so that another start hands over to it
    const number = ++this.last;
    const url = MARKS.opened + number;
    const place = profile !== null && { browserContextId: context };
    const more = () => this.come(url, () => this.main.send('Target.createTarget', { url, newWindow: true, ...place }));
    if (profile === null) return more();
    // Refused unless the profile is at the front.
    return (context ? await more().catch(() => null) : null) ?? this.startWindow(profile);
  }

  /** By a second start of the program, which hands over to this one, but may get lost on a busy computer, or take long. */
  private async startWindow(profile: string): Promise<Attached> {
    const starts = new Map<string, Promise<Attached>>();
    try {
      for (let tries = 1; tries <= START_TRIES; tries++) {
        const address = `${MARKS.started}${++this.last},`;
        const started = this.come(address, async () => openWindowOf(this.options.folder, profile, address));
        started.catch(() => {}); // another one may have come
        starts.set(address, started);
        const come = await Promise.race([...starts.values(), pause(START_MS * tries, null, { ref: false })]);
        if (come) return come;
        report(new Error(`the window of ${profile} did not open`));
      }
      throw new Error('the browser opens no window');
    } finally {
      for (const address of starts.keys()) this.wanted.delete(address); // closed if they still come
    }
  }

  /** The page in this window belongs to the host from now on. */
  adopt({ sessionId, targetInfo: { targetId } }: Attached, host: GuestPageHost): GuestPage {
    const { pipe } = this.browser;
    const used = (used: GuestPage) => (this.lastUsed = used);
    const kind = { ...this.options, isLaid: this.isLaid, identity: this.identity, used };
    const page = new GuestPage(pipe, pipe.session(sessionId), targetId, kind, host);
    this.pages.set(targetId, page);
    if (this.laid) void this.lay(page).catch(report);
    return page;
  }

  page(session: string): Session {
    return this.browser.pipe.session(session);
  }

  /** Speaks with the browser about the downloads of one profile: from each session, it knows only the folder named last. */
  saver(profile: string | null): Promise<Session> {
    const known = this.savers.get(profile);
    if (known) return known;
    const saver = this.main.send('Target.attachToBrowserTarget').then(({ sessionId }) => this.page(sessionId));
    this.savers.set(profile, saver);
    return saver;
  }

  letGo(session: string): void {
    this.page(session).tell('Runtime.runIfWaitingForDebugger');
  }

  /** Settles when its files may be removed. */
  async end(): Promise<void> {
    if (this.closing) return;
    this.closing = true;
    await endBrowser(this.browser);
  }

  private come(address: string, open: () => Promise<unknown>): Promise<Attached> {
    return new Promise((resolve, reject) => {
      this.wanted.set(address, { resolve, reject });
      open().catch((error: Error) => {
        this.wanted.delete(address);
        reject(error);
      });
    });
  }

  private attached(attached: Attached): void {
    const { sessionId, targetInfo } = attached;
    const { type, url } = targetInfo;
    const own = this.wanted.get(url);
    this.wanted.delete(url);
    this.browser.pipe.session(sessionId); // it hears from now on
    if (own) return own.resolve(attached);
    if (type === 'page') void this.popup(attached).catch(report);
    else if (type === 'other') this.answerPrint(sessionId);
    else this.letGo(sessionId);
  }

  /** It waits until it has a host, and closes without one. */
  private async popup(attached: Attached): Promise<void> {
    const { sessionId, targetInfo } = attached;
    const { targetId, url } = targetInfo;
    this.strangers.add(targetId);
    let opener = this.openerOf(targetInfo);
    for (const end = performance.now() + OPENER_MS; !opener && isOfPage(url) && performance.now() < end;) {
      await pause(OPENER_PAUSE);
      opener = this.openerOf(targetInfo);
    }
    if (!this.strangers.delete(targetId)) return; // it has gone meanwhile
    const host = opener?.host.popup();
    if (host) {
      this.openers.set(targetId, opener!);
      const page = this.adopt(attached, host);
      this.lastUsed = page;
      host.opened(page);
      return page.lookWhatIsThere(); // the window of a link does not wait
    }
    this.letGo(sessionId);
    this.main.tell('Target.closeTarget', { targetId });
  }

  /** PDFs open the browser's dialog, which nobody could answer in a card. */
  private answerPrint(session: string): void {
    const dialog = this.page(session);
    dialog.on('Page.loadEventFired', () => {
      dialog.tell('Runtime.evaluate', { expression: `chrome.send('dialogClose')` });
    });
    dialog.tell('Page.enable');
    this.letGo(session);
    this.lastUsed?.keepPdf();
  }

  /** Finds the page's window on the screen, which pop-ups may share with the page that opened them. */
  private async lay(page: GuestPage): Promise<void> {
    const { windowId, bounds } = await this.main.send('Browser.getWindowForTarget', { targetId: page.target });
    const window = this.windows.get(windowId) ?? this.findWindow(windowId, bounds.width);
    this.windows.set(windowId, window);
    const found = await window;
    await page.lieIn(found);
  }

  /** By a width that no other has. It is far from the one before, so that the page can tell which of them it knows. */
  private async findWindow(windowId: number, before = 0): Promise<LaidWindow | null> {
    const own = 600 + (windowId % 1000);
    const width = Math.abs(own - before) < MOST_SIDES ? own + 1000 : own;
    for (let tries = 0; tries < FIND_TRIES; tries++, await pause(FIND_MS)) {
      await this.main.send('Browser.setWindowBounds', { windowId, bounds: { width, height: 500 } });
      const found = await this.laid!.find(Math.round(width * this.options.ratio));
      if (found) return found;
    }
    return null;
  }

  /** Of a page that another one has opened. */
  private openerOf({ openerId, url }: Protocol.Target.TargetInfo): GuestPage | undefined {
    if (!isOfPage(url)) return undefined;
    return this.pages.get(openerId ?? '') ?? [...this.pages.values()].find((page) => page.tookPopup(url));
  }

  /** Pop-ups for downloads close at once. */
  private pageOf(frame: string): GuestPage | undefined {
    return (
      this.pages.get(frame) ?? this.openers.get(frame) ?? [...this.pages.values()].find((page) => page.hasFrame(frame))
    );
  }

  private gone(): void {
    const pages = [...this.pages.values()];
    for (const { reject } of this.wanted.values()) reject(new Error('the browser has gone'));
    this.wanted.clear();
    this.laid?.stop();
    this.pages.clear();
    for (const page of pages) page.gone();
    this.options.ended();
  }
}

/** Only pages of the web stay that another page has opened. */
const isOfPage = (url: string): boolean => url === '' || url.startsWith('about:blank') || isWebAddress(url);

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
