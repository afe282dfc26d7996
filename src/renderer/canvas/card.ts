import type { Camera, Frame, Node, Size } from '../../shared/workspace.ts';
import type { Direction } from '../geometry/resize.ts';
import { t } from '../i18n.ts';
import { h } from '../ui/element.ts';
import { markup } from '../ui/markup.ts';
import { closeButton, eyeButton, nameButton, nameButtonTitle } from './card-buttons.ts';
import { cardHooks } from './card-hooks.ts';
import { CardOutline } from './card-outline.ts';
import { sameSignal, signalLook, type CardSignal } from './card-signal.ts';
import { FolderTabsView, type FolderInfo, type FolderTabsLayout } from './folder-tabs.ts';
import { readThenWrite } from './frame-queue.ts';
import { identityGrid, lineWidths, snapRect, type LineWidths, type PixelGrid } from './outline.ts';
import { kindIcon, shownAgent, tabIcon } from './tab-icon.ts';
import { fitTab, FULL_TAB_REST } from './tab-width.ts';

export { cardHooks };
export type { CardSignal } from './card-signal.ts';
export { closeButton, micButton, nameButton } from './card-buttons.ts';
export { NOTE_COLORS, noteColorTitle } from './note-colors.ts';
export { footerPlace, KIND_ICONS, kindIcon, kindLabel, shownAgent, tabIcon } from './tab-icon.ts';

// The base of every card, whatever it shows. A card stands in one of three places:
//
//   on the canvas              its frame, on whole device pixels of the view at rest
//   lifted or docked           a rectangle of the window, at screen size inside the zoomed world
//   in a pane of tabs mode     a rectangle of the window, in a world that is not zoomed
//
// Fill, border, status and selection are one vector drawing under the content; tab and body are transparent. Every
// display step compares its inputs with those it last showed, so that it costs nothing to call it again.

/** Height of a card's tab on the canvas; the body begins here. */
export const HEADER = 34;
/** Height of the bar under a card's content. */
export const FOOTER = 28;
export const PANE_HEADER = 32;
export const PANE_FOOTER = 26;
export const MIN_SIZE: Size = { w: 180, h: 120 };
export const NOTE_SIZE: Size = { w: 340, h: 300 };
export const TERMINAL_SIZE: Size = { w: 640, h: 400 };
export const DIRS: readonly Direction[] = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'];

/** Where a lifted or docked card shows in the window, and the camera under which it was put there. */
export interface LiftPlacement {
  screen: Frame;
  cam: Camera;
}

export interface PanePlacement {
  screen: Frame;
  /** Among several panes, the one with the keyboard. */
  focused: boolean;
}

/** Where cables meet a card. `tab` is how far from its left edge a cable from above has to stay. */
export interface CableRect extends Frame {
  tab: number;
}

const px = (value: number) => `${value}px`;

const sameSize = (one: Size, other: Size) => one.w === other.w && one.h === other.h;

const plain = <T extends HTMLElement>(el: T) => {
  el.hidden = true;
  return el;
};

export const div = (className: string): HTMLDivElement => h('div', className);

export class CardView {
  readonly el = div('card');
  readonly tab = div('tab');
  readonly ico = h('span', 'ico');
  readonly titleEl = h('span', 'title');
  readonly nameEl: HTMLButtonElement;
  readonly unsavedEl = plain(h('i', 'unsaved-dot'));
  readonly badgesEl = plain(h('span', 'card-badges'));
  readonly statusEl = h('span', 'status');
  readonly signalEl = plain(h('span', 'signal'));
  readonly closeEl: HTMLButtonElement;
  readonly body = div('body');
  readonly content = div('content');
  readonly shield: HTMLElement | null;
  readonly blurCover = plain(div('blur-cover'));
  readonly shadowBody = div('card-shadow');
  readonly shadowTab = div('tab-shadow');
  readonly outline = new CardOutline();

