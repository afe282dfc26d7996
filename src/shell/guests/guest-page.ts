// One web page of a card: loading, its picture, what the person and agents do in it, and what it asks for.
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import type { PortalFound, PortalGo, PortalInput, PortalView } from '../../shared/portal-bridge.ts';
import { PORTAL_SAY, type PortalHears, type PortalSaid } from '../../shared/portal-link.ts';
import { attempt } from '../../shared/report.ts';
import { isWebAddress } from '../../shared/web-address.ts';
import type { Pipe, Session } from '../pipe.ts';
import { FarPorts } from './far-ports.ts';
import { dispatchInput } from './guest-input.ts';
import { NetworkLog } from './network-log.ts';
import { PageContexts, tellPage, type GuestContext } from './page-contexts.ts';
import { PageReader } from './page-reader.ts';
import { Screencast, type GuestPicture } from './screencast.ts';

export interface GuestDialog {
  type: Protocol.Page.DialogType;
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
  wantsFiles(several: boolean): Promise<string[]>;
  downloading(download: GuestDownload): void;
  printed(text: string): void;
  /** Who takes a page that this one opens; null refuses it. */
  popup(): GuestPageHost | null;
  opened(page: GuestPage): void;
  /** The page's own machine is not this computer. */
  readonly isElsewhere: boolean;
  /** The port of this computer that leads to a port of that machine. */
  way(host: string, port: number): Promise<number>;
  closed(page: GuestPage): void;
}

