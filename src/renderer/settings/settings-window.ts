// The settings stand in a window of their own beside this one. This page opens it empty and fills it: it has neither a
// script nor state of its own.

import { Disposers } from '../../shared/disposers.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { native, setUiWindow, uiWindow } from '../base/native.ts';
import { watchTyping } from '../base/typing-watch.ts';
import { h, listen } from '../ui/element.ts';
import { installFieldMenu } from '../ui/field-menu.ts';
import { watchHands } from '../ui/keyboard.ts';
import { closeMenu } from '../ui/menu.ts';
import { dressWindow } from '../ui/second-window.ts';
import { currentSheet } from '../ui/sheet.ts';
import { installFocusKeys } from '../ui/tab-stops.ts';
import { installTips } from '../ui/tip.ts';
import { trafficLights } from '../ui/traffic-lights.ts';
import { drawsWindowButtons } from '../ui/window-chrome.ts';
import { type SettingsHost, type SettingsPage, SettingsPanel } from './panel.ts';

/** The one name under which the main process lets this page open a window, and only an empty one. */
const SETTINGS_FRAME = 'kest-settings';

interface OpenWindow {
  readonly view: Window & typeof globalThis;
  readonly panel: SettingsPanel;
}

export class SettingsWindow {
  private readonly host: SettingsHost;
  private shown: OpenWindow | undefined;

  constructor(host: SettingsHost) {
    this.host = host;
    listen(window, 'focus', () => setUiWindow());
    listen(window, 'pointerdown', () => setUiWindow(), true); // a card's page may have had the focus, and gets it back alone
  }

  get currentPage(): SettingsPage | undefined {
    return this.shown?.panel.currentPage;
  }

  /** Works only while a gesture of the person lasts: the browser opens no window otherwise. */
  open(page?: SettingsPage): void {
    if (this.shown) {
      if (page) this.shown.panel.go(page);
      void native().focusSettings().catch(report);
      return this.host.opened();
    }
    const view = window.open('about:blank', SETTINGS_FRAME, 'popup') as OpenWindow['view'] | null;
    if (!view) return;
    this.dress(view.document);
    const panel = new SettingsPanel(this.host, page);
    this.shown = { view, panel };
    this.fill(view, panel);
    this.follow(view);
    setUiWindow(view);
    this.host.opened();
  }

  refresh(): void {
    this.shown?.panel.refresh();
  }

  retheme(): void {
    const { theme } = document.documentElement.dataset;
    if (this.shown && theme) this.shown.view.document.documentElement.dataset.theme = theme;
  }

  private dress(other: Document): void {
    dressWindow(other, t('Ajustes'));
    other.body.className = drawsWindowButtons() ? 'settings-window window-controls' : 'settings-window';
  }

  private fill({ document: other }: OpenWindow['view'], panel: SettingsPanel): void {
    const app = h('div');
    app.id = 'app';
    const drag = h('div', 'window-drag');
    drag.ariaHidden = 'true';
    const holder = h('div', 'settings-holder');
    app.append(drag, holder);
    other.body.append(app);
    panel.mount(holder);
    if (!drawsWindowButtons()) return;
    const lights = trafficLights(other, 'settings', t);
    lights.classList.add('settings-lights');
    app.append(lights);
  }

  private follow(view: OpenWindow['view']): void {
    watchTyping(view);
    installTips(view);
    watchHands(view);
    installFocusKeys(view);
    installFieldMenu(view);
    const owned = new Disposers();
    owned.add(listen(view, 'focus', () => setUiWindow(view)));
    owned.add(listen(view, 'keydown', (event) => escape(view, event)));
    owned.add(
      listen(view, 'pagehide', () => {
        owned.dispose();
        closeMenu();
        for (let sheet = currentSheet(view); sheet; sheet = currentSheet(view)) sheet.giveWay();
        if (uiWindow() === view) setUiWindow();
        if (this.shown?.view === view) this.shown = undefined;
      }),
    );
  }
}

/** Escape leaves the text that is being written, and then the window. What stands over the page takes it first. */
function escape(view: OpenWindow['view'], event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented || currentSheet(view)) return;
  const focused = view.document.activeElement;
  if (focused instanceof view.HTMLElement && focused.matches('input, textarea')) focused.blur();
  else native().windowAction('settings', 'close');
}