  node: Node;
  /** In canvas units; a running gesture owns it. */
  frame: Frame;
  /** The frame on device pixels. */
  placed: Frame;
  grid: PixelGrid = identityGrid;
  widths: LineWidths = lineWidths(1, 1);
  lift: LiftPlacement | null = null;
  tabPane: PanePlacement | null = null;
  /** The pane of a card whose tab is closed while tabs mode stays. */
  paneParked: PanePlacement | null = null;
  /** Tabs mode drags a divider, or the window is being resized: terminals keep their rows and columns. */
  holding = false;
  selected = false;
  active = false;
  inSelectedGroup = false;
  dropTarget = false;
  /** The keyboard came through the tab, and nothing was typed or clicked in the content since. */
  undoByTab = false;
  /** The card offers a name written by AI, and one is being written. */
  nameWanted = false;
  naming = false;
  signal: CardSignal | null = null;

  /** The card's own tab, and the whole row of tabs, as last drawn. */
  openTab = { x: 0, w: 0 };
  tabRow = 0;
  tabsLayout: FolderTabsLayout | null = null;
  private tabFraction = 0;
  private tabNatural = 0;
  private fullTab = false;
  private folderTabs: FolderTabsView | null = null;
  private badgeWidths: number[] = [];

  private iconKey = '';
  private outlineKey = '';
  private folderKey = '';
  private badgeKey = '';
  private tabKey = '';

  /** `shielded` cards hold back the first press, which selects them, from their content. */
  constructor(node: Node, shielded = false) {
    this.node = node;
    this.frame = this.placed = node.frame;
    this.el.dataset.id = node.id;
    this.el.dataset.kind = node.kind;
    this.nameEl = nameButton(this);
    this.closeEl = closeButton(this);
    this.unsavedEl.title = this.unsavedEl.ariaLabel = t('Não salvo');
    const { ico, titleEl, nameEl, unsavedEl, badgesEl, statusEl, signalEl, closeEl } = this;
    this.tab.append(ico, titleEl, nameEl, unsavedEl, badgesEl, statusEl, signalEl, closeEl);
    this.shield = shielded ? div('shield') : null;
    this.blurCover.append(eyeButton(this));
    this.body.append(this.content, ...(this.shield ? [this.shield] : []), this.blurCover);
    this.el.append(this.shadowBody, this.shadowTab, this.outline.svg, this.tab, this.body);
    for (const dir of DIRS) {
      const handle = this.el.appendChild(div(`rz rz-${dir}`));
      handle.dataset.dir = dir;
    }
    this.titleEl.textContent = node.title || t('Sem título');
    this.showIcon();
    this.showBlur();
    this.place();
  }

  get id(): string {
    return this.node.id;
  }

  get blurred(): boolean {
    return this.node.blurred === true;
  }

  private get pane(): PanePlacement | null {
    return this.tabPane ?? this.paneParked;
  }

  /** The size that the content shows at. */
  get shownSize(): Size {
    const { w, h } = this.pane?.screen ?? this.lift?.screen ?? this.frame;
    return { w, h };
  }

  get headerHeight(): number {
    return this.pane ? PANE_HEADER : HEADER;
  }

  get footerHeight(): number {
    return this.pane ? PANE_FOOTER : FOOTER;
  }

  get cableRect(): CableRect {
    const { x, y, w, h: height } = this.frame;
    return { x, y: y + HEADER, w, h: Math.max(0, height - HEADER), tab: this.tabFraction * w };
  }

  // What kinds of cards override; an override calls the base where that has an effect.

  /** The smallest frame that a resize leaves. */
  get minSize(): Size {
    return MIN_SIZE;
  }

  /** A press on the tab gives the content the keyboard. */
  get keyboardOnTab(): boolean {
    return false;
  }

  setFrame(frame: Frame): void {
    this.frame = frame;
    this.place();
  }

  setGrid(grid: PixelGrid, widths: LineWidths): void {
    if (widths !== this.widths) this.body.style.setProperty('--line', px(widths.line));
    if (grid.zoom !== this.grid.zoom) this.el.style.setProperty('--inv-zoom', String(1 / grid.zoom));
    this.grid = grid;
    this.widths = widths;
    this.place();
  }

