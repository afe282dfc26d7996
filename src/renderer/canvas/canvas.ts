import { isCard } from '../../shared/folders.ts';
import type { Frame, Size } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import { NOTE_SIZE, type CardView } from '../cards/card.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import { openingQueue } from '../cards/opening.ts';
import { PlaceholderCard } from '../cards/placeholder-card.ts';
import { fontsLoaded } from '../cards/text-width.ts';
import { nextSpot } from '../geometry/free-spot.ts';
import { roundFrame } from '../geometry/resize.ts';
import { terminalsScaleChanged } from '../terminals/all-terminals.ts';
import { afterPaint } from '../ui/after-paint.ts';
import { byId, listen } from '../ui/element.ts';
import { whenWhole } from '../ui/half-typed.ts';
import { takeKeyboard } from '../ui/sheet.ts';
import { typeAhead, type Ahead } from '../ui/type-ahead.ts';
import { isTextTarget, modalOpen, undoTarget } from '../ui/undo-owner.ts';
import type { Board } from './board.ts';
import type { BoardTools } from './gestures/board-tools.ts';
import { type Tool, CardDraw, isCardTool } from './gestures/card-tools.ts';
import { Gestures } from './gestures/gestures.ts';
import { Linking } from './gestures/linking.ts';
import { CanvasWheel } from './gestures/wheel.ts';
import { wheelOnCanvas } from './gestures/wheel-input.ts';
import { DotGrid } from './grid.ts';
import type { CanvasHost, DeletionResult } from './host.ts';
import { CanvasKeys } from './keys.ts';
import { CanvasMenus } from './menus.ts';
import { arrive } from './motion.ts';
import { FocusMode } from './reading/focus-mode.ts';
import { StandardMode } from './reading/standard-mode.ts';
import { CanvasAreas } from './areas.ts';
import { SwitchingPill } from './switching-pill.ts';
import { planTerminals } from './terminal-plan.ts';
import { ViewCamera } from './view-camera.ts';
import { ViewMoves } from './view-moves.ts';

// The infinite plane. It keeps a board for every workspace that the window opened and shows one at a time. Each concern
// has an object or a file of its own:
//
//   view-camera   the camera on the world      view-moves   taking the view to cards     wheel          wheel, touchpad
//   gestures      presses, by what they hit    linking      cables pulled by hand        keys           the canvas's keys
//   menus         right button, double clicks  card-tools   cards drawn with a tool      terminal-plan  who gets the GPU
//   areas         where it lies in the window

const REFIT_MS = 50;

export class Canvas {
  readonly hooks: CanvasHost;
  readonly viewport = byId('viewport');
  readonly worlds = byId('worlds');
  readonly marquee = byId('marquee');
  current: Board | null = null;
  /** The workspace on screen shows tabs: the world is not zoomed, and the canvas's own gestures and keys stop. */
  tabsMode = false;
  /** Of every workspace that the window opened; hidden ones keep their cards, cameras and terminals. */
  readonly boards = new Map<string, Board>();
  /** Boards that left the screen and still hold GPU-drawn terminals. */
  private readonly leaving = new Set<Board>();
  tool: Tool = 'select';
  /** Comes after the start. */
  boardTools: BoardTools | null = null;
  /** The card whose keyboard came through its tab, with nothing typed or clicked in it since. */
  keyboardByTab: CardView | null = null;

  readonly areas = new CanvasAreas(this);
  readonly view = new ViewCamera(this);
  readonly moves = new ViewMoves(this);
  readonly wheel = new CanvasWheel();
  private readonly grid = new DotGrid(byId<HTMLCanvasElement>('grid'));
  readonly focus = new FocusMode(this);
  readonly standard = new StandardMode(this);
  readonly linking = new Linking(this);
  readonly menus = new CanvasMenus(this);
  readonly keys = new CanvasKeys(this);
  readonly gestures = new Gestures(this);
  readonly cardDraw: CardDraw;
  readonly pill = new SwitchingPill(this.viewport);
  /** Typed on the way to another workspace. */
  private ahead: Ahead | null = null;
  /** Shortcuts pressed on that way, each with what was typed before it. */
  private readonly keysAhead: { typed: string; run(): void }[] = [];
  /** They are there, and may have gone on elsewhere since. */
  private hasArrived = true;
  private areaTimer: ReturnType<typeof setTimeout> | undefined;
  private refitTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(hooks: CanvasHost) {
    this.hooks = hooks;
    this.cardDraw = new CardDraw({
      current: () => this.current,
      tool: () => this.tool,
      setTool: (tool) => this.setTool(tool),
      marquee: this.marquee,
      clickSize: (tool) => hooks.clickSize?.(tool) ?? NOTE_SIZE,
      freeFrame: (size) => this.freeFrame(size),
      bringIn: (frame) => void this.moves.bringIn(frame),
      create: (tool, frame) => hooks.drawCard?.(tool, frame),
    });
    this.viewport.tabIndex = -1;
    this.viewport.append(this.focus.preview);
    this.listen();
    this.watchPixelRatio();
    cardHooks.close = (card) => this.closeCard(card);
    cardHooks.isShown = (card) => this.holds(card);
    fontsLoaded.on(() => {
      for (const board of this.boards.values()) for (const card of board.cards.values()) card.remeasure();
    });
  }

