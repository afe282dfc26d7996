// Tabs mode in the window: it keeps the tabs screen and all that belongs to it in step with the workspace in front, and
// carries out what switches between the canvas and the tabs and between the groups of tabs.

import { isFoldedAway } from '../../../../shared/folders.ts';
import type { Intent } from '../../../../shared/intents.ts';
import type { KeyAction } from '../../../../shared/keymap.ts';
import { report } from '../../../../shared/report.ts';
import { activeTabCard, isTabCard, shownTabsGroup, showsTabs } from '../../../../shared/tabs.ts';
import { has } from '../../../base/features.ts';
import { native } from '../../../base/native.ts';
import type { Board } from '../../../canvas/board.ts';
import { cardHooks } from '../../../cards/card-hooks.ts';
import { visibleRect } from '../../../geometry/camera.ts';
import { encloses } from '../../../geometry/rects.ts';
import { WorkspaceCorner } from '../../../tabs/corner.ts';
import type { GroupsProvider } from '../../../tabs/groups.ts';
import { TabsGroupCapsule } from '../../../tabs/groups-capsule.ts';
import { TabsGroupsFolder } from '../../../tabs/groups-folder.ts';
import type { View } from '../../../tabs/host.ts';
import { placeNewTab } from '../../../tabs/placement.ts';
import { TabsScreen } from '../../../tabs/screen.ts';
import { afterPaint } from '../../../ui/after-paint.ts';
import { byId } from '../../../ui/element.ts';
import { giveKeyboardUp } from '../../../ui/keyboard.ts';
import type { PaletteCommand } from '../../../ui/palette.ts';
import { typesAhead } from '../../../ui/type-ahead.ts';
import { modalOpen } from '../../../ui/undo-owner.ts';
import type { WindowParts } from '../../parts.ts';
import { canvasViewState, realIds, seenCanvas, type ViewState } from '../../view-state.ts';
import type { Notes } from '../notes.ts';
import { closeCards } from './actions.ts';
import { tabsHost } from './host.ts';
import { tabsCommands, tabsKey } from './keys.ts';
import { groupMenu, groupRows, newTabsGroup } from './menus-groups.ts';

export class TabsMode {
  readonly screen: TabsScreen;
  readonly groups: GroupsProvider;
  private readonly app: WindowParts;
  private readonly corner: WorkspaceCorner;
  private readonly capsule: TabsGroupCapsule;
  private readonly folder: TabsGroupsFolder;
  private syncing = false;
  private looked = 0;
  /** As the keys, the sidebar and the corner last heard. */
  private on = false;
  private workspace: string | null = null;
  private card: string | null = null;

  constructor(app: WindowParts, notes: Notes) {
    this.app = app;
    const host = tabsHost(app, this, notes);
    this.groups = {
      rows: () => (this.board ? groupRows(app, this.board) : []),
      shown: () => (this.board ? shownTabsGroup(this.board.store.view) : undefined),
      select: (group) => this.selectGroup(group),
      menu: (group, at) => groupMenu(app, group, at),
      drop: (card, group) => {
        this.send({ kind: 'tabsMoveToGroup', cards: [card], group });
        this.keepWorking(); // the press on the tab took the keyboard
      },
      reorder: (group, before) => app.groups.move(group, before),
    };
    this.screen = new TabsScreen(host, byId('app'));
    this.corner = new WorkspaceCorner(host, 'canvas-corner');
    this.corner.el.classList.add('canvas-corner');
    this.corner.el.hidden = true;
    byId('app').append(this.corner.el);
    this.capsule = new TabsGroupCapsule(this.groups, () => this.keepWorking());
    this.folder = new TabsGroupsFolder(this.groups);
    cardHooks.looked = () => this.cardLooked();
    native().setTabsMode(false); // the page before this one may have left it on
    this.sync();
  }

  /** The workspace that shows as tabs. */
  get board(): Board | null {
    return this.screen.currentBoard;
  }

  /** Runs on every change of the view, the cards, their signals and the window around them, camera frames included. */
  sync(): void {
    if (this.syncing) return; // the screen selects and renders, which comes back here
    this.syncing = true;
    try {
      this.screen.sync();
    } finally {
      this.syncing = false;
    }
    const { active } = this.screen;
    const workspace = this.board?.id ?? null;
    const card = this.screen.activeTabCard;
    const moved = workspace !== this.workspace;
    if (moved || card !== this.card) {
      if (moved) this.capsule.close();
      this.workspace = workspace;
      this.card = card;
      // a card that was just made opens by itself, maybe after a question that had the keyboard
      const idle = () => !modalOpen() && (moved ? !typesAhead() : nobodyTypes());
      if (workspace !== null) requestAnimationFrame(() => idle() && this.keepWorking());
    }
    if (active !== this.on) this.turned(active);
    if (workspace !== null) this.showGroups(workspace);
    const hidden = active || !has('tabs') || !this.app.canvas.current;
    if (hidden !== this.corner.el.hidden) this.corner.el.hidden = hidden;
    this.corner.update();
  }

  /** In the sidebar, or in the capsule that stands for it. */
  private showGroups(workspace: string): void {
    if (this.app.sidebar.sidebar.hidden) return this.capsule.update();
    this.capsule.close();
    this.folder.update(workspace);
  }

  /** The keyboard goes back to the open card. */
  private keepWorking(): void {
    const card = this.screen.activeTabCard;
    if (card !== null) this.screen.focusCard(card);
  }