  setStatus(text: string, tone = 'muted'): void {
    this.statusEl.textContent = text && `· ${text}`;
    this.statusEl.dataset.tone = tone;
    this.measureTab();
  }

  setSelected(on: boolean): void {
    if (on === this.selected) return;
    this.selected = on;
    this.el.classList.toggle('selected', on);
    this.drawOutline();
  }

  /** The content of the active card takes the mouse. */
  setActive(on: boolean): void {
    this.active = on;
    this.el.classList.toggle('active', on);
    this.activeChanged();
  }

  /** The card's group was chosen by its name: the group's island shows the selection, the card does not. */
  setInSelectedGroup(on: boolean): void {
    if (on === this.inSelectedGroup) return;
    this.inSelectedGroup = on;
    this.el.classList.toggle('in-selected-group', on);
    this.drawOutline();
  }

  setUndoByTab(on: boolean): void {
    this.undoByTab = on;
  }

  setTabPane(pane: PanePlacement | null): void {
    const before = this.shownSize;
    const was = this.pane !== null;
    this.paneParked = null;
    this.tabPane = pane;
    this.el.classList.toggle('in-pane', pane !== null);
    this.el.classList.toggle('pane-focused', pane?.focused === true);
    const moved = was !== (pane !== null);
    if (moved) this.outlineKey = this.tabKey = '';
    this.place();
    if (moved || !sameSize(before, this.shownSize)) this.didResize();
  }

  /** The card's tab is closed: it keeps the pane's size, so that a terminal keeps its rows and columns. */
  parkPane(): void {
    if (!this.tabPane) return;
    this.paneParked = this.tabPane;
    this.tabPane = null;
    this.el.classList.remove('in-pane', 'pane-focused');
    this.place();
  }

  /** The element first stands in the page. */
  mounted(): void {}

  /** Gives the content the keyboard. */
  focusContent(): void {}

  /** Whether a press there belongs to the content, even while the card is not active. */
  ownsPointer(_target: Element): boolean {
    return false;
  }

  /** The view came to rest at this zoom. */
  settled(_zoom: number): void {}

  /** The content shows at another size. */
  didResize(): void {}

  /** The end of every `update`. */
  updated(): void {}

  activeChanged(): void {}

  dispose(): void {
    this.folderTabs?.dispose();
    this.el.remove();
  }

  // What they use as it is.

  /** Takes a new record of the same node. With `keepFrame` a running gesture keeps the card where it is. */
  update(node: Node, keepFrame = false): void {
    this.node = node;
    const title = node.title || t('Sem título');
    if (title !== this.titleEl.textContent && !this.tab.querySelector('input')) this.setTitle(node.title);
    const { frame } = this;
    const resized = !keepFrame && !sameSize(node.frame, frame);
    const moved = !keepFrame && (node.frame.x !== frame.x || node.frame.y !== frame.y);
    if (moved || resized) this.setFrame(node.frame);
    if (resized) this.didResize();
    this.showIcon();
    this.showBlur();
    this.updated();
  }

  /** A gesture that changed the size has ended. */
  resized(): void {
    this.didResize();
  }

  /** Shows the card as a panel over the canvas, or back on it with null. */
  setLift(lift: LiftPlacement | null): void {
    const before = this.shownSize;
    this.lift = lift;
    this.el.classList.toggle('lifted', lift !== null);
    this.place();
    if (!sameSize(before, this.shownSize)) this.didResize();
  }

  setTitle(title: string): void {
    this.titleEl.textContent = title || t('Sem título');
    this.measureTab();
  }

  setNaming(wanted: boolean, naming: boolean): void {
    if (naming !== this.naming) {
      this.naming = naming;
      this.nameEl.classList.toggle('naming', naming);
      this.nameEl.disabled = naming;
      this.nameEl.title = nameButtonTitle(naming);
    }
    if (wanted === this.nameWanted) return;
    this.nameWanted = wanted;
    this.measureTab();
  }

