// One web page of a card: loading, its picture, what the person and agents do in it, and what it asks for.
import { setTimeout as pause } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import {
  PORTAL_STEPS,
  type PortalFound,
  type PortalGo,
  type PortalInput,
  type PortalView,
} from '../../shared/portal-bridge.ts';
import { PORTAL_SAY, type PortalHears, type PortalSaid } from '../../shared/portal-link.ts';
import { attempt } from '../../shared/report.ts';
import { isWebAddress } from '../../shared/web-address.ts';
import type { Size } from '../../shared/frame.ts';
import type { Pipe, Session } from '../pipe.ts';
import { readCookies, type Cookie } from './cookies.ts';
import { byName, isAstray, vouchFor } from './far-pages.ts';
import { dispatchInput } from './guest-input.ts';
import { LaidPage, TWO_FRAMES } from './laid-page.ts';
import type { LaidWindow } from './laid-windows.ts';
import { machineOf, NetworkLog } from './network-log.ts';
import { PageContexts, tellPage, type GuestContext } from './page-contexts.ts';
import { PageReader } from './page-reader.ts';
import { ServerPasswords } from './passwords.ts';
import { Screencast, type GuestPicture } from './screencast.ts';

export interface GuestDialog {
  type: Protocol.Page.DialogType | 'login';
  message: string;
  value: string;
  /** Null refuses. */
  answer(text: string | null): void;
}

export interface GuestPageHost {
  /** Address, title, history or loading. */
  changed(page: GuestPage): void;
  said(page: GuestPage, message: PortalSaid, context: GuestContext): void;
  picture(page: GuestPage, picture: GuestPicture): void;
  asked(page: GuestPage, dialog: GuestDialog): void;
  /** The page no longer waits for answers: to its dialog, or to anything, for it was left. */
  moot(page: GuestPage, what: 'dialog' | 'all'): void;
  wantsFiles(several: boolean): Promise<string[]>;
  downloading(page: GuestPage, download: GuestDownload): void;
  printed(text: string): void;
  /** Who takes a page that this one opens; null refuses it. */
  popup(): GuestPageHost | null;
  opened(page: GuestPage): void;
  /** The page's own machine is not this computer. */
  readonly isElsewhere: boolean;
  closed(page: GuestPage): void;
}

const HANGS_MS = 2000;
const CRASH_PAUSE = 30_000;
const ERROR_PAGE_PAUSE = 2000;
/**
 * The browser's own warning lets the person pass, unless the site forbids it. So the browser remembers the answer: for this
 * certificate, and for all that comes from that server, also through web sockets. On a busy computer the warning shows before it
 * can pass the answer on, so it is told until it goes. To tell it once more while the page is on its way would begin anew.
 * Gives whether the warning was there: the person may have answered before.
 */
const GO_ANYWAY = `(() => {
  const link = document.querySelector('#proceed-link');
  if (!link) return false;
  link.click();
  const again = setInterval(() => link.click(), 300);
  addEventListener('beforeunload', () => clearInterval(again));
  return true;
})()`;
const WARNING_TRIES = 100;
const KEEP_PDF = `{
  const shown = document.activeElement?.contentWindow ?? window;
  if (shown.document.contentType === 'application/pdf') shown.print();
}`;
const HISTORY_TRIES = 20;
const HISTORY_MS = 50;
const BARS_TRIES = 100;
/** A browser draws less than this at the sides of a page. */
export const MOST_SIDES = 64;
const ATTACH = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };

/** What all pages of a browser share. */
export interface GuestKind {
  /** Runs before every page's own script. */
  script: string;
  /** What the browser says that it is. */
  identity: Promise<Protocol.Emulation.SetUserAgentOverrideRequest>;
  /** Pixels of the screen for each pixel of a page. */
  ratio: number;
  linger: number;
  /** Its windows lie over the cards. */
  isLaid: boolean;
  /** Somebody has pressed something in the page. */
  used(page: GuestPage): void;
}

