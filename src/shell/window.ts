// A window and the page in it.
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import type { EditCommand } from '../shared/bridge.ts';
import { Disposers } from '../shared/disposers.ts';
import type { KeyStroke } from '../shared/key-stroke.ts';
import type { KeyAction, KeymapState } from '../shared/keymap.ts';
import { report } from '../shared/report.ts';
import { dispatchInput } from './guests/guest-input.ts';
import { Places, type PageEvents, type PageRole, type Place } from './page.ts';
import type { Session } from './pipe.ts';
import type { WindowSize } from './x-frame.ts';

/** Who speaks: a window's own page (`place.main`), a frame in it, or a script that the shell put beside them. */
export interface Sender {
  readonly window: ShellWindow;
  readonly place: Place;
}

/** What the window asks of its owner. */
export interface WindowHost {
  /** The fixed size of a second window. */
  readonly size?: WindowSize;
  ask(sender: Sender, channel: string, args: unknown[]): unknown;
  tell(sender: Sender, channel: string, args: unknown[]): void;
  /** A key that the page did not act on itself: it came from a frame, or is the main process's own. */
  key(action: KeyAction): void;
  /** The page wants a second window, which it fills itself. Null refuses it. */
  popup(name: string, address: string): WindowHost | null;
  opened?(window: ShellWindow): void;
  /** The person wants to close the window: it stays unless the owner destroys it. */
  closeRequested?(): void;
  /** The page's messages of the levels `error` and `warning`. */
  complained(level: string, message: string): void;
  /** The page's process has ended; the window shows nothing until it loads again. */
  crashed?(): void;
  stateChanged?(): void;
  /** `lost`: nobody closed it, the browser ended. */
  closed?(lost: boolean): void;
}

type Bounds = Protocol.Browser.Bounds;
type WindowState = NonNullable<Bounds['windowState']>;

const CHOOSE_FILES = `new Promise((done) => {
  const input = Object.assign(document.createElement('input'), { type: 'file', multiple: MULTIPLE });
  input.onchange = input.oncancel = () => done([...input.files]);
  input.click();
})`;

export interface PageLook {
  bridge: string;
  role: PageRole;
  /** Behind the page, as 0xRRGGBB. */
  background: number;
}

export class ShellWindow {
  readonly target: string;
  readonly host: WindowHost;
  focused = false;
  closed = false;
  private readonly browser: Session;
  private readonly session: Session;
  private readonly places: Places;
  private readonly owned = new Disposers();
  private windowId: Promise<number>;
  private address = '';
  private leaving = false;
  /** Scripts under way for which the page has the focus, whatever the desktop says. */
  private pretending = 0;
  /** What the browser lets the page do. It refuses the rest and asks the person nothing. */
  private readonly permissions = new Set<Protocol.Browser.PermissionType>();
  private navigating = false;
  private keys: KeymapState | null = null;