  setUnsaved(on: boolean): void {
    if (on !== this.unsavedEl.hidden) return;
    this.unsavedEl.hidden = !on;
    this.measureTab();
  }

  /** `render` fills the container of the badges, and shows or hides it. */
  setBadges(key: string, render: (container: HTMLElement) => void): void {
    if (key === this.badgeKey) return;
    this.badgeKey = key;
    render(this.badgesEl);
    this.measureTab();
  }

  setSignal(signal: CardSignal | null): void {
    if (sameSignal(signal, this.signal)) return;
    this.signal = signal;
    const { classList, dataset } = this.el;
    classList.toggle('alert-asking', signal?.kind === 'asking');
    classList.toggle('alert-done', signal?.kind === 'done');
    classList.toggle('working', signal?.kind === 'working');
    const { text, tip, tabTip } = signalLook(signal);
    this.signalEl.hidden = !text;
    this.signalEl.textContent = text && `· ${text}`;
    this.signalEl.title = tip;
    this.tab.title = tabTip;
    this.signalEl.dataset.kind = signal?.kind ?? '';
    if (signal) dataset.signal = signal.kind;
    else delete dataset.signal;
    this.measureTab();
    this.drawOutline();
    cardHooks.looked?.(this);
  }

  setDropTarget(on: boolean): void {
    if (on === this.dropTarget) return;
    this.dropTarget = on;
    this.el.classList.toggle('tab-drop', on);
    this.drawOutline();
  }

  /** The folder whose closed tabs the card shows. */
  get folder(): FolderInfo | null {
    return this.folderTabs?.info ?? null;
  }

  setFolder(info: FolderInfo | null): void {
    const key = info ? JSON.stringify(info) : '';
    if (key === this.folderKey) return;
    this.folderKey = key;
    if (info) this.folderTabs ??= new FolderTabsView(this.el, this.outline.group, this.outline.dropMark);
    this.folderTabs?.set(info);
    if (info) this.el.dataset.folder = info.key;
    else delete this.el.dataset.folder;
    this.tabKey = '';
    this.measureTab();
  }

  /** The card shows another face: a terminal its chat, a chat its terminal. */
  refreshIcon(): void {
    this.showIcon();
  }

  showIcon(): void {
    const chat = this.el.classList.contains('chat');
    const { kind, terminal } = this.node;
    const key = [kind, terminal && shownAgent(this.node), chat, terminal?.icon].join(' ');
    if (key === this.iconKey) return;
    this.iconKey = key;
    this.ico.innerHTML = markup(chat ? kindIcon('chat') : tabIcon(this.node));
  }

  showBlur(): void {
    if (this.blurred !== this.blurCover.hidden) return;
    this.blurCover.hidden = !this.blurred;
    this.el.classList.toggle('blurred', this.blurred);
  }

  place(): void {
    if (this.pane) {
      this.stand(this.pane.screen);
      return;
    }
    if (this.lift) {
      const { screen, cam } = this.lift;
      const { grid } = this;
      const settled = grid.zoom === cam.zoom && Math.abs(grid.x - cam.x) < 1 && Math.abs(grid.y - cam.y) < 1;
      const origin = settled ? grid : cam;
      const x = (screen.x - origin.x) / cam.zoom;
      const y = (screen.y - origin.y) / cam.zoom;
      this.stand({ x, y, w: screen.w, h: screen.h }, 1 / cam.zoom);
      this.outline.shift(0, 0);
    } else {
      this.placed = snapRect(this.frame, this.grid);
      this.stand(this.placed);
      this.outline.shift(this.placed.x, this.placed.y);
    }
    this.measureTab();
    this.drawOutline();
  }

  private stand({ x, y, w, h: height }: Frame, scale = 1): void {
    const { style } = this.el;
    style.left = px(x);
    style.top = px(y);
    style.width = px(w);
    style.height = px(height);
    style.transform = scale === 1 ? '' : `scale(${scale})`;
  }