export class GuestPage {
  readonly target: string;
  readonly host: GuestPageHost;
  url = '';
  title = '';
  loading = false;
  failure: string | null = null;
  back = false;
  forward = false;
  readonly network: NetworkLog;
  readonly reader: PageReader;
  /** Of a page of a server: its workers and the frames of other sites, which tell themselves what they ask for. */
  private readonly parts = new Map<string, { network: NetworkLog; url(): string }>();
  private readonly pipe: Pipe;
  private readonly session: Session;
  private readonly kind: GuestKind;
  private readonly pictures: Screencast;
  private readonly contexts = new PageContexts();
  private readonly passwords: ServerPasswords;
  private view: PortalView | null = null;
  private isLaid: boolean;
  private laid: LaidPage | null = null;
  private metrics = '';
  /** Until the button is let go, the browser takes the mouse in the page's own measures. */
  private isDragging = false;
  private scale = 1;
  private popup: string | null = null;
  /** Of the last address that was wanted. */
  private turn = 0;
  /** The address of the document that is there, whatever is on its way. */
  private shown = '';
  /** Why there is none: the browser shows a page of its own, which is hidden. */
  private missed: string | null = null;
  /** The address for which this computer answered in place of the page's own machine. */
  private astray: string | null = null;
  /** It stands still until its dialog is answered. */
  private isAsking = false;
  private crashedAt = -Infinity;
  /** Addresses that the browser was told, and is still on its way to. */
  private unanswered = 0;
  /** A page that is left sooner takes the script with it. */
  private prepared: Promise<unknown> | null = null;

  constructor(pipe: Pipe, session: Session, target: string, kind: GuestKind, host: GuestPageHost) {
    this.pipe = pipe;
    this.session = session;
    this.target = target;
    this.kind = kind;
    this.isLaid = kind.isLaid;
    this.host = host;
    this.pictures = new Screencast(session, kind.ratio, (picture) => host.picture(this, picture));
    this.network = new NetworkLog(session, target);
    this.reader = new PageReader(session, target);
    if (host.isElsewhere) this.followFar();
    this.passwords = new ServerPasswords(session, (server, answer) => {
      host.asked(this, { type: 'login', message: server, value: '', answer });
    });
    this.followPage();
    this.prepare(session);
  }

  // ---- where it goes

  async go(to: PortalGo): Promise<void> {
    const { session } = this;
    await this.free();
    if (to === 'stop') {
      await this.prepared; // as what it stops
      return void (await session.send('Page.stopLoading'));
    }
    if (to === 'reload' || to === 'anew')
      return void (await session.send('Page.reload', { ignoreCache: to === 'anew' }));
    if (to === 'anyway') return this.goAnyway();
    if (typeof to === 'object') return this.open(this.host.isElsewhere ? byName(to.url) : to.url);
    const { currentIndex, entries } = await this.history();
    const entry = entries[currentIndex + (to === 'back' ? -1 : 1)];
    if (entry && !isBlank(entry.url)) await session.send('Page.navigateToHistoryEntry', { entryId: entry.id });
  }

  /** A page that computes without end would never be left. Once the next one is on its way, it hears nothing. */
  private async free(): Promise<void> {
    if (this.isAsking || this.missed !== null || isBlank(this.shown) || (await this.answers())) return;
    this.session.tell('Runtime.terminateExecution');
    await this.answers(); // the order holds until a microtask has run: else it may end a script of the next page
  }

  private async answers(): Promise<boolean> {
    const answer = this.session.send('Runtime.evaluate', { expression: 'queueMicrotask(() => {})' }).catch(() => {}); // it has gone
    return Promise.race([answer.then(() => true), pause(HANGS_MS, false, { ref: false })]);
  }

  private async goAnyway(): Promise<void> {
    for (let tries = 0; tries < WARNING_TRIES && this.failure !== null; tries++) {
      if (await this.reader.run(GO_ANYWAY).catch(() => false)) return;
      await pause(HISTORY_MS);
    }
  }

