// The column at the left of the window: the workspaces and the machines, with a filter over both. It shows what it is
// given and hands every wish of the person on; it remembers only what is folded. While it is hidden a small bar at the top
// left and the foot's buttons in the lower corner stay.

import type { EngineStatus } from '../../shared/bridge.ts';
import type { SessionCount } from '../../shared/machine-records.ts';
import type { Appearance } from '../../shared/settings.ts';
import { t } from '../base/i18n.ts';
import type { ServerBook } from '../machines/book.ts';
import { h, leavesKeyboard, listen } from '../ui/element.ts';
import { iconButton } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { walkRows } from '../ui/row-keys.ts';
import { TIPS } from '../ui/tips.ts';
import { trafficLights } from '../ui/traffic-lights.ts';
import { ArchivedSection } from './archived-section.ts';
import type { SidebarCallbacks } from './callbacks.ts';
import { Filter } from './filter.ts';
import { FloatingBar } from './floating.ts';
import { sessionsRow } from './history-rows.ts';
import { MachinesSection } from './machines-section.ts';
import type { SideSection } from './section.ts';
import { WorkspacesSection, type WorkspacesShown } from './workspaces-section.ts';

export type { SidebarCallbacks } from './callbacks.ts';
export type { WorkspaceSignal } from '../workspaces/row.ts';
export type { WorkspacesShown } from './workspaces-section.ts';

export const SIDEBAR_WIDTH = 240;
/** From the window's edge to the panel. */
export const SIDEBAR_INSET = 12;

const CORNER = { left: 21, button: 34, gap: 8, room: 12 };
const THEME_ICONS: Readonly<Record<Appearance, string>> = { system: 'contrast', light: 'sun', dark: 'moon' };

export class Sidebar {
  readonly el = h('aside', 'sidebar panel');
  readonly themeButton: HTMLElement;
  hidden = false;
  private readonly filter = new Filter(() => this.filtered());
  private readonly workspaces: WorkspacesSection;
  private readonly machines: MachinesSection;
  private readonly archived: ArchivedSection;
  private readonly sessions: HTMLElement;
  private readonly floating: FloatingBar;
  private readonly head = h('div', 'side-head');
  private bell: HTMLElement | null = null;
  private cloud: HTMLElement | null = null;
  private extra: HTMLElement | null = null;
  private readonly foot = h('div', 'side-foot');
  private readonly corner = h('div', 'side-corner');
  private readonly footButtons: readonly HTMLElement[];
  private shown: WorkspacesShown = { workspaces: [], current: null, terminals: new Map(), signals: new Map() };
  private appearance: Appearance = 'dark';

  /** `windowButtons`: the window has no frame of the desktop's, so its buttons stand here. */
  constructor(callbacks: SidebarCallbacks, windowButtons: boolean) {
    this.workspaces = new WorkspacesSection(callbacks, this.filter);
    this.machines = new MachinesSection(callbacks, this.filter);
    this.archived = new ArchivedSection(callbacks, this.filter);
    this.sessions = sessionsRow(callbacks.onSessions);
    this.sessions.hidden = true;
    this.floating = new FloatingBar(callbacks, windowButtons);

    const { head } = this;
    if (windowButtons) head.append(trafficLights(document, 'app', t));
    const hide = iconButton(icon('sidebar', 16), TIPS.hideSidebar(), callbacks.onToggle);
    hide.ariaLabel = t('Esconder a barra lateral');
    head.append(hide);

    const scroll = h('div', 'side-scroll');
    scroll.append(...this.sections.map(({ el }) => el), h('div', 'side-nothing', t('Nada encontrado')));
    walkRows(scroll, '.side-fold, .side-row');

    this.themeButton = iconButton(icon('moon', 16), TIPS.appearance(), callbacks.onTheme);
    this.footButtons = [
      iconButton(icon('gear', 16), TIPS.settings(), callbacks.onSettings),
      this.themeButton,
      iconButton(icon('globe', 16), TIPS.language(), callbacks.onLanguage),
    ];
    this.el.append(head, this.filter.el, this.sessions, scroll, this.foot);
    for (const bar of [head, this.foot]) leavesKeyboard(bar);
    listen(this.el, 'mousedown', (event) => {
      const target = event.target as Element;
      const isHere = this.el.contains(document.activeElement); // a row then takes it, from the filter for instance
      if (!target.closest(isHere ? 'button, input, [tabindex]' : 'input')) event.preventDefault();
    });
    this.place();
  }

