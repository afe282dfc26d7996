// Opens windows: starts the browser, follows what opens in it, and hands each window to its owner.
import { setTimeout as pause } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import type { Badge } from '../shared/bridge.ts';
import { BRIDGED_SCRIPT, PORTS_SCRIPT } from '../shared/page-link.ts';
import { report } from '../shared/report.ts';
import { guestScreen, type GuestScreen } from './guests/laid-windows.ts';
import { leaveCommand, othersEnded } from './ahead.ts';
import { endBrowser, startBrowser, type Browser } from './browser.ts';
import type { Desktop } from './desktop.ts';
import { answerRequests, type PageRequest, type PageResponse } from './page-requests.ts';
import { ShellWindow, type WindowHost } from './window.ts';
import type { WindowSize } from './x-frame.ts';

export interface ShellOptions {
  /** The folder that holds the browser's own data, so also the pages' storage. */
  profile: string;
  /** More switches for the browser, each beginning with two dashes. */
  switches: readonly string[];
  /** The script that runs before every page's own, as text. */
  bridge: string;
  desktop: Desktop;
  serve(request: PageRequest): PageResponse | Promise<PageResponse>;
  /** Whether a frame in a page may load this address. */
  mayFrame(address: string): boolean;
}

export interface WindowOptions {
  address: string;
  width: number;
  height: number;
  /** The person makes it no smaller. */
  smallest: WindowSize;
  /** Shown until the page's first paint, as 0xRRGGBB. */
  background: number;
}

type Attached = Protocol.Target.AttachedToTargetEvent;

/** Settles when the page has shown something. The browser puts it on the window some frames later. */
const FIRST_PAINT = `new Promise((shown) => {
  const after = (frames) => (frames ? requestAnimationFrame(() => after(frames - 1)) : shown(0));
  new PerformanceObserver(() => after(4)).observe({ type: 'paint', buffered: true });
})`;

/**
 * The browser of a program that was killed may still be on its way out. A new one then leaves its window to it, and ends with one
 * of these codes.
 */
class FolderInUse extends Error {}
const IN_USE: readonly (number | null)[] = [0, 21];
const TRY_AGAIN_AFTER: readonly number[] = [300, 1000, 3000];

const ATTACH = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };

export class Shell {
  private readonly options: ShellOptions;
  private readonly windows = new Map<string, ShellWindow>();
  /** The pop-up that a window's page has just asked for. */
  private readonly asked = new Map<string, Protocol.Page.WindowOpenEvent>();
  /** The last one, which may have ended. */
  private browser: Browser | null = null;
  private background = 0;
  private quitting = false;
  /** Of the last window that a page has opened. */
  private popupSize: WindowSize | null = null;
  /** The way back for hidden windows. */
  private hidden: Promise<(() => void) | null> | null = null;

  constructor(options: ShellOptions) {
    this.options = options;
  }

  /** Opens a window of its own, and the browser with it. Only one such window is open at a time. */
  open(options: WindowOptions, host: WindowHost): Promise<ShellWindow> {
    this.background = options.background;
    const last = this.browser;
    if (!last) return othersEnded(this.options.profile).then(() => this.startFirst(options, host));
    return endBrowser(last).then(() => {
      this.ended(last);
      return this.start(options, host);
    });
  }

  private async startFirst(options: WindowOptions, host: WindowHost, tries = TRY_AGAIN_AFTER): Promise<ShellWindow> {
    try {
      return await this.start(options, host);
    } catch (error) {
      const [wait, ...more] = tries;
      if (!(error instanceof FolderInUse) || wait === undefined) throw error;
      await pause(wait);
      if (this.quitting) throw error;
      return this.startFirst(options, host, more);
    }
  }

  private start(options: WindowOptions, host: WindowHost): Promise<ShellWindow> {
    const { profile, switches, desktop, serve, mayFrame } = this.options;
    const { address, width, height, smallest } = options;
    const own = process.env.DISPLAY && !desktop.headless ? ['--ozone-platform=x11'] : [];
    // The browser begins to load the address before this process can answer. The window loads it again at once, which
    // is quicker than to begin with an empty page: that would need a process of its own.
    const [place = ''] = address.split('?'); // the same at every start
    const browser = startBrowser({ profile, width, height, address: place, switches: [...own, ...switches] });
    this.browser = browser;
    const main = browser.pipe.browser;
    answerRequests(main, {
      serve: (request, frame) => {
        const { pathname } = new URL(request.url);
        if (pathname === PORTS_SCRIPT) return this.portsScript();
        return pathname === BRIDGED_SCRIPT ? this.bridgedScript(frame) : serve(request);
      },
      mayLoad: (frame, url) => this.windows.get(frame)?.mayLoad(url) ?? mayFrame(url),
    });

    const opened = new Promise<ShellWindow>((resolve, reject) => {
      let hasWindow = false;
      main.on('Target.attachedToTarget', (attached) => {
        if (this.windows.size) return this.popup(browser, attached);
        hasWindow = true;
        const window = this.adopt(browser, attached, 'page', host);
        const loaded = window.load(address).then(() => leaveCommand(profile, browser.process));
        loaded.then(() => resolve(window), reject);
      });
      main.on('Target.detachedFromTarget', ({ sessionId, targetId = '' }) => {
        browser.pipe.forget(sessionId);
        const window = this.windows.get(targetId);
        this.windows.delete(targetId);
        window?.gone(false);
      });
      browser.process.on('error', reject).on('exit', (code) => {
        const why = 'the browser ended before its window opened';
        reject(IN_USE.includes(code) && !hasWindow ? new FolderInUse(why) : new Error(why));
      });
      browser.pipe.closed.on(() => this.ended(browser));
      main.tell('Target.setAutoAttach', ATTACH);
    });
    const scale = async () => Number(await (await opened).run('devicePixelRatio'));
    const painted = async () => {
      const window = await opened;
      return window.run(FIRST_PAINT).catch(() => window.run(FIRST_PAINT)); // the first document may have been on its way out
    };
    const colour = () => this.background;
    const popup = () => this.popupSize;
    const dress = { host: new URL(address).hostname, background: colour, smallest, popup, scale, painted };
    if (browser.process.pid) void desktop.dress(browser.process.pid, dress);
    return opened;
  }