const CRASH_PAUSE = 30_000;
const ATTACH = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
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
  private readonly pipe: Pipe;
  private readonly session: Session;
  private readonly script: string;
  private readonly identity: Promise<Protocol.Emulation.SetUserAgentOverrideRequest>;
  private readonly pictures: Screencast;
  private readonly contexts = new PageContexts();
  private readonly farPorts: FarPorts | null;
  private view: PortalView | null = null;
  private popup: string | null = null;
  private crashedAt = 0;
  /** A page that is left sooner takes the script with it. */
  private prepared: Promise<unknown> | null = null;

  constructor(
    pipe: Pipe,
    session: Session,
    target: string,
    script: string,
    identity: Promise<Protocol.Emulation.SetUserAgentOverrideRequest>,
    host: GuestPageHost,
  ) {
    this.pipe = pipe;
    this.session = session;
    this.target = target;
    this.script = script;
    this.identity = identity;
    this.host = host;
    this.pictures = new Screencast(session, (picture) => host.picture(this, picture));
    this.network = new NetworkLog(session, target);
    this.reader = new PageReader(session, target);
    this.farPorts = host.isElsewhere ? new FarPorts(session, host) : null;
    this.followPage();
    this.prepare(session);
  }

  // ---- where it goes

  async go(to: PortalGo): Promise<void> {
    const { session } = this;
    if (to === 'stop') return void (await session.send('Page.stopLoading'));
    if (to === 'reload') return void (await session.send('Page.reload'));
    if (typeof to === 'object') {
      if (!isWebAddress(to.url) && to.url !== 'about:blank') throw new Error(`${to.url}: só endereços da web`);
      this.url = to.url;
      this.failure = null;
      this.loading = true;
      this.host.changed(this);
      await this.prepared;
      const { errorText } = await session.send('Page.navigate', { url: to.url });
      if (errorText && errorText !== 'net::ERR_ABORTED') this.failed(to.url, errorText);
      return;
    }
    const { currentIndex, entries } = await session.send('Page.getNavigationHistory');
    const entry = entries[currentIndex + (to === 'back' ? -1 : 1)];
    if (entry && !isBlank(entry.url)) await session.send('Page.navigateToHistoryEntry', { entryId: entry.id });
  }

  /** Ends without asking the page. */
  close(): void {
    this.pipe.browser.tell('Target.closeTarget', { targetId: this.target });
  }

  // ---- what it shows

  show(view: PortalView): void {
    const before = this.view;
    this.view = view;
    const { size, scale, phone } = view;
    const sharpness = Math.max(1, scale); // smaller pictures are made smaller afterwards: the page never learns of them
    if (
      !before ||
      before.size.w !== size.w ||
      before.size.h !== size.h ||
      before.phone !== phone ||
      changedBy(before.scale, scale)
    ) {
      this.session.tell('Emulation.setDeviceMetricsOverride', {
        width: size.w,
        height: size.h,
        deviceScaleFactor: phone ? 2 : sharpness,
        mobile: phone,
        screenWidth: size.w,
        screenHeight: size.h,
      });
    }
    if (before?.phone !== phone && (phone || before)) {
      this.session.tell('Emulation.setTouchEmulationEnabled', { enabled: phone, maxTouchPoints: phone ? 5 : 1 });
      this.session.tell('Emulation.setEmitTouchEventsForMouse', { enabled: phone, configuration: 'mobile' });
      void this.identify(this.session);
    }
    if (before?.dark !== view.dark) {
      const features = [{ name: 'prefers-color-scheme', value: view.dark ? 'dark' : 'light' }];
      this.session.tell('Emulation.setEmulatedMedia', { features });
    }
    if (view.shown && !before?.shown) this.session.tell('Page.bringToFront'); // pop-ups share a window with their page
    if (JSON.stringify(before) !== JSON.stringify(view)) this.pictures.show(view);
  }

  // ---- what is done in it

  input(input: PortalInput): Promise<void> {
    if (input.kind === 'press') this.session.tell('Page.bringToFront'); // only one page of a browser has its keyboard
    return dispatchInput(this.session, input);
  }

  /** The editing command on whatever has the page's focus. */
  async edit(command: 'copy' | 'cut' | 'paste' | 'selectAll'): Promise<void> {
    const key = { copy: 'c', cut: 'x', paste: 'v', selectAll: 'a' }[command];
    const code = key.charCodeAt(0) - 32;
    const stroke = { key, code: `Key${key.toUpperCase()}`, windowsVirtualKeyCode: code, modifiers: 2 };
    await this.session.send('Input.dispatchKeyEvent', { ...stroke, type: 'rawKeyDown', commands: [command] });
    await this.session.send('Input.dispatchKeyEvent', { ...stroke, type: 'keyUp' });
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

  gone(): void {
    this.pictures.stop();
    this.contexts.clear();
    this.host.closed(this);
  }

  private async tellMain<K extends keyof PortalHears>(name: K, ...args: Parameters<PortalHears[K]>): Promise<unknown> {
    const main = this.contexts.ofFrame(this.target);
    return main && tellPage(main, name, ...args);
  }

  /** For the page, and for each frame of it that has a process of its own. */
  private prepare(session: Session): void {
    this.contexts.follow(session, this.script);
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
      if (targetInfo.type === 'iframe') this.prepare(part);
      else part.tell('Runtime.runIfWaitingForDebugger');
    });
    session.on('Target.detachedFromTarget', ({ sessionId }) => this.pipe.forget(sessionId));
    session.tell('Page.enable');
    session.tell('Runtime.enable');
    const known = Promise.all([
      session.send('Runtime.addBinding', { name: PORTAL_SAY }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: this.script }),
    ]);
    this.prepared ??= known.catch(() => {}); // the page has gone meanwhile
    session.tell('Page.setInterceptFileChooserDialog', { enabled: true });
    session.tell('Target.setAutoAttach', ATTACH);
    this.farPorts?.follow(session);
    void this.identify(session).then(() => session.tell('Runtime.runIfWaitingForDebugger'));
  }

  private async identify(session: Session): Promise<void> {
    const identity = await this.identity.catch(() => null);
    if (!identity) return;
    const phone = this.view?.phone === true;
    const { userAgent, userAgentMetadata } = identity;
    const asPhone = phone && {
      userAgent: userAgent.replace(/\(.*?\)/, '(Linux; Android 10; K)').replace(' Safari/', ' Mobile Safari/'),
      userAgentMetadata: { ...userAgentMetadata!, platform: 'Android', mobile: true },
    };
    session.tell('Emulation.setUserAgentOverride', { ...identity, ...asPhone });
  }

  private followPage(): void {
    const { session } = this;
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return;
      if (frame.unreachableUrl) return this.failed(frame.unreachableUrl, this.network.failure);
      this.failure = null;
      this.moved(frame.url + (frame.urlFragment ?? ''));
      this.pictures.renew();
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => frameId === this.target && this.moved(url));
    session.on('Page.frameStartedLoading', ({ frameId }) => frameId === this.target && this.setLoading(true));
    session.on('Page.frameStoppedLoading', ({ frameId }) => frameId === this.target && this.setLoading(false));
    session.on('Page.windowOpen', ({ url }) => (this.popup = url));
    session.on('Page.javascriptDialogOpening', ({ type, message, defaultPrompt = '' }) => {
      const answer = (text: string | null) =>
        session.tell('Page.handleJavaScriptDialog', { accept: text !== null, ...(text && { promptText: text }) });
      this.host.asked(this, { type, message, value: defaultPrompt, answer });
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
    if (message.kind !== 'title') return this.host.said(this, message, context);
    if (context !== this.contexts.ofFrame(this.target) || message.title === this.title) return;
    this.title = String(message.title);
    this.host.changed(this);
  }

  /** Once may be the moment's fault; a page that does it again would do it for ever. */
  private crashed(): void {
    const again = Date.now() - this.crashedAt < CRASH_PAUSE;
    this.crashedAt = Date.now();
    if (again) this.failed(this.url, 'crashed');
    else this.session.tell('Page.navigate', { url: this.url });
  }

  private setLoading(loading: boolean): void {
    if (isBlank(this.url) && loading) return;
    this.loading = loading;
    this.host.changed(this);
  }

  private failed(url: string, why: string): void {
    Object.assign(this, { url, title: '', loading: false, failure: why || 'net::ERR_FAILED' });
    this.host.changed(this);
    void this.readHistory();
  }

  private moved(url: string): void {
    if (isBlank(url)) return;
    if (url !== this.url) this.title = '';
    this.url = url;
    this.host.changed(this);
    void this.readHistory();
  }

  private async readHistory(): Promise<void> {
    const history = await this.session.send('Page.getNavigationHistory').catch(() => null);
    if (!history) return;
    const { currentIndex, entries } = history;
    const first = entries.findIndex(({ url }) => !isBlank(url));
    const [back, forward] = [currentIndex > Math.max(0, first), currentIndex < entries.length - 1];
    Object.assign(this, { back, forward });
    this.host.changed(this);
  }
}

const isBlank = (url: string): boolean => url === '' || url.startsWith('about:blank');

/** Small steps of the zoom are not worth another drawing of the whole page. */
const changedBy = (before: number, now: number): boolean => Math.max(1, before) !== Math.max(1, now);

export interface GuestDownload {
  id: string;
  name: string;
  state: 'running' | 'done' | 'failed';
  received: number;
  total: number;
}
