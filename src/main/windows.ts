// The app window, whose page is the whole workspace interface, and the settings window, which that page opens and fills.
import { pageAddress } from '../shared/addresses.ts';
import type { WindowState } from '../shared/bridge.ts';
import type { KeyAction } from '../shared/keymap.ts';
import { SMALLEST_WINDOW } from '../shared/page-link.ts';
import { report } from '../shared/report.ts';
import type { Appearance, Settings } from '../shared/settings.ts';
import type { Variant } from '../shared/variants.ts';
import type { Shell, ShellWindow, WindowHost } from '../shell/index.ts';
import type { Log, Notices } from './desktop.ts';
import type { IpcGuard } from './ipc-guard.ts';
import type { Quit } from './quit.ts';
import type { Translate } from './translate.ts';

const SETTINGS_FRAME = 'kest-settings';
/** What the voice hears while it writes into another program. */
const BAR_FRAME = 'kest-voice';
const BAR = { width: 440, height: 56, gap: 24 } as const;
const SETTINGS_SIZE = { width: 820, height: 620 };
/** A window that ends again sooner than this will not get better by opening it once more. */
const REVIVAL_PAUSE = 10_000;
const STANDARD_SIZE = { width: 1440, height: 900 };

/** The colours behind the page, until its first paint. */
const DARK = 0x0e0f1a;
const LIGHT = 0xf6f6f9;

export function windowSize(text = ''): { width: number; height: number } {
  const [, width, height] = /^(\d+)x(\d+)$/.exec(text) ?? [];
  return width && height ? { width: Number(width), height: Number(height) } : STANDARD_SIZE;
}

export interface PageStart {
  language: string;
  platform: string;
  appearance: Appearance;
  variant: Variant;
  packaged: boolean;
  install: string;
  /** The desktop draws the title bar, so the page draws none. */
  systemFrame: boolean;
  env: Readonly<Record<string, string | undefined>>;
}

export function pageURL(start: PageStart): string {
  const { env } = start;
  const setup = env.KEST_SETUP_FORCE === '1' || (start.packaged && env.KEST_NO_SETUP !== '1');
  return pageAddress('app', '/index.html', {
    lang: start.language,
    platform: start.platform,
    theme: start.appearance,
    ...(start.variant !== 'standard' && { variant: start.variant }),
    setup: setup ? '1' : '0',
    install: start.install,
    ...(env.KEST_TERMINAL_RENDERER && { renderer: env.KEST_TERMINAL_RENDERER }),
    ...(start.systemFrame && { frame: 'system' }),
  });
}

export interface WindowServices {
  shell: Shell;
  guard: IpcGuard;
  settings: { readonly value: Settings; update(patch: unknown): Settings };
  quit: Quit;
  notices: Notices;
  product: string;
  start(): PageStart;
  /** The page goes, and another one may come in its place. */
  reloading(): void;
  barOpened(): void;
  /** The engine goes on when this program ends. */
  leaveEngine(): void;
  /** One of this program's windows has the keyboard. */
  isInFront(): Promise<boolean>;
  /** Whether the desktop asks for light windows. */
  wantsLight(): Promise<boolean>;
  t: Translate;
  log: Log;
}

export class Windows {
  app: ShellWindow | null = null;
  settings: ShellWindow | null = null;
  bar: ShellWindow | null = null;
  /** There is a tray from which the hidden window can be brought back. */
  trayHost = false;
  /** The desktop's menu starts this copy, which brings the hidden window back. */
  hasEntry = false;
  private noticeOpen = false;
  private pretended: boolean | null = null;
  private opening: Promise<void> | null = null;
  private revived = -Infinity;
  private gaveUp = false;
  private readonly services: WindowServices;

  constructor(services: WindowServices) {
    this.services = services;
  }

  open(): Promise<void> {
    this.opening ??= this.openApp().finally(() => (this.opening = null));
    return this.opening;
  }

  bringToFront(): void {
    const { shell } = this.services;
    (this.app ? shell.show().then(() => this.app?.show()) : this.open()).catch(report);
  }