  private listen(): void {
    const { viewport, gestures, menus, keys } = this;
    listen(viewport, 'wheel', (event) => wheelOnCanvas(this, event), { capture: true, passive: false });
    listen(viewport, 'pointerdown', (event) => gestures.pointerDown(event), true);
    listen(viewport, 'click', (event) => gestures.click(event), true);
    listen(viewport, 'dblclick', (event) => menus.controlDoubleClick(event), true);
    listen(viewport, 'dblclick', (event) => menus.doubleClick(event));
    listen(viewport, 'mousedown', (event) => menus.keepKeyboard(event));
    listen(viewport, 'contextmenu', (event) => menus.contextMenu(event));
    listen(viewport, 'focusin', ({ target }) => this.keyboardEntered(target as Element));
    listen(viewport, 'scroll', () => viewport.scrollTo(0, 0)); // the focus inside a card scrolls it into view
    listen(window, 'message', (event) => gestures.pageMessage(event), true);
    listen(window, 'keydown', (event) => keys.escapeLift(event), true);
    listen(window, 'keydown', (event) => keys.keyDown(event));
    listen(window, 'keyup', (event) => keys.keyUp(event));
    listen(window, 'blur', () => keys.setSpace(false));
    listen(window, 'resize', () => {
      this.areas.measure();
      this.view.apply();
      this.areaChanged();
    });
  }

  /** A window that moves to another screen settles at once on its pixels. */
  private watchPixelRatio(): void {
    const query = matchMedia(`(resolution: ${window.devicePixelRatio || 1}dppx)`);
    const changed = () => {
      this.view.apply(true);
      terminalsScaleChanged();
      this.watchPixelRatio();
    };
    query.addEventListener('change', changed, { once: true });
  }

  // Workspaces

  addBoard(board: Board): void {
    this.boards.set(board.id, board);
    board.onReadingChange = (id) => {
      if (this.current === board && this.standard.isInStandardMode(id)) this.refitStandardSoon();
    };
    board.setVisible(false);
    this.worlds.append(board.el);
    board.mounted();
  }

  removeBoard(id: string): void {
    const board = this.boards.get(id);
    if (!board) return;
    if (this.current === board) {
      this.view.stop();
      this.current = null;
    }
    board.dispose();
    board.standard.clear();
    this.boards.delete(id);
  }

  show(id: string): void {
    const board = this.boards.get(id) ?? null;
    const old = this.current;
    if (old && old !== board) {
      this.hasArrived = false;
      this.focus.putBack(false);
      this.view.stop();
      old.setVisible(false);
      const focused = document.activeElement as HTMLElement | null;
      if (old.el.contains(focused)) focused!.blur(); // a page in a card would go on taking what is typed
      this.changeRenderersLater(old);
    }
    if (!old) afterPaint(() => this.resume()); // the workspace before may have gone, and the keyboard with it
    this.current = board;
    board?.setVisible(true);
    if (board) this.focus.reconcile(board);
    this.view.apply(true);
    for (const terminal of board?.terminals ?? []) terminal.channel.shown();
  }

  /** The person is on the way to another workspace. */
  showSwitching(text: string): void {
    this.pill.show(text, this.areas.unobscured);
    const focused = document.activeElement;
    if (focused === document.body || this.viewport.contains(focused)) this.ahead ??= typeAhead(this.viewport);
  }

  /** Who is on the way to another workspace means the cards there. */
  whenThere(run: () => void): void {
    if (this.switchingText === null && !this.ahead && this.keysAhead.length === 0) run();
    else this.keysAhead.push({ typed: this.ahead?.clear() ?? '', run });
  }

  hideSwitching(): void {
    this.pill.hide();
    if (this.ahead || this.keysAhead.length > 0) afterPaint(() => whenWhole(() => this.arrive()));
  }

