// The open tab below the title: every card of it stands in a pane. The cards stay in the board's own layer, which is not
// zoomed in tabs mode, so a pane's rectangle is one of the window.

import type { Frame, Size } from '../../shared/frame.ts';
import { roundEdges, sameFrame } from '../../shared/rects.ts';
import { arrangePanes } from '../../shared/tabs-placement.ts';
import type { Board } from '../canvas/board.ts';
import type { CardView } from '../cards/card.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import { NOTE_COLORS } from '../notes/colors.ts';
import { h, listen, placeAt } from '../ui/element.ts';
import { titleOf } from './chip.ts';
import { Dividers } from './dividers.ts';
import { PaneHeader } from './pane-header.ts';
import type { TabsScreen } from './screen.ts';
import { PANE_MARGIN, TITLE_HEIGHT } from './title.ts';

const PANE_BOTTOM = 13;
/** After the last resize of the window, terminals take their new rows and columns. */
const RESIZE_MS = 150;

const noteHeader = (name: string | null | undefined): string =>
  (NOTE_COLORS.find((color) => color.name === name) ?? NOTE_COLORS.find((color) => color.name === 'yellow')!).header;

export class PaneArea {
  readonly el = h('div', 'tabs-panes');
  readonly dividers: Dividers;
  area: Frame = { x: 0, y: 0, w: 1, h: 1 };
  /** The panes shown, by card, in the order of the tab's tree. */
  frames: ReadonlyMap<string, Frame> = new Map();

  private readonly screen: TabsScreen;
  private readonly headers = new Map<string, PaneHeader>();
  private resizeHold: ReturnType<typeof setTimeout> | undefined;
  /** The window's, as last laid out. */
  private size: Size | null = null;

  constructor(screen: TabsScreen) {
    this.screen = screen;
    this.dividers = new Dividers(screen, this);
  }

  /** The panes follow the window at once, what runs in them when it rests. */
  private followWindow(size: Size): void {
    const before = this.size;
    this.size = size;
    if (!before || (before.w === size.w && before.h === size.h)) return;
    clearTimeout(this.resizeHold);
    this.resizeHold = setTimeout(() => {
      this.resizeHold = undefined;
      this.release();
    }, RESIZE_MS);
  }

  /** The terminals that kept their rows and columns take those of their panes. */
  release(): void {
    for (const card of this.screen.board?.cards.values() ?? []) {
      if (!card.holding) continue;
      card.holding = false;
      card.resized();
    }
  }

  layout(board: Board): void {
    const { canvas, leftInset } = this.screen.host;
    const left = leftInset();
    this.followWindow(canvas.areas.size);
    const { w, h: height } = canvas.areas.size;
    this.area = {
      x: left + PANE_MARGIN,
      y: TITLE_HEIGHT,
      w: Math.max(1, w - left - 2 * PANE_MARGIN),
      h: Math.max(1, height - TITLE_HEIGHT - PANE_BOTTOM),
    };
    placeAt(this.el, this.area);
    const { openTab } = this.screen;
    const { panes, gaps } = openTab
      ? arrangePanes(openTab, this.area, this.dividers.liveFractions)
      : { panes: [], gaps: [] };
    this.frames = new Map(panes.map(({ card, rect }) => [card, roundEdges(rect)]));
    for (const card of board.cards.values()) if (!this.frames.has(card.id)) this.putAway(board, card);
    for (const [id, frame] of this.frames) {
      const card = board.cards.get(id);
      if (card) this.place(board, card, frame);
    }
    for (const [id, frame] of this.frames) {
      const card = board.cards.get(id);
      if (card) this.showHeader(board, card, frame.w); // measures: the page is laid out once, with all panes in place
    }
    for (const [id, { el }] of this.headers) {
      if (!board.cards.has(id)) this.headers.delete(id);
      else if (!this.frames.has(id)) el.remove(); // it comes back as it was
    }
    this.dividers.place(gaps);
  }

  private get split(): boolean {
    return this.frames.size > 1;
  }

  /** What runs in a terminal draws itself again for each size, so one without a session begins with that of an open tab. */
  private putAway(board: Board, card: CardView): void {
    const terminal = card.paneParked ? null : board.asTerminal(card);
    if (terminal && !card.tabPane && terminal.state !== 'live') card.setTabPane({ screen: this.area, focused: false });
    this.park(card);
  }

  private park(card: CardView): void {
    if (card.tabPane) card.parkPane();
  }

  private place(board: Board, card: CardView, frame: Frame): void {
    const focused = this.split && card.id === this.screen.activeCard;
    const before = card.tabPane;
    if (before && before.focused === focused && sameFrame(before.screen, frame)) return;
    const busy = this.dividers.dragging || this.resizeHold !== undefined;
    const held = card.holding;
    card.holding = busy && before !== null && board.asTerminal(card) !== null;
    card.setTabPane({ screen: frame, focused });
    if (held && !card.holding) card.resized();
  }

  private showHeader(board: Board, card: CardView, width: number): void {
    const { host } = this.screen;
    const { node } = card;
    const isNote = node.kind === 'note';
    if (isNote) card.el.style.setProperty('--note-header', noteHeader(node.note?.color));
    let header = this.headers.get(card.id);
    if (!header) this.headers.set(card.id, (header = this.makeHeader(card.id)));
    if (header.el.parentElement !== card.el) card.el.append(header.el);
    const spec = {
      title: titleOf(node),
      icon: host.cardIcon(node, card, 14),
      place: host.placeText(node),
      status: host.status(card.id),
      items: host.paneItems(board, card),
      split: this.split,
      voice: isNote,
    };
    header.update(spec, width);
  }

  private makeHeader(id: string): PaneHeader {
    const { screen } = this;
    const { drops, host } = screen;
    const header = new PaneHeader(id, {
      more: (button) => screen.board && host.tabMenu(screen.board, id, button.getBoundingClientRect()),
      unsplit: () => screen.unsplit(id),
      closePane: () => screen.board && host.closeCards(screen.board, [id]),
      menu: (at) => screen.board && host.tabMenu(screen.board, id, at),
      dragStart: (event) => drops.dragStart(event, id),
      voice: () => {
        const card = screen.board?.cards.get(id);
        if (card) cardHooks.voice?.(card);
      },
    });
    listen(header.el, 'dragend', () => drops.dragEnd());
    return header;
  }

  /** Closes the open tab. */
  leave(board: Board): void {
    clearTimeout(this.resizeHold);
    this.resizeHold = undefined;
    this.size = null;
    for (const { el } of this.headers.values()) el.remove();
    this.headers.clear();
    for (const card of board.cards.values()) {
      card.holding = false;
      this.park(card);
    }
    this.frames = new Map();
    this.dividers.clear();
  }
}