  private async open(url: string): Promise<void> {
    if (!isWebAddress(url) && url !== 'about:blank') throw new Error(`${url}: not an address of the web`);
    const turn = ++this.turn;
    this.url = url;
    this.failure = null;
    this.loading = true;
    this.host.changed(this);
    await this.prepared;
    this.unanswered++;
    const answer = await this.session.send('Page.navigate', { url }).finally(() => this.unanswered--);
    const { errorText, loaderId } = answer;
    if (errorText && !/ABORTED|INVALID_AUTH/.test(errorText)) {
      const isMissed = this.failure !== null || (await this.errorPage());
      if (isMissed && this.url === url && this.turn === turn) this.failed(url, errorText);
    }
    // Without a loader it was on its way there already, and goes on.
    if (errorText === 'net::ERR_ABORTED' && loaderId && this.unanswered === 0) await this.stayed(url);
  }

  /** All that its profile has. */
  cookies(): Promise<readonly Cookie[]> {
    return readCookies(this.session);
  }

  /** Ends without asking the page. */
  close(): void {
    this.pipe.browser.tell('Target.closeTarget', { targetId: this.target });
  }

  // ---- what it shows

  show(view: PortalView): void {
    const before = this.view;
    this.view = view;
    const { phone } = view;
    if (!this.isLaid) this.resize(view, 0);
    if (before?.phone !== phone && (phone || before)) {
      this.session.tell('Emulation.setTouchEmulationEnabled', { enabled: phone, maxTouchPoints: phone ? 5 : 1 });
      this.session.tell('Emulation.setEmitTouchEventsForMouse', { enabled: phone, configuration: 'mobile' });
      const isNew = this.identify(this.session);
      // The page has been made for the other device.
      if (before && !isBlank(this.url)) void isNew.then(() => this.session.tell('Page.reload'));
    }
    if (before?.dark !== view.dark) {
      const features = [{ name: 'prefers-color-scheme', value: view.dark ? 'dark' : 'light' }];
      this.session.tell('Emulation.setEmulatedMedia', { features });
    }
    if (view.shown && !before?.shown) this.session.tell('Page.bringToFront'); // pop-ups share a window with their page
    if (JSON.stringify(before) === JSON.stringify(view)) return;
    if (this.isLaid) this.laid?.show(view);
    else this.pictures.show(view, view.shown ? 'all' : 'none');
  }

  /** From now on the page's own window can show it. Null: it was not found, and pictures do. */
  async lieIn(window: LaidWindow | null): Promise<void> {
    const bars = window && (await this.bars());
    if (!bars) {
      this.isLaid = false;
      if (this.view) this.show({ ...this.view, place: null });
      return;
    }
    const { kind, pictures, session } = this;
    this.laid = new LaidPage({
      ...{ bars, session, window, pictures, linger: kind.linger },
      ratio: kind.ratio,
      resize: (next, scale) => this.resize(next, scale / kind.ratio),
    });
    if (this.view) this.laid.show(this.view);
  }

  /**
   * What the browser draws around the page, in pixels of the screen. Its window has just been resized, and on a busy
   * computer the page hears of that much later: until then the two differ by more than any frame. Null: it never did.
   */
  private async bars(): Promise<Size | null> {
    const { ratio } = this.kind;
    const expression = `${TWO_FRAMES}.then(() => [outerWidth - innerWidth, outerHeight - innerHeight])`;
    for (let tries = 0; tries < BARS_TRIES; tries++) {
      const asked = this.session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
      const answer = await asked.catch(() => null); // the page was just left for another
      const [w = -1, h = -1] = (answer?.result.value ?? []) as number[];
      if (w >= 0 && w < MOST_SIDES && h >= 0) return { w: w * ratio, h: h * ratio };
    }
    return null;
  }

  /** `scale`: how much larger than the page its window is; 0: the page has no window that anybody sees. */
  private resize({ size, phone }: PortalView, scale: number): boolean {
    const metrics: Protocol.Emulation.SetDeviceMetricsOverrideRequest = {
      width: size.w,
      height: size.h,
      deviceScaleFactor: phone ? 2 : 0,
      mobile: phone,
      screenWidth: size.w,
      screenHeight: size.h,
      ...(scale > 0 && { scale, dontSetVisibleSize: true }),
    };
    const key = JSON.stringify(metrics);
    if (key === this.metrics) return false;
    this.session.tell('Emulation.setDeviceMetricsOverride', metrics);
    this.metrics = key;
    this.scale = scale || 1;
    return true;
  }

