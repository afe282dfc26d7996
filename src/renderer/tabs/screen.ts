// Tabs mode: the workspace in front without its canvas. Its cards show as the tabs of one group at a time, and the open tab
// fills the window as one pane or as a split of several. The screen changes nothing itself: what the person does goes out
// as an intent, and every change of the workspace comes back through `sync`.
//
//   title, strip, chip     the tabs at the top             panes, dividers   the open tab below them
//   keyboard, directions   which pane the person is in     drops             tabs dragged over the panes
//   panels                 what the title's buttons open   behind            the canvas and its board meanwhile

import { nodeOf } from '../../shared/folders.ts';
import type { Frame } from '../../shared/frame.ts';
import type { Intent } from '../../shared/intents.ts';
import { isSplit, paneCards, paneContains, type Side } from '../../shared/panes.ts';
import {
  activeTabCard,
  openTabOf,
  resolvedTabs,
  shownTabsGroup,
  showsTabs,
  tabContaining,
} from '../../shared/tabs-reading.ts';
import type { TabPane, TabsEntry } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import type { Board } from '../canvas/board.ts';
import { h, listen } from '../ui/element.ts';
import { BehindTabs } from './behind.ts';
import { paneTowards, type PaneDirection } from './directions.ts';
import { TabDrops } from './drops.ts';
import { EmptyTabs } from './empty.ts';
import type { TabsHost } from './host.ts';
import { PaneKeyboard } from './keyboard.ts';
import { tabLooks } from './looks.ts';
import { TabsPanels } from './panels.ts';
import { PaneArea } from './panes.ts';
import { TabsTitle } from './title.ts';

export type { PaneDirection } from './directions.ts';

const NO_TABS: TabsEntry = { tabs: [] };

export class TabsScreen {
  readonly host: TabsHost;
  readonly el = h('div', 'tabs-screen');
  readonly title: TabsTitle;
  readonly panes = new PaneArea(this);
  readonly drops = new TabDrops(this);
  readonly keyboard = new PaneKeyboard(this);
  private readonly panels = new TabsPanels(() => this.focusActive());
  private readonly empty: EmptyTabs;
  private readonly behind: BehindTabs;

  /** Shown in tabs mode; null while the canvas shows. */
  board: Board | null = null;
  openTab: TabPane | null = null;
  /** The card that the person is in, within the open tab. */
  activeCard: string | null = null;

  constructor(host: TabsHost, parent: HTMLElement) {
    this.host = host;
    this.behind = new BehindTabs(host.canvas);
    this.title = new TabsTitle(host, {
      activate: (card) => this.activate(card),
      close: (card) => this.closeTab(card),
      menu: (card, at) => this.board && host.tabMenu(this.board, card, at),
      dragStart: (event, card) => this.drops.dragStart(event, card),
      dragEnd: () => this.drops.dragEnd(),
      dropped: (card) => this.dropOnTabs([card]),
      toggleAdd: () => this.panels.toggleAdd(this.title.add, (kind) => host.newTab(kind, this.title.add)),
      toggleList: () => this.toggleList(),
      allFit: () => this.panels.closeList(),
    });
    this.panes.el.append(this.drops.mark, this.drops.shield);
    this.empty = new EmptyTabs(host);
    this.el.hidden = true;
    this.el.append(this.panes.el, this.title.el, this.empty.el);
    parent.append(this.el);
    listen(window, 'resize', () => this.board && this.sync());
  }

  // The state that others read

  get active(): boolean {
    return this.board !== null;
  }

  get currentBoard(): Board | null {
    return this.board;
  }

  get open(): TabPane | null {
    return this.openTab;
  }

  get activeTabCard(): string | null {
    return this.activeCard;
  }

  /** The card whose pane has the keyboard, else the active one. */
  get currentCard(): string | null {
    return this.keyboard.cardAt(document.activeElement) ?? this.activeCard;
  }

  get paneFrames(): ReadonlyMap<string, Frame> {
    return this.panes.frames;
  }

  // Drawing

  /** Enters, leaves or redraws from the present state. */
  sync(): void {
    const board = this.host.canvas.current;
    const shown = board && has('tabs') && showsTabs(board.store.view) ? board : null;
    if (this.board && this.board !== shown) this.leave(this.board);
    if (shown) {
      if (!this.board) this.enter(shown);
      this.render(shown);
    } else if (board) this.behind.handBack(board);
    this.title.corner.update();
  }

  private enter(board: Board): void {
    this.board = board;
    this.el.hidden = false;
    this.behind.enter(board);
  }

  private leave(board: Board): void {
    this.panels.close();
    this.panes.dividers.finish();
    this.drops.stop();
    this.board = this.openTab = this.activeCard = null;
    this.keyboard.forget();
    this.panes.leave(board);
    this.el.hidden = true;
    this.behind.leave(board);
  }