  /** The tab takes the width of its content. Several changes in a row are measured once, on the next frame. */
  measureTab(): void {
    if (this.pane) return;
    const texts = [this.titleEl, this.statusEl, this.signalEl].map((el) => el.textContent);
    const flags = [this.unsavedEl.hidden, this.signalEl.hidden, this.nameWanted];
    const key = [this.shownSize.w, ...flags, this.badgeKey, this.folderKey, ...texts].join('\n');
    if (key === this.tabKey) return;
    this.tabKey = key;
    if (this.tabNatural === 0)
      this.fitTab(); // the first drawing needs a width, and there are no badges yet
    else if (this.badgeKey) readThenWrite(this.readBadges, this.fitTab);
    else readThenWrite(() => {}, this.fitTab);
  }

  /** The window's fonts came after the card: every width measured so far was another font's. */
  remeasure(): void {
    this.tabKey = this.outlineKey = '';
    this.measureTab();
  }

  private readonly readBadges = () => {
    const badges = [...this.badgesEl.children] as HTMLElement[];
    // a badge that had no room is not laid out: what it measured when it was new still holds
    this.badgeWidths = badges.map((badge, index) => badge.offsetWidth || (this.badgeWidths[index] ?? 0));
  };

  private readonly fitTab = () => {
    const { w } = this.shownSize;
    const content = {
      title: this.titleEl.textContent,
      status: this.statusEl.textContent,
      signal: this.signalEl.hidden ? '' : this.signalEl.textContent,
      unsaved: !this.unsavedEl.hidden,
      name: this.nameWanted,
      badges: this.badgesEl.hidden ? [] : this.badgeWidths,
    };
    const fit = fitTab(content, w);
    this.tabNatural = fit.width;
    this.nameEl.hidden = !fit.name;
    [...this.badgesEl.children].forEach((badge, index) => ((badge as HTMLElement).hidden = index >= fit.badges));
    this.fullTab = this.folder === null && fit.width >= w - FULL_TAB_REST;
    this.el.classList.toggle('full-tab', this.fullTab);
    this.drawOutline();
  };

  drawOutline(): void {
    if (this.pane) return;
    const { lift, grid, folderTabs } = this;
    const ring = this.selected && !lift && !this.inSelectedGroup;
    const status = this.signal?.kind;
    const edge = status === 'asking' || status === 'done';
    const { w, h: height } = lift?.screen ?? this.placed;
    const full = this.fullTab && !this.folder;
    const k = lift ? grid.dpr : grid.zoom * grid.dpr;
    const snap = (value: number) => Math.round(value * k) / k;
    const natural = this.tabNatural || w;
    let tabW = full ? w : Math.min(w, Math.ceil((natural + 1) * k) / k);
    const header = snap(HEADER);
    const widths = lift ? lineWidths(1, grid.dpr) : this.widths;
    const { line, band } = widths;
    const look = [full, ring, status, this.dropTarget, line, band, widths.ring, this.folderKey];
    const key = [w, height, tabW, header, ...look].join(' ');
    if (key === this.outlineKey) return;
    this.outlineKey = key;

    const layout = folderTabs?.place(w, tabW, header, line, band) ?? null;
    const tabX = layout ? snap(layout.openX) : 0;
    if (layout) tabW = Math.min(tabW, layout.openWidth);
    this.tabsLayout = layout;
    this.openTab = { x: tabX, w: tabW };
    this.tabRow = layout?.row ?? tabW;
    this.tabFraction = w > 0 ? Math.min(1, this.tabRow / w) : 0;
    this.el.style.setProperty('--tab-row', px(this.tabRow));
    this.el.classList.toggle('ringed', ring);
    for (const { style } of [this.tab, this.shadowTab]) {
      style.left = tabX ? px(tabX) : '';
      style.width = full ? '' : px(tabW);
    }
    const shows = { ring, edge, band: status === 'asking' || status === 'working', drop: this.dropTarget };
    this.outline.draw({ w, h: height, header, tabX, tabW, full, widths, ...shows });
  }
}