  /** They go on in the card where they were there, and so does what they have typed since. */
  private arrive(): void {
    const { ahead, current } = this;
    if (this.switchingText !== null) return; // on the way to yet another one
    if (this.hasArrived && !ahead && this.keysAhead.length === 0) return;
    this.hasArrived = true;
    this.ahead = null;
    this.resume();
    const last = ahead?.() ?? '';
    let isLed = false;
    const write = (typed: string): void => {
      if (!typed) return;
      const inUse = current?.cards.get(current.chosen.activeId ?? '');
      if (!isLed || inUse?.el.contains(document.activeElement)) inUse?.goOnTyping(typed, ahead?.pasted);
      else document.execCommand('insertText', false, typed); // into the field that the key before has opened
    };
    for (const { typed, run } of this.keysAhead.splice(0)) {
      write(typed);
      run();
      isLed = true;
    }
    write(last);
  }

  get switchingText(): string | null {
    return this.pill.text;
  }

  planTerminals(): void {
    if (this.leaving.size === 0 && !openingQueue.isHeld) planTerminals(this);
  }

  /** Changing a terminal's renderer is slow, so a switched workspace paints first. */
  private changeRenderersLater(left: Board): void {
    this.leaving.add(left);
    if (this.leaving.size > 1) return;
    afterPaint(() => {
      for (const board of this.leaving) {
        if (board !== this.current) for (const terminal of board.terminals) terminal.plan('dom', false, 1);
      }
      this.leaving.clear();
      this.planTerminals();
      whenWhole(() => this.arrive());
    });
  }

  refitStandardSoon(): void {
    if (this.tabsMode) return;
    clearTimeout(this.refitTimer);
    this.refitTimer = setTimeout(() => this.standard.refit(), REFIT_MS);
  }

  /** The sidebar came or went, or the window has another size. */
  areaChanged(): void {
    clearTimeout(this.areaTimer);
    this.areaTimer = setTimeout(() => {
      if (this.tabsMode) return;
      if (this.current) this.focus.relayout(this.current);
      this.standard.refit();
    }, REFIT_MS);
  }

  // The dots behind the cards

  drawGrid(): void {
    if (this.current && !openingQueue.isHeld) this.grid.draw(this.current.cam, this.areas.size);
    else this.grid.clear();
  }

  themeChanged(): void {
    this.grid.color = null;
    this.drawGrid();
  }

  /** The first picture is on screen: now comes what it could do without. */
  async complete(): Promise<void> {
    await new Promise<void>(whenWhole); // keys that have been pressed are answered first
    openingQueue.release();
    this.planTerminals();
    this.drawGrid();
  }

  // Cards

  /** Whether this very card is on the board that is shown. */
  holds(card: CardView): boolean {
    return this.current?.cards.get(card.id) === card;
  }

  select(ids: Iterable<string>, primary: string | null = null): void {
    this.current?.chosen.select(ids, null, primary);
    this.selectionChanged();
  }

  /** The person uses the content of a card: it becomes the selected one, and its content has the mouse. */
  use(board: Board, id: string): void {
    const { chosen, cards } = board;
    if (board !== this.current) return;
    if (!cards.has(id)) {
      if (board.isUnsaved(id)) board.onIntent?.({ kind: 'openTab', node: id }); // it was not saved, and says why
      return;
    }
    if (chosen.activeId !== id || !chosen.selection.has(id)) {
      this.select([id]);
      chosen.activate(id);
      this.selectionChanged();
    }
    board.onTouch?.(id);
  }

  /** The Tab key and the menu of a text bring the keyboard into cards too: whoever has it is the card in use. */
  private keyboardEntered(target: Element): void {
    const { current: board, tabsMode } = this;
    const card = this.cardOf(target);
    if (!board || !card || tabsMode || !isCard(card.node) || !card.content.contains(target)) return;
    if (board.chosen.activeId !== card.id) this.use(board, card.id);
  }

  /** The whole group, without moving the view. */
  selectGroup(group: string): void {
    this.current?.chosen.select(this.current.groupOnCanvas(group), group);
    this.selectionChanged();
  }

  selectCable(id: string): void {
    this.current?.chosen.selectCable(id);
    this.selectionChanged();
  }

  private selectionChanged(): void {
    this.keys.startAnew();
    this.planTerminals();
    this.hooks.changed();
  }

  /** Selects the card alone and gives its content the keyboard; the camera stays. */
  focusCard(card: CardView): void {
    const board = this.current;
    if (!board) return;
    if (this.tabsMode) {
      this.hooks.showTab?.(card.id, true);
      return;
    }
    if (board.away.liftedId !== null && board.away.liftedId !== card.id) this.focus.putBack(false);
    board.chosen.select([card.id]);
    board.chosen.activate(card.id);
    this.planTerminals();
    this.markKeyboardByTab(null);
    takeKeyboard(() => card.goOn());
    board.onTouch?.(card.id);
    this.hooks.changed();
  }