  send(channel: string, payload?: unknown): void {
    this.app?.send(channel, payload);
  }

  get state(): WindowState {
    return { frontmost: this.pretended ?? this.app?.focused ?? false };
  }

  /** How the desktop shows the app window, whatever the page is told. */
  async shown(): Promise<{ focused: boolean; visible: boolean; minimized: boolean }> {
    const { app, services } = this;
    if (!app) return { focused: false, visible: false, minimized: false };
    const isHidden = await services.shell.isHidden();
    const minimized = !isHidden && (await app.isMinimized());
    return { focused: app.focused, visible: !isHidden && !minimized, minimized };
  }

  /** What the page is told in place of the truth, which null brings back. */
  pretend(frontmost: boolean | null): void {
    this.pretended = frontmost;
    this.send('app:window', this.state);
  }

  /** A freshly built page, for instance in another language. Terminals and the engine go on. */
  async reload(): Promise<void> {
    this.settings?.destroy();
    this.services.reloading();
    await this.app?.load(pageURL(this.services.start()));
  }

  /** Another appearance may be in force. */
  async recolour(): Promise<void> {
    const { shell, start, wantsLight } = this.services;
    const { appearance } = start();
    const isLight = appearance === 'system' ? await wantsLight() : appearance === 'light';
    shell.recolour(isLight ? LIGHT : DARK);
  }

  async focusSettings(): Promise<boolean> {
    if (!this.settings) return false;
    await this.settings.show();
    return true;
  }

  act(target: unknown, action: unknown): void {
    const window = target === 'settings' ? this.settings : this.app;
    if (!window) return;
    if (action === 'close') window.close();
    else if (action === 'minimize') window.minimize().catch(report);
    else if (action === 'zoom' && window === this.app) window.toggle('maximized').catch(report);
  }

  /** The page's answer to the notice about the program running on. */
  closeNoticeAnswer(answer: unknown): void {
    if (!this.noticeOpen) return;
    this.noticeOpen = false;
    this.services.settings.update({ closeNoticeShown: true });
    if (answer === 'quit') void this.services.quit.request();
    else this.hide();
  }

  private async openApp(): Promise<void> {
    const { shell, start } = this.services;
    const page = start();
    const sizes = { ...windowSize(page.env.KEST_WINDOW_SIZE), smallest: SMALLEST_WINDOW };
    const opened = shell.open({ address: pageURL(page), background: DARK, ...sizes }, this.appHost());
    this.recolour().catch(report); // the desktop answers before the browser shows anything
    await opened;
  }

  private appHost(): WindowHost {
    const { guard, quit } = this.services;
    return {
      ask: (sender, channel, args) => guard.ask(sender, channel, args),
      tell: (sender, channel, args) => guard.tell(sender, channel, args),
      key: (action) => this.key(action),
      popup: (name, address) => {
        if (address !== 'about:blank') return null;
        if (name === BAR_FRAME && !this.bar) return this.barHost();
        return name === SETTINGS_FRAME && !this.settings ? this.settingsHost() : null;
      },
      opened: (window) => {
        this.app = window;
        guard.trust(window);
      },
      closeRequested: () => this.closeRequested(),
      complained: (level, message) => this.services.log(`[renderer:${level}] ${message}`),
      crashed: () => this.revive('página', () => this.comeBack()),
      stateChanged: () => this.send('app:window', this.state),
      closed: (lost) => {
        this.app = null;
        if (quit.quitting) return;
        this.services.reloading();
        if (lost) this.revive('o navegador', () => this.open());
        else if (!this.services.settings.value.keepRunning) void quit.now();
      },
    };
  }

  /** Terminals and the engine go on, so the person gets the window back as it was; but not for ever. */
  private revive(what: string, again: () => Promise<void>): void {
    this.services.log(`[renderer] processo acabou: ${what}`);
    const soon = performance.now() - this.revived < REVIVAL_PAUSE;
    this.revived = performance.now();
    if (soon) void this.giveUp();
    else {
      again()
        .then(() => this.services.log(`[renderer] voltou: ${what}`))
        .catch((error: unknown) => {
          report(error);
          if (!this.app) void this.giveUp(); // as when the person has logged out: the next start would only wake this process
        });
    }
  }