  /** `resized` runs when what stays on screen while the column is hidden has grown or shrunk. */
  mount(parent: HTMLElement, resized = () => {}): void {
    parent.append(this.el, this.floating.el, this.corner);
    const follow = () => {
      parent.style.setProperty('--corner-right', `${this.floatingRight}px`);
      resized();
    };
    new ResizeObserver(follow).observe(this.floating.el);
  }

  update(shown: WorkspacesShown): void {
    this.shown = shown;
    this.sessions.hidden = !shown.history;
    this.workspaces.render(shown);
    this.archived.render(shown);
    this.floating.render(shown);
  }

  /** The button that counts who waits for the person stays on screen while the column is hidden. */
  attachBell(button: HTMLElement): void {
    this.bell = button;
    this.place();
  }

  /** The button of the cloud accounts stands left of it. */
  attachCloud(button: HTMLElement): void {
    this.cloud = button;
    this.place();
  }

  /** Stands below the row of the workspace that shows as tabs. */
  setTabsGroups(groups: HTMLElement | null): void {
    this.workspaces.below = groups;
    this.workspaces.render(this.shown);
  }

  /** Stands last among what stays on screen while the column is hidden. */
  setFloatingExtra(extra: HTMLElement | null): void {
    this.extra?.remove();
    this.extra = extra;
    this.place();
  }

  /** The right edge of what stays at the top left while the column is hidden. */
  get floatingRight(): number {
    return this.hidden ? this.floating.el.getBoundingClientRect().right : 0;
  }

  setServers(book: ServerBook | null): void {
    this.machines.setBook(book);
  }

  renderServers(): void {
    this.machines.render();
  }

  setSessions(counts: readonly SessionCount[]): void {
    this.machines.setSessions(counts);
  }

  /** Where the canvas begins. */
  get width(): number {
    return this.hidden ? 0 : SIDEBAR_INSET + SIDEBAR_WIDTH;
  }

  /** How far the buttons in the lower corner reach into the canvas. */
  get cornerWidth(): number {
    const { left, button, gap, room } = CORNER;
    const count = this.footButtons.length;
    return this.hidden ? left + count * button + (count - 1) * gap + room : 0;
  }

  setHidden(hidden: boolean): void {
    this.hidden = hidden;
    this.place();
  }

  setThemeIcon(appearance: Appearance, label: string): void {
    if (appearance === this.appearance) return;
    this.appearance = appearance;
    this.themeButton.innerHTML = markup(icon(THEME_ICONS[appearance], 16));
    this.themeButton.ariaLabel = label;
  }

  setEngine({ state }: EngineStatus): void {
    this.foot.dataset.engine = state;
  }

  private get sections(): SideSection[] {
    return [this.workspaces, this.machines, this.archived].map(({ section }) => section);
  }

  private filtered(): void {
    this.update(this.shown);
    this.machines.render();
    for (const section of this.sections) section.searched(this.filter.active);
  }

  private place(): void {
    const { hidden } = this;
    this.el.hidden = hidden;
    this.floating.el.hidden = !hidden;
    this.corner.hidden = !hidden;
    for (const button of this.footButtons) {
      button.className = hidden ? 'round glass' : 'icon-button';
    }
    (hidden ? this.corner : this.foot).append(...this.footButtons);
    this.extra?.remove();
    for (const button of [this.cloud, this.bell]) {
      button?.classList.toggle('glass', hidden);
      if (button) (hidden ? this.floating.el : this.head).lastElementChild!.before(button);
    }
    if (hidden && this.extra) this.floating.el.append(this.extra);
  }
}