  // ---- what is done in it

  /** For agents, who also use pages that nobody sees. */
  wake(): void {
    this.laid?.use();
  }

  input(input: PortalInput): Promise<void> {
    this.wake();
    if (input.kind === 'press' && !this.laid) this.session.tell('Page.bringToFront'); // only one page of a browser has its keyboard
    if (input.kind === 'press') this.isDragging = false;
    if (input.kind === 'press' || input.kind === 'keyDown') this.kind.used(this);
    const dispatched = dispatchInput(this.session, input, this.isDragging ? 1 : this.scale);
    if (input.kind === 'release') this.isDragging = false;
    return dispatched;
  }

  /** The editing command on whatever has the page's focus. */
  async edit(command: 'copy' | 'cut' | 'paste' | 'selectAll'): Promise<void> {
    const key = { copy: 'c', cut: 'x', paste: 'v', selectAll: 'a' }[command];
    const code = key.charCodeAt(0) - 32;
    const stroke = { key, code: `Key${key.toUpperCase()}`, windowsVirtualKeyCode: code, modifiers: 2 };
    await this.session.send('Input.dispatchKeyEvent', { ...stroke, type: 'rawKeyDown', commands: [command] });
    await this.session.send('Input.dispatchKeyEvent', { ...stroke, type: 'keyUp' });
  }

  /** Gives the person the PDF that they see in the page, or in its frame. */
  keepPdf(): void {
    this.reader.run(KEEP_PDF).catch(() => {}); // it has gone, or the frame is another site's
  }

  /** Puts the text where the page's own paste finds it. */
  async hold(text: string): Promise<void> {
    await this.tellMain('hold', text);
  }

  async find(text: string, forward: boolean, fresh: boolean): Promise<PortalFound> {
    return ((await this.tellMain('find', text, forward, fresh)) as PortalFound | undefined) ?? { index: 0, count: 0 };
  }

  context(id: number): GuestContext | undefined {
    return this.contexts.find(id);
  }

  /** The machine from which it comes. */
  get place(): string {
    return machineOf(this.url);
  }

  /** The page itself is on its way from there. */
  comesFrom(host: string): boolean {
    return this.network.comesFrom(host);
  }

  /** The machines from which those come that wait for that one: the page itself, its frames and workers. */
  askers(host: string): string[] {
    const all = [{ network: this.network, url: () => this.url }, ...this.parts.values()];
    return all.filter(({ network }) => network.waitsFor(host)).map(({ url }) => machineOf(url()));
  }

  // ---- for the browser

  hasFrame(id: string): boolean {
    return this.contexts.hasFrame(id);
  }

  /** The page asked for a window of this address. */
  tookPopup(url: string): boolean {
    const took = this.popup === url;
    if (took) this.popup = null;
    return took;
  }

  /** What has happened before this process heard of the page. */
  async lookWhatIsThere(): Promise<void> {
    const look = 'document.readyState === "complete" ? location.href : ""';
    const url = String(await this.reader.run(look, true).catch(() => '')); // it was left
    if (!isWebAddress(url)) return;
    if (isBlank(this.shown)) this.arrived(url);
    this.setLoading(false);
  }

  gone(): void {
    this.pictures.stop();
    this.laid?.stop();
    this.laid = null;
    this.contexts.clear();
    this.host.closed(this);
  }

  private async tellMain<K extends keyof PortalHears>(name: K, ...args: Parameters<PortalHears[K]>): Promise<unknown> {
    const main = this.contexts.ofFrame(this.target);
    return main && tellPage(main, name, ...args);
  }

