import type { Camera, Frame, Node, Size } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { DIRECTIONS } from '../geometry/resize.ts';
import { h } from '../ui/element.ts';
import { markup } from '../ui/markup.ts';
import { nameButtonTitle } from './card-buttons.ts';
import { CardOutline } from './card-outline.ts';
import { sameSignal, signalLook, type CardSignal } from './card-signal.ts';
import { FolderTabsView, type FolderInfo, type FolderTabsLayout } from './folder-tabs.ts';
import { readThenWrite } from './frame-queue.ts';
import { identityGrid, lineWidths, type LineWidths, type PixelGrid } from './outline.ts';
import { CHAT_ICON } from './kinds.ts';
import { shownAgent, tabIcon } from './tab-icon.ts';
import { fitTab, FULL_TAB_REST } from './tab-width.ts';

/** Height of a card's tab on the canvas; the body begins here. */
export const HEADER = 34;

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

export const px = (value: number): string => `${value}px`;
export const div = (className: string): HTMLDivElement => h('div', className);

const hidden = <T extends HTMLElement>(el: T) => {
  el.hidden = true;
  return el;
};

/**
 * What a card looks like: its elements, what its tab shows, and the one vector drawing under them for fill, border,
 * status and selection; tab and body are transparent. Every display step compares its inputs with those it last showed,
 * so that it costs nothing to call it again.
 */
export abstract class CardFace {
  readonly el = div('card');
  readonly tab = div('tab');
  readonly ico = h('span', 'ico');
  readonly titleEl = h('span', 'title');
  /** Asks for a name written by AI. */
  abstract readonly nameEl: HTMLButtonElement;
  readonly unsavedEl = hidden(h('i', 'unsaved-dot'));
  readonly badgesEl = hidden(h('span', 'card-badges'));
  readonly statusEl = h('span', 'status');
  readonly signalEl = hidden(h('span', 'signal'));
  readonly body = div('body');
  readonly content = div('content');
  readonly shield: HTMLElement | null;
  readonly blurCover = hidden(div('blur-cover'));
  readonly shadowTab = div('tab-shadow');
  readonly outline = new CardOutline();

  node: Node;
  /** In canvas units; a running gesture owns it. */
  frame: Frame;
  /** The frame on device pixels. */
  placed: Frame;
  grid: PixelGrid = identityGrid;
  widths: LineWidths = lineWidths(1, 1);
  /** Until the view rests. */
  protected passingLines: LineWidths | null = null;
  lift: LiftPlacement | null = null;
  tabPane: PanePlacement | null = null;
  /** The pane of a card whose tab is closed while tabs mode stays. */
  paneParked: PanePlacement | null = null;
  /** Its height over the canvas: the higher card covers the other. */
  depth = 0;
  selected = false;
  inSelectedGroup = false;
  dropTarget = false;
  /** The card offers a name written by AI, and one is being written. */
  nameWanted = false;
  naming = false;
  signal: CardSignal | null = null;

  /** The card's own tab, and the whole row of tabs, as last drawn. */
  openTab = { x: 0, w: 0 };
  tabRow = 0;
  tabsLayout: FolderTabsLayout | null = null;
  /** The part of the card's width that the row takes. */
  protected tabFraction = 0;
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
  constructor(node: Node, shielded: boolean) {
    this.node = node;
    this.frame = this.placed = node.frame;
    this.el.dataset.id = node.id;
    this.el.dataset.kind = node.kind;
    this.el.role = 'group';
    this.unsavedEl.title = this.unsavedEl.ariaLabel = t('Não salvo');
    this.tab.append(this.ico, this.titleEl, this.unsavedEl, this.badgesEl, this.statusEl, this.signalEl);
    this.shield = shielded ? div('shield') : null;
    this.body.append(this.content, ...(this.shield ? [this.shield] : []), this.blurCover);
    this.el.append(div('card-shadow'), this.shadowTab, this.outline.svg, this.tab, this.body);
    for (const dir of DIRECTIONS) this.el.appendChild(div(`rz rz-${dir}`)).dataset.dir = dir;
    this.showTitle(node.title);
  }

  private showTitle(title: string): void {
    this.titleEl.textContent = this.el.ariaLabel = title || t('Sem título');
  }

  get blurred(): boolean {
    return this.node.blurred === true;
  }

  /** The pane of tabs mode that the card shows in, or keeps the size of. */
  protected get pane(): PanePlacement | null {
    return this.tabPane ?? this.paneParked;
  }

  /** The size that the content shows at. */
  get shownSize(): Size {
    const { w, h: height } = this.pane?.screen ?? this.lift?.screen ?? this.frame;
    return { w, h: height };
  }

  setDepth(depth: number): void {
    if (depth === this.depth) return;
    this.depth = depth;
    this.el.style.zIndex = String(depth);
  }

  setStatus(text: string, tone = 'muted'): void {
    this.statusEl.textContent = text && `· ${text}`;
    this.statusEl.dataset.tone = tone;
    this.measureTab();
  }

  setTitle(title: string): void {
    this.showTitle(title);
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

  get isUnsaved(): boolean {
    return !this.unsavedEl.hidden;
  }

  /** Answers whether the card looks different now. */
  protected showUnsaved(on: boolean): boolean {
    if (on === this.isUnsaved) return false;
    this.unsavedEl.hidden = !on;
    this.measureTab();
    return true;
  }

  /** `render` fills the container of the badges, and shows or hides it. */
  setBadges(key: string, render: (container: HTMLElement) => void): void {
    if (key === this.badgeKey) return;
    this.badgeKey = key;
    render(this.badgesEl);
    this.measureTab();
  }

  /** Answers whether the card looks different now. */
  protected showSignal(signal: CardSignal | null): boolean {
    if (sameSignal(signal, this.signal)) return false;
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
    return true;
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
    this.ico.innerHTML = markup(chat ? CHAT_ICON : tabIcon(this.node));
  }

  showBlur(): void {
    if (this.blurred !== this.blurCover.hidden) return;
    this.blurCover.hidden = !this.blurred;
    this.el.classList.toggle('blurred', this.blurred);
  }

  /** The tab keeps room for a microphone. */
  protected get micOnTab(): boolean {
    return false;
  }

  /** The tab takes the width of its content. Several changes in a row are measured once, on the next frame. */
  measureTab(): void {
    if (this.pane) return;
    const texts = [this.titleEl, this.statusEl, this.signalEl].map((el) => el.textContent);
    const flags = [this.unsavedEl.hidden, this.signalEl.hidden, this.nameWanted, this.micOnTab];
    const key = [this.shownSize.w, ...flags, this.badgeKey, this.folderKey, ...texts].join('\n');
    if (key === this.tabKey) return;
    this.tabKey = key;
    if (this.tabNatural === 0)
      this.fitTab(); // the first drawing needs a width, and there are no badges yet
    else if (this.badgeKey) readThenWrite(this.readBadges, this.fitTab);
    else readThenWrite(() => {}, this.fitTab);
  }

  /** Other fonts came, or the card came back from a pane: nothing measured or drawn so far holds. */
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
      mic: this.micOnTab,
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

  /** The view is zooming in: only the lines change, and nothing is laid out anew. */
  setPassingLines(widths: LineWidths): void {
    this.passingLines = widths;
    this.drawOutline();
  }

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
    const widths = lift ? lineWidths(1, grid.dpr) : (this.passingLines ?? this.widths);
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
    this.outline.draw({ w, h: height, header, tabX, tabW, tabRow: this.tabRow, full, widths, ...shows });
  }

  dispose(): void {
    this.folderTabs?.dispose();
    this.el.remove();
  }
}