  /** Leaves no trace of its windows on the desktop. Answers false where that cannot be done. */
  async hide(): Promise<boolean> {
    const browser = this.browser?.process.pid;
    if (browser) this.hidden ??= this.options.desktop.hide(browser);
    return (await this.hidden) !== null;
  }

  /** Hidden windows come back as they were. */
  async show(): Promise<void> {
    const back = this.hidden;
    this.hidden = null;
    (await back)?.();
  }

  async isHidden(): Promise<boolean> {
    return this.hidden !== null && (await this.hidden) !== null;
  }

  /** Pages have other colours now. */
  recolour(background: number): void {
    this.background = background;
    for (const window of this.windows.values()) window.recolour(background);
  }

  async setBadge(badge: Badge): Promise<void> {
    const browser = this.browser?.process.pid;
    if (browser) await this.options.desktop.setBadge(badge, browser);
  }

  /** Where windows of guests can lie inside this one's; null without X11. */
  async guestScreen(): Promise<GuestScreen | null> {
    const { background, browser, options } = this;
    const display = await options.desktop.display();
    const app = browser?.process.pid;
    if (!display || !app) return null;
    return guestScreen(display, app, background).catch((error: unknown) => {
      report(error);
      return null;
    });
  }

  /** Whether a window of that process is one of these. */
  owns(process: number): boolean {
    return process === this.browser?.process.pid;
  }

  /** The next window that a page opens leaves the keyboard where it is, and stands above all others; or it takes it. */
  async nextIsBar(takesKeyboard: boolean): Promise<void> {
    const browser = this.browser?.process.pid;
    if (browser) await this.options.desktop.nextIsBar(browser, takesKeyboard);
  }

  /** Closes every window without asking anybody, and the browser with them. */
  async quit(): Promise<void> {
    this.quitting = true;
    const { browser } = this;
    if (!browser) return;
    for (const window of this.windows.values()) window.destroy();
    await endBrowser(browser);
  }

  /** The pages are isolated, and take a worker only if it is too. */
  private portsScript(): PageResponse {
    const headers = { 'content-type': 'text/javascript', 'cross-origin-embedder-policy': 'require-corp' };
    return { status: 200, headers, body: `((kestRole)=>{${this.options.bridge}\n})('ports')` };
  }

  private async bridgedScript(frame: string): Promise<PageResponse> {
    await this.windows.get(frame)?.bridged();
    return { status: 200, headers: { 'content-type': 'text/javascript' } };
  }

  /** Something opened beside the first window: only what a page asked for and its owner allows stays. */
  private popup(browser: Browser, attached: Attached): void {
    const { targetId, type, url, openerId = '', openerFrameId } = attached.targetInfo;
    const request = this.asked.get(openerId);
    this.asked.delete(openerId);
    const byPage = openerFrameId === openerId; // and not by a frame in it
    const host = request && byPage && this.windows.get(openerId)?.host.popup(request.windowName, request.url);
    if (type === 'page' && host) {
      this.popupSize = host.size ?? null;
      return void this.adopt(browser, attached, 'popup', host);
    }
    browser.pipe.session(attached.sessionId).tell('Runtime.runIfWaitingForDebugger');
    const tools = url.startsWith('devtools:');
    if (type === 'page' && !tools) browser.pipe.browser.tell('Target.closeTarget', { targetId });
  }

  private adopt(
    { pipe }: Browser,
    { sessionId, targetInfo: { targetId } }: Attached,
    role: 'page' | 'popup',
    host: WindowHost,
  ): ShellWindow {
    const { bridge } = this.options;
    const session = pipe.session(sessionId);
    const look = { bridge, role, background: this.background };
    const window = new ShellWindow(pipe.browser, session, targetId, look, host);
    this.windows.set(targetId, window);
    session.on('Page.windowOpen', (request) => this.asked.set(targetId, request));
    session.on('Target.attachedToTarget', ({ sessionId: id, targetInfo }) => {
      const part = pipe.session(id);
      if (targetInfo.type === 'worker') window.adoptWorker(part, targetInfo.url);
      else window.adoptFrame(part, bridge);
      part.tell('Runtime.runIfWaitingForDebugger');
    });
    session.tell('Target.setAutoAttach', ATTACH);
    session.tell('Runtime.runIfWaitingForDebugger');
    host.opened?.(window);
    return window;
  }

  private ended(browser: Browser): void {
    if (this.browser !== browser) return;
    this.hidden = null;
    const windows = [...this.windows.values()];
    this.windows.clear();
    for (const window of windows) window.gone(true);
  }
}
