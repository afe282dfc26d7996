// The desktop around the windows. Every part of it is reached when it is first needed, and may be missing: then what it
// offers is absent, and the log says so once. This is the Linux desktop; `windows/desktop.ts` is what differs on Windows.
import type { Badge } from '../shared/bridge.ts';
import { Bus } from './bus.ts';
import { Clipboard, PageClipboard } from './clipboard.ts';
import type { SystemClipboard } from './clipboard-formats.ts';
import { wantsLight } from './color-scheme.ts';
import { chooseFiles, type FileWish } from './file-chooser.ts';
import { isGnome } from './gnome-shortcut.ts';
import { Notifications, type SystemNotice } from './notifications.ts';
import { openTarget, showInFolder } from './open.ts';
import { Carets } from './other-apps/caret.ts';
import { frontApp, nextGetsKeyboard } from './other-apps/front.ts';
import { nextIsBar } from './other-apps/bar.ts';
import type { Caret, OtherApps } from './other-apps/other-apps.ts';
import { XOtherApps } from './other-apps/x-other-apps.ts';
import { PortalKeyboard } from './portal-keyboard.ts';
import { chosenProxy } from './proxy-settings.ts';
import { watchPower, type PowerEvents } from './power.ts';
import { SleepBlocker } from './sleep-blocker.ts';
import { showTray, type Tray, type TrayContent } from './tray.ts';
import type { ShellWindow } from './window.ts';
import { XDisplay } from './x-display.ts';
import { dressWindows, type Dress } from './x-frame.ts';
import { hideWindows } from './x-hide.ts';

const LAUNCHER = { path: '/com/canonical/unity/launcherentry/kestrun', interface: 'com.canonical.Unity.LauncherEntry' };

/** A desktop that does not name its proxy would hold up every connection. */
const SILENT_MS = 60_000;

export interface DesktopOptions {
  product: string;
  /** The path of the program's icon. */
  icon: string;
  /** No window is shown, so nothing on the desktop is touched either. */
  headless: boolean;
  /** A window of this program whose page can reach the browser's clipboard. */
  page(): ShellWindow | null;
  log(...parts: unknown[]): void;
}

export class Desktop {
  readonly clipboard: Clipboard;
  readonly headless: boolean;
  protected readonly options: DesktopOptions;
  private readonly parts = new Map<string, Promise<unknown>>();
  private noProxyUntil = -Infinity;

  constructor(options: DesktopOptions) {
    this.options = options;
    this.headless = options.headless;
    this.clipboard = new Clipboard(() => this.display(), this.otherClipboard());
  }

  /** Whether pages draw their own title bar. On a desktop without X11 the system's bar cannot be taken away. */
  get frameless(): boolean {
    return this.headless || Boolean(process.env.DISPLAY);
  }

  /** Whether it asks for light windows; false where it does not say. */
  async wantsLight(): Promise<boolean> {
    const bus = await this.session();
    return bus !== null && wantsLight(bus).catch(() => false);
  }

  /** The proxy on the way to that address; null: none. Undefined where the environment says it, and not the settings. */
  async proxyFor(address: string): Promise<string | null | undefined> {
    const bus = isGnome() && performance.now() > this.noProxyUntil ? await this.session() : null;
    if (!bus) return undefined;
    return chosenProxy(bus, address).catch(() => {
      this.noProxyUntil = performance.now() + SILENT_MS;
      return undefined;
    });
  }

  /** `browser`: the process whose windows get no title bar, these sizes, and this colour until their page has painted. */
  async dress(browser: number, dress: Dress): Promise<void> {
    const display = await this.display();
    if (display) await dressWindows(display, browser, dress);
  }

  /** Takes the browser's windows away and answers the way back. Null: on this desktop nobody can. */
  async hide(browser: number): Promise<(() => void) | null> {
    const display = await this.display();
    if (!display) return null;
    return hideWindows(display, browser).catch((error: unknown) => {
      this.options.log('[main] a janela não se esconde:', (error as Error).message);
      return null;
    });
  }

  /** The next window of that browser stands above all others and leaves the keyboard where it is, or takes it for sure. */
  async nextIsBar(browser: number, takesKeyboard: boolean): Promise<void> {
    const display = await this.display();
    if (display) await (takesKeyboard ? nextGetsKeyboard : nextIsBar)(display, browser);
  }

  /** What the voice hears, drawn by the page, on desktops where no window of the browser can show it. Null: nothing more. */
  async showBar(_image: string | null): Promise<void> {}