  private render(board: Board): void {
    const entry = this.tabs(board);
    this.openTab = openTabOf(entry);
    this.activeCard = entry.active ?? null;
    this.title.draw(tabLooks(this.host, board, entry));
    this.behind.showFolded(board, this.openTab);
    this.panes.layout(board);
    this.empty.show(this.openTab === null);
    this.behind.select(board, this.activeCard);
    this.keyboard.flush();
    this.behind.planTerminals(board);
  }

  private tabs({ store }: Board): TabsEntry {
    const group = shownTabsGroup(store.view);
    return group === undefined ? NO_TABS : resolvedTabs(store.view, group);
  }

  // Going to cards

  private send(intent: Intent): void {
    if (this.board) this.host.intent(this.board, intent);
  }

  /** Opens the card's tab; the card also gets the keyboard, unless `focus` is false. */
  activate(card: string, focus = true): void {
    if (!this.board) return;
    this.enterCard(card);
    if (focus) this.focusCard(card);
  }

  /** The person is in this card now. */
  enterCard(card: string): void {
    if (!this.board) return;
    if (card !== this.activeCard) {
      this.send({ kind: 'tabsActivate', card });
      this.activeCard = card; // a focus event may follow before the next drawing
    }
    this.host.used(card);
  }

  /** A tab came on screen without a click. */
  shown(card: string): void {
    this.host.used(card);
    this.focusCard(card);
  }

  focusCard(card: string): void {
    this.keyboard.focusCard(card);
  }

  private focusActive(): void {
    this.board?.cards.get(this.activeCard ?? '')?.goOn();
  }

  /** The n-th tab, from 1. */
  activateNumber(number: number): void {
    if (!this.board) return;
    const { active, tabs } = this.tabs(this.board);
    const tab = tabs[number - 1];
    if (tab) this.activate(active !== undefined && paneContains(tab, active) ? active : paneCards(tab)[0]!);
  }

  /** The next tab (1) or the one before (-1); after the last comes the first. */
  step(step: number): void {
    if (!this.board) return;
    const { active, tabs } = this.tabs(this.board);
    if (tabs.length === 0) return;
    const at = tabs.findIndex((tab) => active !== undefined && paneContains(tab, active));
    this.activate(paneCards(tabs[(Math.max(0, at) + step + tabs.length) % tabs.length]!)[0]!);
  }

  goToPane(direction: PaneDirection): void {
    const from = this.currentCard;
    const card = from === null ? null : paneTowards(this.paneFrames, from, direction);
    if (card !== null) this.activate(card);
  }

  // Splits and closing

  splitBeside(card: string, beside: string, side: Side): void {
    if (!this.board || card === beside) return;
    this.send({ kind: 'tabsSplit', card, beside, side });
    this.shown(card);
  }

  unsplit(card: string): void {
    if (!this.board) return;
    this.send({ kind: 'tabsUnsplit', card });
    const next = activeTabCard(this.board.store.view);
    if (next !== null && next !== card) this.focusCard(next);
  }

  /** Each card gets a tab of its own in the group shown; the last one opens. */
  dropOnTabs(cards: readonly string[]): void {
    const last = cards.at(-1);
    if (!this.board || last === undefined) return;
    this.send({ kind: 'tabsDropOnTabs', cards: [...cards] });
    this.shown(last);
  }

  /** Closes every card of the card's tab. */
  closeTab(card: string): void {
    const view = this.board?.store.view;
    if (!this.board || !view || !nodeOf(view, card)) return;
    const tab = tabContaining(view, card);
    this.host.closeCards(this.board, tab ? paneCards(tab) : [card]);
  }

  /** Of a split only the pane with the keyboard. */
  closeCurrent(): void {
    const card = this.currentCard;
    if (!this.board || card === null) return;
    if (isSplit(this.openTab)) this.host.closeCards(this.board, [card]);
    else this.closeTab(card);
  }

  // The marks and panels over the panes

  /** Shows what dropping the card at that point of the window would do. */
  dropAt(card: string, x: number, y: number): { side: Side; rect: Frame } | null {
    return this.drops.at(card, x, y);
  }

  hideDropMark(): void {
    this.drops.hideMark();
  }

  closePanels(): void {
    this.panels.close();
  }

  private toggleList(): void {
    if (!this.board) return;
    const left = new Set(this.title.strip.leftOut);
    const tabs = tabLooks(this.host, this.board, this.tabs(this.board)).filter(({ card }) => left.has(card));
    this.panels.toggleList(this.title.strip.moreButton, tabs, (card) => this.activate(card));
  }
}