  /** For the page, and for each frame of it that has a process of its own. */
  private prepare(session: Session): void {
    this.contexts.follow(session, this.kind.script);
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const context = this.contexts.find(executionContextId, session);
      if (name !== PORTAL_SAY || !context) return;
      attempt(() => this.said(JSON.parse(payload) as PortalSaid, context));
    });
    session.on('Page.fileChooserOpened', ({ mode, backendNodeId }) => {
      const pick = this.host.wantsFiles(mode === 'selectMultiple');
      pick
        .then((files) => session.send('DOM.setFileInputFiles', { files, backendNodeId: backendNodeId! }))
        .catch(() => {}); // the page has gone meanwhile
    });
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const part = this.pipe.session(sessionId);
      if (this.host.isElsewhere) {
        const url = () => this.contexts.ofFrame(targetInfo.targetId)?.origin ?? targetInfo.url;
        this.parts.set(sessionId, { network: new NetworkLog(part, ''), url });
      }
      if (targetInfo.type === 'iframe') this.prepare(part);
      else part.tell('Runtime.runIfWaitingForDebugger');
    });
    session.on('Target.detachedFromTarget', ({ sessionId }) => {
      this.parts.delete(sessionId);
      this.pipe.forget(sessionId);
    });
    session.tell('Page.enable');
    session.tell('Runtime.enable');
    const known = Promise.all([
      session.send('Runtime.addBinding', { name: PORTAL_SAY }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: this.kind.script }),
    ]);
    this.prepared ??= known.catch(() => {}); // the page has gone meanwhile
    session.tell('Page.setInterceptFileChooserDialog', { enabled: true });
    session.tell('Target.setAutoAttach', ATTACH);
    void this.identify(session).then(() => session.tell('Runtime.runIfWaitingForDebugger'));
  }

  private async identify(session: Session): Promise<void> {
    const identity = await this.kind.identity.catch(() => null);
    if (!identity) return;
    const phone = this.view?.phone === true;
    const { userAgent, userAgentMetadata } = identity;
    const asPhone = phone && {
      userAgent: userAgent.replace(/\(.*?\)/, '(Linux; Android 10; K)').replace(' Safari/', ' Mobile Safari/'),
      userAgentMetadata: { ...userAgentMetadata!, platform: 'Android', mobile: true },
    };
    session.tell('Emulation.setUserAgentOverride', { ...identity, ...asPhone });
  }

  private followFar(): void {
    const { session, target } = this;
    vouchFor(session, target);
    session.on('Network.responseReceived', ({ frameId, response, type }) => {
      if (type !== 'Document' || frameId !== target) return;
      this.astray = isAstray(response) ? response.url : null;
      if (this.astray) session.tell('Page.navigate', { url: 'about:blank' });
    });
  }

  private followPage(): void {
    const { session } = this;
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return;
      if (!frame.unreachableUrl && this.astray) return this.failed(this.astray, 'astray');
      if (!frame.unreachableUrl) return this.arrived(frame.url + (frame.urlFragment ?? ''));
      this.shown = frame.unreachableUrl;
      this.failed(frame.unreachableUrl, this.network.failure);
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => frameId === this.target && this.moved(url));
    session.on('Page.frameStartedLoading', ({ frameId }) => frameId === this.target && this.setLoading(true));
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId !== this.target) return;
      // Either the empty page that each window begins with, or the news of the next one comes late or never.
      if (isBlank(this.shown)) void this.lookWhatIsThere();
      else this.setLoading(false);
    });
    session.on('Page.windowOpen', ({ url }) => (this.popup = url));
    session.on('Page.frameRequestedNavigation', ({ disposition }) => {
      // A link that was pressed with Ctrl or Shift. Its window does not know its address yet, nor where it comes from.
      if (disposition === 'newTab' || disposition === 'newWindow') this.popup = '';
    });
    session.on('Page.javascriptDialogOpening', ({ type, message, defaultPrompt = '' }) => {
      this.isAsking = true;
      this.laid?.ask(true);
      const answer = (text: string | null) =>
        session.tell('Page.handleJavaScriptDialog', { accept: text !== null, ...(text && { promptText: text }) });
      this.host.asked(this, { type, message, value: defaultPrompt, answer });
    });
    session.on('Page.javascriptDialogClosed', () => {
      this.isAsking = false;
      this.laid?.ask(false);
      this.host.moot(this, 'dialog');
    });
    session.on('Runtime.consoleAPICalled', ({ args }) => {
      this.host.printed(args.map((part) => part.description ?? String(part.value ?? part.type)).join(' '));
    });
    session.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception } }) => {
      this.host.printed(exception?.description ?? text);
    });
    session.on('Inspector.targetCrashed', () => this.crashed());
    session.tell('Inspector.enable');
  }

  private said(message: PortalSaid, context: GuestContext): void {
    if (message.kind === 'drag') {
      this.isDragging = true;
      return;
    }
    if (message.kind === 'go') {
      if (PORTAL_STEPS.includes(message.to)) this.go(message.to).catch(() => {}); // it was left
      return;
    }
    if (message.kind !== 'title') return this.host.said(this, message, context);
    if (context !== this.contexts.ofFrame(this.target) || message.title === this.title) return;
    this.title = String(message.title);
    this.host.changed(this);
  }

  /** Once may be the moment's fault; a page that does it again would do it for ever. */
  private crashed(): void {
    const again = performance.now() - this.crashedAt < CRASH_PAUSE;
    this.crashedAt = performance.now();
    if (again) this.failed(this.url, 'crashed');
    else this.session.tell('Page.navigate', { url: this.url });
  }

  private arrived(url: string): void {
    this.shown = url;
    if (!isBlank(url)) this.host.moot(this, 'all');
    this.failure = this.missed = null;
    this.moved(url);
    this.pictures.renew();
  }

  private setLoading(loading: boolean): void {
    if (isBlank(this.url) && loading) return;
    this.loading = loading;
    this.host.changed(this);
  }

  /**
   * The browser tells what failed a moment before its own page about it is there, and takes no orders until then. False: the
   * page itself has come meanwhile.
   */
  private errorPage(): Promise<boolean> {
    return new Promise((resolve) => {
      const there = (isMissed: boolean) => {
        clearTimeout(late);
        stop();
        resolve(isMissed);
      };
      const late = setTimeout(there, ERROR_PAGE_PAUSE, true);
      const stop = this.session.on('Page.frameNavigated', ({ frame }) => {
        if (!frame.parentId) there(frame.unreachableUrl !== undefined);
      });
    });
  }

  /** The address gave a file, or nothing: the page that was there still shows. */
  private async stayed(url: string): Promise<void> {
    const { currentIndex, entries } = await this.history();
    const shown = entries[currentIndex]?.url ?? '';
    if (this.url !== url) return;
    Object.assign(this, { url: isBlank(shown) ? url : shown, loading: false, failure: this.missed });
    this.host.changed(this);
  }

  private failed(url: string, why: string): void {
    if (/INVALID_AUTH_CREDENTIALS/.test(why) && this.passwords.refused(url)) {
      return this.session.tell('Page.navigate', { url });
    }
    this.host.moot(this, 'all');
    this.failure = this.missed = why || 'net::ERR_FAILED';
    Object.assign(this, { url, title: '', loading: false });
    this.host.changed(this);
    void this.readHistory();
  }

  private moved(url: string): void {
    if (isBlank(url)) return;
    this.url = url;
    this.host.changed(this);
    void this.readHistory();
  }

  /** While one page takes the place of another, the browser has no answer. */
  private async history(): Promise<Protocol.Page.GetNavigationHistoryResponse> {
    for (let tries = 1; ; tries++) {
      try {
        return await this.session.send('Page.getNavigationHistory');
      } catch (error) {
        if (tries === HISTORY_TRIES) throw error;
      }
      await pause(HISTORY_MS);
    }
  }

  private async readHistory(): Promise<void> {
    const history = await this.history().catch(() => null); // it has gone
    if (!history) return;
    const { currentIndex, entries } = history;
    const first = entries.findIndex(({ url }) => !isBlank(url));
    const [back, forward] = [currentIndex > Math.max(0, first), currentIndex < entries.length - 1];
    Object.assign(this, { back, forward });
    this.host.changed(this);
  }
}

const isBlank = (url: string): boolean => url === '' || /^(about:blank|data:text\/html;guest=)/.test(url);

export interface GuestDownload {
  id: string;
  name: string;
  state: 'running' | 'done' | 'failed';
  received: number;
  total: number;
}