  /** The desktop keeps its programs apart: only it presses keys in others, and only once the person has agreed. */
  get keepsApart(): boolean {
    return Boolean(process.env.WAYLAND_DISPLAY);
  }

  /** Where that program writes; null when it does not tell. */
  async caretOf(process: number): Promise<Caret | null> {
    const carets = await this.part('carets', async () => {
      const bus = await this.session();
      return bus && Carets.open(bus);
    });
    return (await carets?.of(process).catch(() => null)) ?? null; // programs tell it in their own way, or not at all
  }

  /** The process in front, as far as it shows its windows by X11; null where nothing does. */
  async frontProcess(): Promise<number | null> {
    const display = await this.display();
    return display && ((await frontApp(display))?.process ?? 0);
  }

  /** Asks the person, unless `token` of last time is good. */
  async keyboard(token: string | null): Promise<PortalKeyboard> {
    const bus = await this.session();
    if (!bus) throw new Error('no session bus');
    return PortalKeyboard.open(bus, token);
  }

  /** Null where the desktop keeps its programs apart. */
  otherApps(): Promise<OtherApps | null> {
    return this.part('other programs', async () => {
      const [display, clipboard] = await Promise.all([this.display(), this.clipboard.ofX11()]);
      return display && clipboard && !this.keepsApart ? XOtherApps.open(display, clipboard) : null;
    });
  }

  async beep(): Promise<void> {
    (await this.display())?.client.Bell(0);
  }

  /** Null when this desktop shows no notifications. */
  async notify(notice: SystemNotice): Promise<{ close(): void } | null> {
    const service = await this.part('notifications', async () => {
      const bus = await this.session();
      return bus && Notifications.open(bus, this.options.product, this.options.icon);
    });
    return service && service.show(notice);
  }

  /** The number on the program's icon in the desktop's bar, where the desktop knows the program by its entry. */
  async setBadge({ count }: Badge, _browser: number): Promise<void> {
    const bus = await this.session();
    const { Variant } = bus?.library ?? {};
    if (!bus || !Variant) return;
    const look = { count: new Variant('x', BigInt(count)), 'count-visible': new Variant('b', count > 0) };
    bus.emit(LAUNCHER, 'Update', 'sa{sv}', 'application://kestrun.desktop', look);
  }

  /** Null when no tray will ever show the icon. */
  showTray(content: () => Promise<TrayContent>): Promise<Tray | null> {
    return this.part('tray', async () => {
      const bus = await this.session();
      return bus && showTray(bus, await content());
    });
  }

  /** As long as there is a reason, the computer does not suspend by itself. Tells whether the desktop sees to that. */
  async stayAwake(why: string | null): Promise<boolean> {
    const blocker = await this.part('sleep blocker', async () => {
      const bus = await this.session();
      return bus && new SleepBlocker(bus, this.options.product);
    });
    await blocker?.set(why);
    return blocker !== null && why !== null;
  }

  async watchPower(events: PowerEvents): Promise<void> {
    await this.part('power', async () => watchPower(await this.session(), events));
  }

  /** Null when this desktop has no dialog of its own. */
  async chooseFiles(wish: FileWish): Promise<string[] | null> {
    const bus = await this.session();
    return bus && chooseFiles(bus, wish).catch(() => null);
  }

  openFile(path: string): Promise<void> {
    return openTarget(path);
  }

  openAddress(address: string): Promise<void> {
    return openTarget(address);
  }

  async showInFolder(path: string): Promise<void> {
    await showInFolder(await this.session(), path);
  }

  /** Null where there is no X11, or nothing shows on it. */
  display(): Promise<XDisplay | null> {
    return this.part('X11', () => (process.env.DISPLAY ? XDisplay.connect() : Promise.resolve(null)));
  }

  /** Where nothing shows on X11. */
  protected otherClipboard(): SystemClipboard {
    return new PageClipboard(this.options.page);
  }

  protected session(): Promise<Bus | null> {
    return this.part('session bus', () => Bus.connect('session'));
  }

  protected part<T>(name: string, open: () => Promise<T>): Promise<T | null> {
    let part = this.parts.get(name) as Promise<T | null> | undefined;
    if (!part) {
      part = this.headless ? Promise.resolve(null) : open();
      part = part.catch((error: unknown) => {
        this.options.log(`[main] este sistema não oferece "${name}":`, (error as Error).message);
        return null;
      });
      this.parts.set(name, part);
    }
    return part;
  }
}