  private turned(on: boolean): void {
    this.on = on;
    native().setTabsMode(on);
    const { sidebar } = this.app.sidebar;
    sidebar.setTabsGroups(on ? this.folder.el : null);
    sidebar.setFloatingExtra(on ? this.capsule.el : null);
  }

  /** Any number of cards may look different within a frame. */
  private cardLooked(): void {
    if (!this.screen.active || this.looked) return;
    this.looked = requestAnimationFrame(() => {
      this.looked = 0;
      this.sync();
    });
  }

  private send(intent: Intent): void {
    if (this.board) this.app.intents.send(this.board, intent);
  }

  /** Shows the workspace in front as tabs, or on the canvas, with the card that the person is at. */
  setView(view: View): void {
    const { canvas, groups, intents } = this.app;
    const board = canvas.current;
    if (!board || !has('tabs') || (view === 'tabs') === showsTabs(board.store.view)) return;
    if (view === 'tabs') {
      const { primary, selection } = board.chosen;
      const [only] = selection.size === 1 ? selection : [];
      const selected = primary !== null && selection.has(primary) ? primary : only;
      const at = selected === undefined ? { inView: groups.inViewNow } : { selected };
      intents.send(board, { kind: 'tabsSetView', view, ...at });
      const card = this.board && activeTabCard(board.store.view);
      if (card) this.screen.shown(card);
      return;
    }
    const card = this.screen.activeTabCard;
    intents.send(board, { kind: 'tabsSetView', view });
    if (card !== null && !this.board) this.reveal(board, card);
    afterPaint(giveKeyboardUp); // the button that was pressed goes with the tabs
  }

  /** Moves the canvas only when the card is not wholly in view. */
  private reveal(board: Board, id: string): void {
    const { canvas } = this.app;
    const card = board.cards.get(id);
    if (!card || canvas.current !== board) return;
    canvas.select([id]);
    const view = visibleRect(board.cam, canvas.areas.area);
    const { w, h } = card.frame;
    if (board.away.isAway(id) || encloses(view, card.frame)) return; // a docked card is in view wherever the canvas is
    if (w <= view.w && h <= view.h) canvas.moves.reveal(card);
    else canvas.moves.zoomToFit([id]);
  }

  /** Back to the canvas, at the card. */
  showInCanvas(board: Board, id: string): void {
    const { canvas, intents } = this.app;
    intents.send(board, { kind: 'tabsSetView', view: 'canvas' });
    if (isFoldedAway(board.store.view, id)) intents.send(board, { kind: 'openTab', node: id });
    requestAnimationFrame(() => {
      const card = board.cards.get(id);
      if (card && canvas.current === board) canvas.moves.focusOn(card);
    });
  }

  /** Where a new tab goes, for the workspace of that name. */
  destination(name: string): string {
    const group = this.groups.shown();
    const row = this.groups.rows().find((other) => other.group === group);
    return row ? `${name} › ${row.name}` : name;
  }

  closePanels(): void {
    this.screen.closePanels();
    this.capsule.close();
  }

  /** Asks for a new group, with the open card in it. */
  newGroup(): void {
    const card = this.screen.activeTabCard;
    newTabsGroup(this.app, card === null ? [] : [card]);
  }

  /** Shows the group's tabs; null: those of the cards without a group. */
  selectGroup(group: string | null): void {
    const { board } = this;
    if (!board) return;
    this.send({ kind: 'tabsShowGroup', group });
    const card = activeTabCard(board.store.view);
    if (card !== null) this.screen.shown(card);
  }

  /** Closes the cards into the workspace's history. */
  close(board: Board, cards: readonly string[]): void {
    closeCards(this.app, this, board, cards).catch(report);
  }

  /** False when the key means what it means on the canvas. */
  key(action: KeyAction): boolean {
    return tabsKey(this.app, this, action);
  }

  readonly place = placeNewTab;

  /** The palette's commands as they are while tabs show. */
  commands(commands: readonly PaletteCommand[]): PaletteCommand[] {
    return tabsCommands(this.app, this, commands);
  }

  /** Opens the card's tab when its workspace shows as tabs; false: the canvas has to show it. */
  goTo(board: Board, id: string): boolean {
    this.sync();
    const node = board.store.view.nodes.find((other) => other.id === id);
    if (this.board !== board || !isTabCard(node)) return false;
    this.screen.activate(id);
    return true;
  }

  /** Shows the card right of the other one; false when the workspace does not show as tabs. */
  splitBeside(board: Board, card: string, beside: string): boolean {
    if (this.board !== board) return false;
    this.screen.splitBeside(card, beside, 'right');
    return true;
  }

  /** What the engine is told that the person sees; null while the canvas shows. */
  viewState(frontmost: boolean): ViewState | null {
    const { canvas } = this.app;
    if (!this.board || this.board !== canvas.current) return null;
    const card = this.screen.activeTabCard;
    return {
      ...canvasViewState(frontmost, seenCanvas(canvas)),
      lifted: realIds(this.screen.paneFrames.keys()).sort(),
      standard: [],
      selection: realIds(card === null ? [] : [card]),
      visible: null,
    };
  }
}

/** What had the keyboard lies in a closed tab, and the browser has taken it away or is about to. */
function nobodyTypes(): boolean {
  const focused = document.activeElement;
  return !focused || focused === document.body || focused.closest('.card:not(.in-pane)') !== null;
}