  /** In a workspace that comes back, the person goes on in the card where they were, unless they write elsewhere. */
  resume(): void {
    const board = this.current;
    const card = board?.cards.get(board.chosen.activeId ?? '');
    if (!board || !card || modalOpen()) return;
    const focused = document.activeElement;
    const isLeft = this.viewport.contains(focused) && !board.el.contains(focused); // in the workspace before
    if (isLeft || !isTextTarget(undoTarget(focused))) card.goOn();
  }

  raise(board: Board, card: CardView): void {
    if (!has('raise')) return;
    const highest = Math.max(...[...board.cards.values()].map(({ node }) => node.z));
    if (card.node.z < highest) this.hooks.intent(board, { kind: 'raiseNode', node: card.id });
  }

  /** Where a dragged card comes to rest: it flies to the nearest place on the grid of 10. */
  land(card: CardView): Frame {
    const from = card.frame;
    const onGrid = (value: number) => Math.round(value / 10) * 10;
    const to = roundFrame({ ...from, x: onGrid(from.x), y: onGrid(from.y) });
    if (to.x !== from.x || to.y !== from.y) {
      card.setFrame(to);
      arrive(card.el, from, to);
    }
    return to;
  }

  /** The card that encloses this element. The card element itself is see-through, unless it is a bare board item. */
  cardOf(target: EventTarget | null): CardView | null {
    const el = target instanceof Element ? target.closest<HTMLElement>('.card') : null;
    if (!el || (el === target && !el.classList.contains('bare'))) return null;
    return this.current?.cards.get(el.dataset.id ?? '') ?? null;
  }

  cardAtPoint(x: number, y: number): CardView | null {
    return this.cardOf(document.elementFromPoint(x, y));
  }

  closeCard(card: CardView): void {
    if (card instanceof PlaceholderCard) return;
    for (const board of this.boards.values()) {
      if (board.cards.get(card.id) !== card) continue;
      this.hooks.intent(board, { kind: 'deleteNodes', nodes: [card.id] });
      return;
    }
  }

  deleteSelection(): DeletionResult {
    return this.keys.deleteSelection();
  }

  markKeyboardByTab(card: CardView | null): void {
    if (card === this.keyboardByTab) return;
    this.keyboardByTab?.setUndoByTab(false);
    this.keyboardByTab = card;
    card?.setUndoByTab(true);
  }

  /** Some cards take the keyboard from a press on their tab; until something is typed, Ctrl+Z stays the canvas's. */
  enterByTab(board: Board, card: CardView, withKeyboard = true): void {
    if (!card.keyboardOnTab || board !== this.current) return;
    board.chosen.activate(card.id);
    this.planTerminals();
    if (!withKeyboard) return;
    card.focusContent();
    this.markKeyboardByTab(card);
  }

  /** An undo key that reached a page inside a card, while the keyboard was there only by the card's tab. */
  undoFromCard(card: CardView, redo: boolean): void {
    if (card !== this.keyboardByTab || modalOpen() || this.tabsMode || !this.holds(card)) return;
    if (redo) this.hooks.redo?.();
    else this.hooks.undo?.();
  }

  // Tools, cables and names

  /** A free place for one more card, in the middle of the view or near it. */
  freeFrame(size: Size, board = this.current): Frame {
    const taken = [...(board?.cards.values() ?? [])].map(({ frame }) => frame);
    return nextSpot(board?.cam ?? this.view.cam, this.areas.area, size, taken);
  }

  toolAvailable(tool: Tool): boolean {
    if (tool === 'select' || tool === 'hand') return true;
    if (!isCardTool(tool)) return has('board');
    const feature = { fileTree: 'files', portal: 'portals', draw: 'draw', terminal: null, note: null }[tool];
    return (
      this.hooks.drawCard !== undefined && this.hooks.makesCard?.(tool) !== false && (feature === null || has(feature))
    );
  }

  setTool(tool: Tool): void {
    if (tool === this.tool) return;
    if (tool !== 'select' && this.cardDraw.drawing) this.cardDraw.cancel();
    this.tool = tool;
    document.body.classList.toggle('hand-tool', tool === 'hand');
    document.body.classList.toggle('text-tool', tool === 'text');
    document.body.classList.toggle('shape-tool', tool !== 'select' && tool !== 'hand' && tool !== 'text');
    this.hooks.changed();
  }

  get isLinking(): boolean {
    return this.linking.following;
  }

  startLinking(card?: CardView): void {
    this.linking.start(card);
  }

  linkGesture(card: CardView, event: PointerEvent): void {
    this.linking.press(card, event);
  }

  cancelLinking(): void {
    this.linking.cancel();
  }

  rename(card: CardView): Promise<void> {
    return this.menus.rename(card);
  }

  renameGroup(group: string): Promise<void> {
    return this.menus.renameGroup(group);
  }
}