  constructor(
    browser: Session,
    session: Session,
    target: string,
    { bridge, role, background }: PageLook,
    host: WindowHost,
  ) {
    this.browser = browser;
    this.session = session;
    this.target = target;
    this.host = host;
    this.places = new Places(session, { bridge, main: { frame: target, role } }, this.events());
    this.windowId = browser.send('Browser.getWindowForTarget', { targetId: target }).then(({ windowId }) => windowId);
    this.windowId.catch(() => {});
    session.on('Page.frameRequestedNavigation', ({ frameId }) => (this.navigating = frameId === target));
    // Only a page that has seen a gesture is asked before it closes.
    session.on('Page.domContentEventFired', () => {
      session.tell('Runtime.evaluate', { expression: '0', userGesture: true });
    });
    session.on('Page.javascriptDialogOpening', (dialog) => this.dialog(dialog));
    session.on('Runtime.consoleAPICalled', ({ type, args }) => {
      if (type !== 'error' && type !== 'warning') return;
      host.complained(type, args.map((part) => part.description ?? String(part.value ?? part.type)).join(' '));
    });
    session.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception } }) => {
      host.complained('error', exception?.description ?? text);
    });
    session.on('Log.entryAdded', ({ entry: { level, text, url = '' } }) => {
      if (level === 'error' || level === 'warning') host.complained(level, `${text} ${url}`);
    });
    session.on('Inspector.targetCrashed', () => host.crashed?.());
    this.recolour(background);
    session.tell('Page.enable');
    session.tell('Inspector.enable');
    session.tell('Log.enable');
  }

  /** What shows where the page has not drawn itself yet, as 0xRRGGBB. */
  recolour(background: number): void {
    const [r, g, b] = [background >> 16, (background >> 8) & 255, background & 255] as const;
    this.session.tell('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b, a: 1 } });
  }

  // ---- the page

  async load(address: string): Promise<void> {
    this.address = address;
    this.leaving = true; // the page that goes is not asked
    const { errorText } = await this.session.send('Page.navigate', { url: address });
    this.leaving = false;
    if (errorText) throw new Error(`${address}: ${errorText}`);
    this.session.tell('Page.resetNavigationHistory');
  }

  /** A message to the page; without a loaded page nobody hears it. */
  send(channel: string, payload?: unknown): void {
    this.places.main?.push(channel, payload);
  }

  /** What the expression gives, also if it is a promise. Counts as the person's own gesture. */
  async run(expression: string): Promise<unknown> {
    const params = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
    const { result, exceptionDetails } = await this.session.send('Runtime.evaluate', params);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** Settles when the browser has drawn the page, which must be in view. */
  async drawn(): Promise<void> {
    await this.run('new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))');
  }

  /** What the window shows, as PNG. */
  async picture(): Promise<Uint8Array> {
    const { data } = await this.session.send('Page.captureScreenshot', { format: 'png' });
    return Buffer.from(data, 'base64');
  }

  /** Like `run`, for what uses the browser's clipboard: only a page with the focus has it, and this one may lack it. */
  async runWithClipboard(expression: string): Promise<unknown> {
    this.permissions.add('clipboardReadWrite').add('clipboardSanitizedWrite');
    await this.permit();
    if (this.focused) return this.run(expression);
    this.pretending++;
    try {
      await this.session.send('Emulation.setFocusEmulationEnabled', { enabled: true });
      return await this.run(expression);
    } finally {
      if (--this.pretending === 0) this.session.tell('Emulation.setFocusEmulationEnabled', { enabled: false });
      this.look().catch(() => {}); // the page has gone meanwhile
    }
  }

  /** The window's own page may open the microphone, no frame in it may. When it no longer may, a running capture ends. */
  async allowMicrophone(allowed: boolean): Promise<void> {
    if (allowed) this.permissions.add('audioCapture');
    else this.permissions.delete('audioCapture');
    await this.permit();
  }

  /** The page's own editing command on whatever has its focus. */
  async edit(command: EditCommand): Promise<void> {
    const key = { commands: [command], key: 'Unidentified' };
    await this.session.send('Input.dispatchKeyEvent', { ...key, type: 'rawKeyDown' });
    await this.session.send('Input.dispatchKeyEvent', { ...key, type: 'keyUp' });
  }

  /** A click with the main button, which the page and its frames take for the person's own. */
  async click(x: number, y: number): Promise<void> {
    const place = { x, y, button: 'left' as const, clickCount: 1 };
    await this.session.send('Input.dispatchMouseEvent', { ...place, type: 'mousePressed' });
    await this.session.send('Input.dispatchMouseEvent', { ...place, type: 'mouseReleased' });
  }

  /** A key, taken like a click. */
  async press(stroke: KeyStroke): Promise<void> {
    await dispatchInput(this.session, { kind: 'keyDown', ...stroke, repeat: false }, 1);
    await dispatchInput(this.session, { kind: 'keyUp', ...stroke, repeat: false }, 1);
  }

  /** The system's dialog; an empty list when the person cancels. */
  async pickFiles({ multiple }: { multiple: boolean }): Promise<string[]> {
    const expression = CHOOSE_FILES.replace('MULTIPLE', String(multiple));
    const { result } = await this.session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      userGesture: true,
    });
    if (!result.objectId) return [];
    const { result: properties } = await this.session.send('Runtime.getProperties', {
      objectId: result.objectId,
      ownProperties: true,
    });
    const files = properties.filter(({ name, value }) => /^\d+$/.test(name) && value?.objectId);
    const paths = files.map(({ value }) => this.session.send('DOM.getFileInfo', { objectId: value!.objectId! }));
    return (await Promise.all(paths)).flatMap(({ path }) => path || []); // what lies on no disk has none
  }

  // ---- the window

  async show(): Promise<void> {
    if (await this.isMinimized()) await this.setState('normal');
    await this.session.send('Page.bringToFront');
  }

  minimize(): Promise<void> {
    return this.setState('minimized');
  }

  async isMinimized(): Promise<boolean> {
    return (await this.state()) === 'minimized';
  }

  async leaveFullScreen(): Promise<void> {
    if ((await this.state()) === 'fullscreen') await this.setState('normal');
  }

  async toggle(state: 'maximized' | 'fullscreen'): Promise<void> {
    await this.setState((await this.state()) === state ? 'normal' : state);
  }

  async setContentSize(width: number, height: number): Promise<void> {
    await this.setBounds({ windowState: 'normal' }); // a window that opens beside a maximized one takes after it
    await this.browser.send('Browser.setContentsSize', { windowId: await this.windowId, width, height });
  }

  /** In the lower right corner of its screen. */
  async dock(width: number, height: number, gap: number): Promise<void> {
    const room = await this.run('[screen.availLeft + screen.availWidth, screen.availTop + screen.availHeight]');
    const [right, bottom] = room as [number, number];
    await this.setBounds({ left: right - width - gap, top: bottom - height - gap, width, height });
  }

  /** In the middle of another window, once it has its size. */
  async centreOn(other: ShellWindow, size: { readonly width: number; readonly height: number }): Promise<void> {
    const { left = 0, top = 0, width = 0, height = 0 } = await other.bounds();
    const middle = (start: number, room: number, length: number) => Math.round(start + Math.max(0, room - length) / 2);
    await this.setBounds({ left: middle(left, width, size.width), top: middle(top, height, size.height) });
  }

  /** As the person would: the owner decides. */
  close(): void {
    this.session.tell('Page.close');
  }

  /** Closes without asking anybody. */
  destroy(): void {
    this.leaving = true;
    this.session.tell('Page.close');
  }

  // ---- for the shell

  /** The page itself may load only what its owner asked for. */
  mayLoad(address: string): boolean {
    this.places.leave();
    return address === this.address;
  }

  /** Settles when the page has its bridge. */
  bridged(): Promise<void> {
    return this.places.bridge();
  }

  adoptWorker(session: Session, address: string): void {
    this.places.adoptWorker(session, address);
  }

  /** A frame that runs in a process of its own. */
  adoptFrame(session: Session, bridge: string): void {
    const places = new Places(session, { bridge, main: null }, this.events());
    this.owned.add(() => places.clear());
  }

  gone(lost: boolean): void {
    this.closed = true;
    this.focused = false;
    this.places.clear();
    this.owned.dispose();
    this.host.closed?.(lost);
  }

  private events(): PageEvents {
    const { host } = this;
    return {
      ask: (place, channel, args) => host.ask({ window: this, place }, channel, args),
      tell: (place, channel, args) => host.tell({ window: this, place }, channel, args),
      key: (place, action, state) => {
        this.keys = state;
        for (const other of this.places.watchers()) if (other !== place) other.hear('keys', state).catch(() => {});
        if (action) host.key(action);
      },
      place: (bounds) => void this.setBounds(bounds).catch(report),
      look: () => void this.look().catch(() => {}), // the page has gone meanwhile
      zoom: () => void this.toggle('maximized').catch(report),
      watching: (place) => {
        if (this.keys) place.hear('keys', this.keys).catch(() => {});
      },
    };
  }

  private async permit(): Promise<void> {
    const { origin } = new URL(this.address);
    await this.browser.send('Browser.grantPermissions', { origin, permissions: [...this.permissions] });
  }

  private async look(): Promise<void> {
    if (this.pretending > 0) return;
    const expression = 'document.hasFocus() && !document.hidden';
    const { result } = await this.session.send('Runtime.evaluate', { expression });
    if (result.value === this.focused) return;
    this.focused = result.value === true;
    this.host.stateChanged?.();
  }

  /** Each page asks before it unloads. That is how a close request, and every way out of the page, comes here first. */
  private dialog({ type }: Protocol.Page.JavascriptDialogOpeningEvent): void {
    const unload = type === 'beforeunload';
    const { navigating } = this;
    this.navigating = false;
    const accept = unload && (this.leaving || (!navigating && !this.host.closeRequested));
    this.session.tell('Page.handleJavaScriptDialog', { accept });
    if (unload && !accept && !navigating) this.host.closeRequested?.();
  }

  private async bounds(): Promise<Bounds> {
    return (await this.browser.send('Browser.getWindowBounds', { windowId: await this.windowId })).bounds;
  }

  private async state(): Promise<WindowState> {
    return (await this.bounds()).windowState ?? 'normal';
  }

  /**
   * From the taskbar or the whole screen the browser goes on only by way of "normal", which is what the window was
   * before. A maximised one needs no such way, and would forget that it was.
   */
  private async setState(next: WindowState): Promise<void> {
    const left = next !== 'normal' && /minimized|fullscreen/.test(await this.state());
    if (left) await this.setBounds({ windowState: 'normal' });
    await this.setBounds({ windowState: next });
  }

  private async setBounds(bounds: Bounds): Promise<void> {
    await this.browser.send('Browser.setWindowBounds', { windowId: await this.windowId, bounds });
  }
}
