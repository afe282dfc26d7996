// The settings: the pages at the left, the chosen one at the right. A page is drawn from the stored settings alone, and
// anew after every change; the person's place in it stays.

import { accountsIcon } from '../agents/account-texts.ts';
import { t } from '../base/i18n.ts';
import { remember, remembered } from '../base/remember.ts';
import { h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { icon, setupIcon } from '../ui/icons.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { markup } from '../ui/markup.ts';
import { currentSheet } from '../ui/sheet.ts';
import { agentsPage, type AgentsPageHost } from './agents-page.ts';
import { alertsPage, type AlertsPageHost } from './alerts-page.ts';
import { generalPage, type GeneralPageHost } from './general-page.ts';
import type { LockTest } from './lid-rows.ts';
import { type SettingsParts, settingsParts } from './parts.ts';
import { portalsPage, type PortalsPageHost } from './portals-page.ts';
import { type TasksHost, tasksSection } from './tasks-section.ts';
import type { VoicePage } from './voice/page.ts';

export interface SettingsHost extends GeneralPageHost {
  /** The person has asked for them. */
  opened(): void;
  info(): { product: string; version: string };
  /** Nothing while the engine knows no accounts. */
  accounts(): AgentsPageHost | undefined;
  /** Nothing while the engine has no agent for small tasks. */
  tasks(): TasksHost | undefined;
  alerts(): AlertsPageHost;
  portals(): PortalsPageHost;
  /** Draws the page about energy. Nothing until that part of the window has loaded. */
  energy(): ((parts: SettingsParts, test: LockTest) => HTMLElement[]) | undefined;
  /** Nothing while the engine keeps no key for it, and until that part of the window has loaded. */
  voice(): VoicePage | undefined;
  /** Nothing until that part of the window has loaded. */
  updates(): (() => HTMLElement[]) | undefined;
}

export const PAGES = ['general', 'agents', 'voice', 'alerts', 'energy', 'portals', 'updates'] as const;
export type SettingsPage = (typeof PAGES)[number];

const PAGE_KEY = 'settingsPage';

const asPage = (key: string | null): SettingsPage => PAGES.find((page) => page === key) ?? 'general';

const ICONS: Readonly<Record<SettingsPage, string>> = {
  general: icon('sun', 15),
  agents: accountsIcon(15),
  voice: drawing('<path d="M1.5 7v2M4.1 5v6M6.7 2.5v11M9.3 5.5v5M11.9 4v8M14.5 7v2"/>', 15, { grid: 16, stroke: 1.3 }),
  alerts: icon('bell', 15),
  energy: icon('sleep', 15),
  portals: icon('globe', 15),
  updates: setupIcon('downCircle', 15),
};

export class SettingsPanel {
  readonly el = h('div', 'settings-panel');
  private readonly host: SettingsHost;
  private readonly pages = h('div', 'settings-pages');
  private readonly title = h('h1', 'settings-title');
  private readonly content = h('div', 'settings-content');
  private readonly lockTest: LockTest = { running: false, result: null };
  /** What the person chose last: another page stands in for it while it is not offered. */
  private chosen: SettingsPage;
  private page: SettingsPage = 'general';

  constructor(host: SettingsHost, page: SettingsPage = asPage(remembered(PAGE_KEY, ''))) {
    this.host = host;
    this.chosen = page;
    this.el.tabIndex = -1;
    this.el.dataset.sheet = 'settings';
    host.voice()?.reset();
    const { product, version } = host.info();
    const nav = h('nav', 'settings-nav');
    const about = h('div', 'settings-version', `${product} ${version} · `);
    about.append(h('kbd', '', 'Ctrl,'));
    nav.append(this.pages, about);
    const main = h('main', 'settings-main');
    main.append(this.title, this.content);
    this.el.append(nav, main);
  }

  static titleOf(page: SettingsPage): string {
    return {
      general: t('Geral'),
      agents: t('Agentes'),
      voice: t('Voz'),
      alerts: t('Alertas'),
      energy: t('Energia'),
      portals: t('Portais'),
      updates: t('Atualizações'),
    }[page];
  }

  get currentPage(): SettingsPage {
    return this.page;
  }

  mount(parent: HTMLElement): this {
    parent.replaceChildren(this.el);
    this.render();
    return this;
  }

  go(page: SettingsPage): void {
    this.chosen = page;
    remember(PAGE_KEY, page, '');
    this.render();
    this.content.scrollTop = 0;
  }

  refresh(): void {
    if (this.el.isConnected) this.render();
  }

  private render(): void {
    const { content } = this;
    const place = this.placeOfFocus();
    const offered = this.offered();
    this.page = offered[this.chosen] ? this.chosen : 'general';
    this.pages.replaceChildren(...PAGES.filter((page) => offered[page]).map((page) => this.pageButton(page)));
    this.title.textContent = SettingsPanel.titleOf(this.page);
    content.dataset.page = this.page;
    const { scrollTop } = content;
    content.replaceChildren(...offered[this.page]!());
    content.scrollTop = scrollTop;
    place?.();
    const view = this.el.ownerDocument;
    // Keys keep reaching the panel when the control that had them is gone.
    if (!this.el.contains(view.activeElement) && currentSheet()?.el.ownerDocument !== view) {
      this.el.focus({ preventScroll: true });
    }
  }

  /** The pages that there are now, each with what draws it. */
  private offered(): Partial<Record<SettingsPage, () => HTMLElement[]>> {
    const { host } = this;
    const [accounts, tasks, voice] = [host.accounts(), host.tasks(), host.voice()];
    const [energy, updates] = [host.energy(), host.updates()];
    return {
      general: () => generalPage(host, settingsParts),
      ...(accounts && {
        agents: () => [...(tasks ? [tasksSection(tasks, settingsParts)] : []), ...agentsPage(accounts, settingsParts)],
      }),
      ...(voice && { voice: () => voice.draw(settingsParts) }),
      alerts: () => alertsPage(host.alerts(), settingsParts),
      portals: () => portalsPage(host.portals(), settingsParts),
      ...(energy && { energy: () => energy(settingsParts, this.lockTest) }),
      ...(updates && { updates }),
    };
  }

  private pageButton(page: SettingsPage): HTMLElement {
    const el = h('button', page === this.page ? 'settings-page selected' : 'settings-page');
    el.type = 'button';
    el.name = `page-${page}`;
    el.innerHTML = markup(ICONS[page]);
    el.append(SettingsPanel.titleOf(page));
    if (page === this.page) el.setAttribute('aria-current', 'true');
    onClick(el, () => this.go(page));
    return el;
  }

  /** Gives the keyboard back to the control of the same name, among those of the same account or machine. */
  private placeOfFocus(): (() => void) | undefined {
    const focused = this.el.ownerDocument.activeElement as HTMLInputElement | null;
    if (!focused?.name || !this.el.contains(focused)) return undefined;
    const { name, selectionStart, selectionEnd } = focused;
    const account = focused.closest<HTMLElement>('[data-account]')?.dataset.account;
    const within = account ? `[data-account="${CSS.escape(account)}"] ` : '';
    return () => {
      const next = this.el.querySelector<HTMLInputElement>(`${within}[name="${CSS.escape(name)}"]`);
      next?.focus({ preventScroll: true });
      if (selectionStart != null) next?.setSelectionRange?.(selectionStart, selectionEnd);
    };
  }
}
