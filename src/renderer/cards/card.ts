import type { Frame, Node, Size } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { MIN_SIZE } from '../geometry/resize.ts';
import { closeButton, eyeButton, nameButton } from './card-buttons.ts';
import { CardFace, HEADER, px, type LiftPlacement, type PanePlacement } from './card-face.ts';
import { cardHooks } from './card-hooks.ts';
import type { CardSignal } from './card-signal.ts';
import { snapRect, type LineWidths, type PixelGrid } from './outline.ts';

// A card stands in one of three places:
//
//   on the canvas              its frame, on whole device pixels of the view at rest
//   lifted or docked           a rectangle of the window, at screen size inside the zoomed world
//   in a pane of tabs mode     a rectangle of the window, in a world that is not zoomed

/** Height of the bar under a card's content. */
export const FOOTER = 28;
export const PANE_HEADER = 32;
export const PANE_FOOTER = 26;
export const NOTE_SIZE: Size = { w: 340, h: 300 };
export const TERMINAL_SIZE: Size = { w: 640, h: 400 };

/** Where cables meet a card. `tab` is how far from its left edge a cable from above has to stay. */
export interface CableRect extends Frame {
  tab: number;
}

const sameSize = (one: Size, other: Size) => one.w === other.w && one.h === other.h;

/** The base of every card, whatever it shows. */
export class CardView extends CardFace {
  readonly nameEl = nameButton(this);
  readonly closeEl = closeButton(this);
  /** The content takes the mouse. */
  active = false;
  /** Tabs mode drags a divider, or the window is being resized: terminals keep their rows and columns. */
  holding = false;
  /** The keyboard came through the tab, and nothing was typed or clicked in the content since. */
  undoByTab = false;

  constructor(node: Node, shielded = false) {
    super(node, shielded);
    this.titleEl.after(this.nameEl);
    this.tab.append(this.closeEl);
    this.blurCover.append(eyeButton(this));
    this.showIcon();
    this.showBlur();
    this.place();
  }

  get id(): string {
    return this.node.id;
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
    this.passingLines = null;
    this.place();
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
    this.el.classList.remove('pane-parked');
    this.el.classList.toggle('in-pane', pane !== null);
    this.el.classList.toggle('pane-focused', pane?.focused === true);
    const moved = was !== (pane !== null);
    this.place();
    if (moved) this.remeasure();
    if (moved || !sameSize(before, this.shownSize)) this.didResize();
  }

  /** The card's tab is closed: it keeps the pane's size, so that a terminal keeps its rows and columns. */
  parkPane(): void {
    if (!this.tabPane) return;
    this.paneParked = this.tabPane;
    this.tabPane = null;
    this.el.classList.remove('in-pane', 'pane-focused');
    this.el.classList.add('pane-parked');
    this.place();
  }

  /** The element first stands in the page. */
  mounted(): void {}

  /** Gives the content the keyboard. */
  focusContent(): void {}

  /** The person comes back to the card, and goes on where they were in it. */
  goOn(): void {
    this.focusContent();
  }

  /** Takes what the person typed for the card before they could be in it. Some of it may have been pasted. */
  goOnTyping(_text: string, _pasted = false): void {}

  /** Opens the search in the content. */
  showFind(): void {}

  /**
   * Copies what is chosen in the card; of files with `_items` the files themselves, else their paths. False: it leaves that to
   * others, or has not the keyboard.
   */
  copyChosen(_items: boolean): boolean {
    return false;
  }

  /** Puts what was copied where the keyboard is in the card. False: as above. */
  pasteHere(): boolean {
    return false;
  }

  /** Whether a press there belongs to the content, even while the card is not active. */
  ownsPointer(_target: Element): boolean {
    return false;
  }

  /** The view came to rest at this zoom. */
  settled(_zoom: number): void {}

  /** The content shows at another size. */
  didResize(): void {}

  /** The card stays open while another tab of its folder shows: it holds what would go with it. */
  get staysBehind(): boolean {
    return this.isUnsaved;
  }

  /** Another tab shows in its place now. */
  wentBehind(): void {}

  /** The end of every `update`. */
  updated(): void {}

  activeChanged(): void {}

  // What they use as it is.

  /** Takes a new record of the same node. With `keepFrame` a running gesture keeps the card where it is. */
  update(node: Node, keepFrame = false): void {
    const isNew = node !== this.node; // every change comes to all cards, and mostly concerns a few
    this.node = node;
    const title = node.title || t('Sem título');
    if (title !== this.titleEl.textContent && !this.tab.querySelector('input')) this.setTitle(node.title);
    const { frame } = this;
    const resized = !keepFrame && !sameSize(node.frame, frame);
    const moved = !keepFrame && (node.frame.x !== frame.x || node.frame.y !== frame.y);
    if (moved || resized) this.setFrame(node.frame);
    if (resized) this.didResize();
    if (isNew) {
      this.showIcon();
      this.showBlur();
    }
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

  setSignal(signal: CardSignal | null): void {
    if (this.showSignal(signal)) cardHooks.looked?.(this);
  }

  setUnsaved(on: boolean): void {
    if (this.showUnsaved(on)) cardHooks.looked?.(this);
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
}