  /** The browser gives the keyboard to no page that takes the place of one that ended, nor to one that it does not draw yet. */
  private async comeBack(): Promise<void> {
    await this.reload();
    if (!(await this.services.isInFront())) return;
    await this.app?.drawn();
    await this.app?.show();
  }

  private async giveUp(): Promise<void> {
    if (this.gaveUp) return;
    this.gaveUp = true;
    const { notices, product, quit, t } = this.services;
    const title = t('O %@ fechou', product);
    const body = t('A janela parou duas vezes seguidas. Abra de novo: seus terminais continuam.');
    await notices.show({ title, body, silent: false, onClick: () => {}, onClose: () => {} }).catch(report);
    this.services.leaveEngine();
    await quit.now();
  }

  /** Over the middle of the app window: in its corner it would lie on that one's buttons. */
  private async placeSettings(window: ShellWindow): Promise<void> {
    await window.setContentSize(SETTINGS_SIZE.width, SETTINGS_SIZE.height);
    if (this.app) await window.centreOn(this.app, SETTINGS_SIZE);
  }

  private settingsHost(): WindowHost {
    const { guard, log } = this.services;
    return {
      size: SETTINGS_SIZE,
      ask: (sender, channel, args) => guard.ask(sender, channel, args),
      tell: (sender, channel, args) => guard.tell(sender, channel, args),
      key: () => {},
      popup: () => null,
      opened: (window) => {
        this.settings = window;
        guard.trust(window);
        this.placeSettings(window).catch(report);
      },
      complained: (level, message) => log(`[renderer:${level}] ${message}`),
      closed: () => (this.settings = null),
    };
  }

  /** It only shows something, and asks for nothing. */
  private barHost(): WindowHost {
    const { log, barOpened } = this.services;
    return {
      size: BAR,
      ask: () => null,
      tell: () => {},
      key: () => {},
      popup: () => null,
      opened: (window) => {
        this.bar = window;
        window.dock(BAR.width, BAR.height, BAR.gap).catch(report);
        barOpened();
      },
      complained: (level, message) => log(`[renderer:${level}] ${message}`),
      closed: () => (this.bar = null),
    };
  }

  /** A page may open a window only while a gesture of the person lasts, and the main process knows of one. */
  async lendGesture(): Promise<void> {
    await this.app?.run('0').catch(() => {});
  }

  private key(action: KeyAction): void {
    if (action.kind === 'quit') void this.services.quit.request();
    else if (action.kind === 'fullscreen') this.app?.toggle('fullscreen').catch(report);
    else if (action.kind === 'settings') {
      void this.lendGesture().then(() => this.send('app:action', action)); // the key was pressed in another frame
    } else this.send('app:action', action);
  }

  private closeRequested(): void {
    const { settings, quit, notices, product, t } = this.services;
    const { keepRunning, closeNoticeShown } = settings.value;
    if (!keepRunning) return void quit.request();
    if (closeNoticeShown) return this.hide();
    if (!this.trayHost) {
      this.noticeOpen = true;
      return this.send('app:closeNotice');
    }
    settings.update({ closeNoticeShown: true });
    const title = t('O %@ continua rodando', product);
    const body = t(
      'Os alertas, a vigia dos agentes e o manter acordado seguem. O ícone na bandeja abre a janela de novo; Sair, nele, fecha o Kestrun.',
    );
    notices.show({ title, body, silent: false, onClick: () => this.bringToFront(), onClose: () => {} }).catch(report);
    this.hide();
  }

  /** Where nothing would bring it back, the window stays among the open ones. */
  private hide(): void {
    this.leave().catch(report);
  }

  private async leave(): Promise<void> {
    const { app, services } = this;
    await app?.leaveFullScreen().catch(report); // it goes all the same
    if (!((this.trayHost || this.hasEntry) && (await services.shell.hide()))) await app?.minimize();
  }
}
