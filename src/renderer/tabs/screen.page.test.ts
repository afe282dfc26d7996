/*
 * Drives a TabsScreen over a real board in a browser page and checks geometry, keyboard focus and
 * the intents that are sent. open() builds the stage, a host made of stubs and the screen; from
 * then on a store change renders the board and then syncs the screen. Many assertions can
 * therefore follow a call directly, while those on focus and on the fitting of chips wait for a
 * frame. The expected numbers are window pixels, so the stylesheets and the fixed viewport belong
 * to the setup.
 */
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/buttons.css';
import '../styles/app.css';
import '../styles/canvas.css';
import '../styles/terminal.css';
import '../styles/sidebar.css';
import '../styles/tabs.css';
import '../styles/tabs-header.css';
import { page, userEvent } from '@vitest/browser/context';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { terminal } from '../../../test/cards.ts';
import { node, openStage, workspace, type Stage } from '../../../test/pages/canvas-stage.ts';
import { point, press } from '../../../test/pages/hand.ts';
import type { Node, TabPane, Workspace } from '../../shared/workspace.ts';
import { setFeatures } from '../base/features.ts';
import { Board } from '../canvas/board.ts';
import { cardKinds } from '../canvas/card-kinds.ts';
import { CardView } from '../cards/card.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { installCards } from '../window/known-cards.ts';
import { WorkspaceStore } from '../workspaces/store.ts';
import type { TabsHost } from './host.ts';
import { TabsScreen } from './screen.ts';
import { TAB_DRAG } from './tab-data.ts';

// The tabs screen over a real board, without the window around it. Window: 1200 × 800, no sidebar, so the panes stand in
// the area from (12, 54) to (1188, 787).

/** A card whose content can have the keyboard, and that counts how often it took another size. */
class FieldCard extends CardView {
  readonly field = document.createElement('textarea');
  sizes = 0;
  constructor(made: Node) {
    super(made, true);
    this.content.append(this.field);
  }
  override focusContent(): void {
    this.field.focus();
  }
  override didResize(): void {
    // A held card has yet to take its new size, so it does not count until it is let go.
    if (!this.holding) this.sizes++;
  }
}

/**
 * Two panes side by side with equal shares. Card c is not named in the tabs, yet it shows up as
 * the second chip, after the split.
 */
const SPLIT: TabPane = { axis: 'row', children: [{ card: 'a' }, { card: 'b' }], fractions: [0.5, 0.5] };
const split = { tabs: { groups: { none: { tabs: [SPLIT], active: 'a' } } } };

/**
 * Filled by open(), which a test has to call before it uses view(), chips() or the screen.
 */
let stage: Stage;
let screen: TabsScreen;
let host: TabsHost;

/**
 * Builds everything in the order it depends on: the stage, the host that wraps its canvas, the
 * screen, and last a first sync. Extra workspace fields such as a split or folders come in through
 * the second argument.
 */
function open(nodes: readonly Node[], more: Partial<Workspace> = {}): void {
  // A change reported while screen.sync() is running must not start another sync inside it.
  let syncing = false;
  const sync = () => {
    if (syncing || !screen) return;
    syncing = true;
    screen.sync();
    syncing = false;
  };
  stage = openStage(workspace(nodes, { view: 'tabs', ...more }), { changed: sync });
  const { board, canvas } = stage;
  host = {
    canvas,
    // Sends the screen's intents through the canvas hook, where the tests read them back from
    // stage.sent.
    intent: (_, intent) => canvas.hooks.intent(board, intent),
    status: () => null,
    cardIcon: () => '<svg viewBox="0 0 15 15" width="15" height="15"></svg>',
    serverName: () => null,
    placeText: () => null,
    paneItems: () => [],
    tabMenu: vi.fn(),
    newTab: vi.fn(),
    closeCards: vi.fn(),
    used: vi.fn(),
    typed: vi.fn(),
    sidebarHidden: () => false,
    floatingRight: () => 0,
    // With no inset the pane area begins at its margin alone, x = 12.
    leftInset: () => 0,
    togglePalette: vi.fn(),
    setView: vi.fn(),
    showsTabs: () => true,
  };
  screen = new TabsScreen(host, document.getElementById('app')!);
  // The board renders first, so the screen lays out the cards that the new state calls for.
  board.store.onChange = () => {
    board.render();
    sync();
  };
  sync();
}

/**
 * Cards 400 wide at steps of 500 do not overlap on the canvas.
 */
const cards = (count: number, more: Partial<Node> = {}) =>
  Array.from({ length: count }, (_, index) => node(`n${index}`, { x: index * 500, y: 0, w: 400, h: 300 }, more));

/**
 * Three cards: a and b are the ones the split holds, and c is a neighbour with a tab of its own.
 */
const pair = () => ['a', 'b', 'c'].map((id, index) => node(id, { x: index * 500, y: 0, w: 400, h: 300 }));

const view = (id: string) => stage.board.cards.get(id) as FieldCard;
/**
 * Resolves in a task after the next animation frame, so callbacks already queued for that frame
 * have run by then.
 */
const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
const chips = () => [...screen.el.querySelectorAll<HTMLElement>('.tab-chip:not([hidden])')];
const centre = (el: Element) => {
  const { x, y, width, height } = el.getBoundingClientRect();
  return [x + width / 2, y + height / 2] as const;
};

beforeAll(() => page.viewport(1200, 800));

beforeEach(() => {
  setFeatures(['tabs']);
  installCards();
  // Set after installCards(), so that this kind makes cards that count their sizes.
  cardKinds.set('fileTree', { shows: () => true, create: (made) => new FieldCard(made) });
});

test('the open tab fills the window, its closed neighbours keep their size, and the canvas gets everything back', () => {
  open(pair());
  const where = () => view('a').el.getBoundingClientRect();
  // The width is 1200 less a margin of 12 on both sides; the height is 800 less 54 above and 13
  // below.
  expect(where()).toMatchObject({ x: 12, y: 54, width: 1176, height: 733 });
  screen.activate('b');
  // Taken while a is parked behind b. The same count after its return shows that a parked pane
  // comes back without a resize.
  const sizes = view('a').sizes;
  screen.activate('a');
  expect(view('a').sizes).toBe(sizes);
  expect([...stage.board.chosen.selection]).toEqual(['a']);

  void stage.board.store.intent({ kind: 'tabsSetView', view: 'canvas' });
  expect(screen.active).toBe(false);
  expect(where()).toMatchObject({ x: 0, y: 0, width: 400, height: 300 });
  // Leaving the mode must take every class and element of the panes off the cards, or the canvas
  // would show them wrongly.
  expect(document.querySelectorAll('.in-pane, .pane-parked, .pane-header, .pane-divider')).toHaveLength(0);
  expect(view('b').shownSize).toEqual({ w: 400, h: 300 });
});

test('tabs that do not fit are counted and listed, and the open one always shows', async () => {
  open(cards(20, { title: 'Um cartão de nome bem comprido' }));
  // Opens the last card, the one that would fall off the strip if only the order counted.
  screen.activate('n19');
  await frame();
  const shown = chips().length;
  expect(chips().at(-1)!.classList.contains('active')).toBe(true);
  const strip = screen.title.strip.el.getBoundingClientRect();
  expect(chips().at(-1)!.getBoundingClientRect().right).toBeLessThanOrEqual(strip.right);
  expect(screen.title.corner.el.getBoundingClientRect().right).toBeLessThanOrEqual(1188);
  expect(screen.title.strip.moreButton.textContent).toBe(String(20 - shown));

  screen.title.strip.moreButton.click();
  const rows = () => document.querySelectorAll<HTMLElement>('.tabs-list-row');
  expect(rows()).toHaveLength(20 - shown);
  rows()[0]!.click();
  expect(rows()).toHaveLength(0);
  // The strip holds the first cards plus n19, so the first one left out is n(shown - 1). With 6
  // chips these are n0 to n4 and n19, and the first row is n5.
  expect(screen.activeTabCard).toBe(`n${shown - 1}`);
});

test('a divider sends its shares once, when it is let go, and leaves each pane its least size', () => {
  open(pair(), split);
  const [x, y] = centre(screen.el.querySelector('.pane-divider')!);
  const hand = press(x, y).to(x + 100, y);
  // Each pane starts 585 wide, half of 1176 less a gap of 6, and the drag adds 100 to a.
  expect(view('a').el.offsetWidth).toBe(685);
  // Far past the limit: b stops at its least width of 180, and nothing has been sent while the
  // hand is still down.
  hand.to(1190, y);
  expect(stage.sent).toEqual([]);
  hand.release();
  expect(stage.sent).toMatchObject([{ kind: 'tabsSetFractions', card: 'a', path: [] }]);
  expect(view('b').el.offsetWidth).toBe(180);
  // A press without a move changes no share, so the count of sent intents stays at one.
  press(...centre(screen.el.querySelector('.pane-divider')!)).release();
  expect(stage.sent).toHaveLength(1);
});

test('a terminal takes its new columns when the divider or the window rests, other cards at once', async () => {
  open([terminal('a'), node('b', { x: 500, y: 0, w: 400, h: 300 })], split);
  const { term } = stage.board.cards.get('a') as TerminalCard;
  const [{ cols }, { sizes }] = [term, view('b')];
  const [x, y] = centre(screen.el.querySelector('.pane-divider')!);
  // Two moves, so the plain card takes two sizes while the terminal is held at its old columns.
  const hand = press(x, y)
    .to(x - 50, y)
    .to(x - 200, y);
  expect([term.cols, view('b').sizes]).toEqual([cols, sizes + 2]);
  // Letting go releases the held terminal, now about 200 px narrower, and it takes its columns at
  // once.
  hand.release();
  expect(term.cols).toBeLessThan(cols - 20);

  const narrow = term.cols;
  stage.canvas.viewport.style.width = '1000px';
  window.dispatchEvent(new Event('resize'));
  // The panes follow the window immediately (988 is 1000 less the margin), but the terminal keeps
  // its columns until the resize timer has run out.
  expect([view('b').el.getBoundingClientRect().right, term.cols]).toEqual([988, narrow]);
  await vi.waitFor(() => expect(term.cols).toBeLessThan(narrow));
});

// The mode ends with the hand still down. One entry in the list means that leaving and the later
// release together send the shares just once.
test('a divider that goes while it is dragged sends what it had', () => {
  open(pair(), split);
  const [x, y] = centre(screen.el.querySelector('.pane-divider')!);
  const hand = press(x, y).to(x + 50, y);
  void stage.board.store.intent({ kind: 'tabsSetView', view: 'canvas' });
  hand.release();
  expect(stage.sent.map(({ kind }) => kind)).toEqual(['tabsSetFractions']);
});

test('a tab dropped on a pane splits it on the nearest side; its own place refuses it', async () => {
  open(pair(), split);
  // One DataTransfer serves all the events, as in a real drag, so what dragstart writes can still
  // be read at the drop.
  const dataTransfer = new DataTransfer();
  const drag = (type: string, el: Element, x: number, y: number) => {
    const event = new DragEvent(type, { dataTransfer, clientX: x, clientY: y, bubbles: true, cancelable: true });
    el.dispatchEvent(event);
    // For dragover, a prevented default is how a page says that it accepts a drop here.
    return event.defaultPrevented;
  };
  const shield = screen.el.querySelector<HTMLElement>('.pane-drop-shield')!;
  drag('dragstart', chips()[1]!, 0, 0);
  await frame();
  expect([dataTransfer.getData(TAB_DRAG), shield.hidden]).toEqual(['c', false]);
  expect(drag('dragover', shield, 1180, 400)).toBe(true);
  // Pane a spans y from 54 to 787, so 780 is nearest to its bottom edge, and the drop below has to
  // name that side.
  expect(drag('dragover', shield, 300, 780)).toBe(true);
  drag('drop', shield, 300, 780);
  expect(stage.sent.at(-1)).toEqual({ kind: 'tabsSplit', card: 'c', beside: 'a', side: 'bottom' });
  expect(shield.hidden).toBe(true);
  // Card c now stands in the lower half under a, so this point is its own place. The point at y =
  // 70 lies in a, near its top, and is still a valid target.
  expect(screen.dropAt('c', 300, 700)).toBeNull();
  expect(screen.dropAt('c', 300, 70)).toMatchObject({ side: 'top', rect: { x: 12, y: 54, w: 585 } });
});

test('the keyboard follows clicks, numbers and directions, and a click elsewhere wins over a pane that is to come', async () => {
  open(pair(), split);
  // Numbers count tabs, not panes: the split is the first and c the second.
  screen.activateNumber(2);
  await frame();
  expect([screen.activeTabCard, document.activeElement]).toEqual(['c', view('c').field]);
  // Stepping forward from the last tab wraps round to the split.
  screen.step(1);
  screen.goToPane('right');
  await frame();
  expect(document.activeElement).toBe(view('b').field);
  expect(view('b').el.classList.contains('pane-focused')).toBe(true);

  const sent = stage.sent.length;
  // The request for c is still waiting for its frame when the header of a is pressed, and the
  // press must win. There is no ninth tab, so that call sends nothing, and the only intent is the
  // one for a.
  screen.focusCard('c'); // its tab is closed
  const [x, y] = centre(view('a').el.querySelector('.pane-header')!);
  press(x, y).release();
  screen.activateNumber(9);
  await frame();
  expect(document.activeElement).toBe(view('a').field);
  expect(stage.sent.slice(sent)).toEqual([{ kind: 'tabsActivate', card: 'a' }]);
  // Focus that arrives in a pane by itself, without a call to the screen, also makes that pane the
  // current one.
  view('b').field.focus();
  expect([screen.activeTabCard, screen.currentCard]).toEqual(['b', 'b']);
});

test('plain typing in a pane is told, shortcuts are not', () => {
  open(pair());
  const type = (more = {}) =>
    view('a').field.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true, ...more }));
  // The shortcut goes first, so that the check for no calls means something; the plain key then
  // has to account for the only call.
  type({ ctrlKey: true });
  expect(host.typed).not.toHaveBeenCalled();
  type();
  expect(host.typed).toHaveBeenCalledExactlyOnceWith('a');
});

test('a split closes whole by its chip and part by part with the key', async () => {
  open(pair(), split);
  view('a').field.focus();
  await userEvent.click(chips()[0]!.querySelector('.tab-chip-close')!);
  // closeCards is a stub, so both cards are still there afterwards and the test can go on with b
  // alone.
  expect(host.closeCards).toHaveBeenLastCalledWith(stage.board, ['a', 'b']);
  expect(document.activeElement).toBe(view('a').field); // there may be a question, and “no” the answer
  view('b').field.focus();
  screen.closeCurrent();
  expect(host.closeCards).toHaveBeenLastCalledWith(stage.board, ['b']);
  screen.unsplit('b');
  // Taking b out leaves a open, and the chips become a, b and c.
  expect([screen.activeTabCard, chips().length]).toEqual(['a', 3]);
});

test('a closed tab of a folder has a card of its own while the mode lasts', () => {
  const folders = { f: { active: 'a', order: ['a', 'b'], frame: { x: 0, y: 0, w: 400, h: 300 } } };
  open(pair(), { folders });
  // The folder shows only its active card on the board; b gets a view when its tab is first
  // opened.
  expect(stage.board.cards.has('b')).toBe(false);
  screen.activate('b');
  const card = view('b');
  expect(card.el.getBoundingClientRect()).toMatchObject({ x: 12, width: 1176 });
  screen.activate('c');
  // The same object, so what the card holds survives a switch to another tab.
  expect(view('b')).toBe(card);
  void stage.board.store.intent({ kind: 'tabsSetView', view: 'canvas' });
  expect(stage.board.cards.has('b')).toBe(false);
});

test('a workspace that goes to the back as tabs keeps its panes’ sizes until it comes back', () => {
  open(pair());
  const card = view('a');
  const { sizes } = card;
  const { canvas, board } = stage;
  // Its requests stay unanswered; the second workspace is only there to be shown in front of the
  // first.
  const store = new WorkspaceStore({ request: () => new Promise(() => {}) }, workspace([], { id: 'other' }), 1);
  canvas.addBoard(new Board(store, { x: 0, y: 0, zoom: 1 }));
  canvas.show('other');
  // The panes are gone from the page while the other workspace shows, yet the card has taken no
  // other size when it returns.
  expect([screen.active, document.querySelectorAll('.in-pane').length, canvas.tabsMode]).toEqual([false, 0, false]);
  canvas.show(board.id);
  expect([screen.currentBoard, view('a').sizes]).toEqual([board, sizes]);

  canvas.show('other');
  // The view changes while the board is in the back, so the card must find its canvas frame when
  // it is shown again.
  void board.store.intent({ kind: 'tabsSetView', view: 'canvas' });
  canvas.show(board.id);
  expect(card.el.getBoundingClientRect()).toMatchObject({ x: 0, y: 0, width: 400, height: 300 });
});

test('the panels close with Escape, which gives the keyboard back to the pane', async () => {
  open(pair());
  screen.focusCard('a');
  await frame();
  screen.title.add.click();
  expect(document.querySelectorAll('.tabs-panel .panel-row').length).toBeGreaterThan(2);
  // A press outside closes the panel as well, so it has to be opened again before Escape is tried.
  point('pointerdown', 600, 30);
  expect(document.querySelector('.tabs-panel')).toBeNull();
  screen.title.add.click();
  // Sent to the body, so the panel closes without having the keyboard itself.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  expect([document.querySelector('.tabs-panel'), document.activeElement]).toEqual([null, view('a').field]);
});

// With nothing to list the strip is hidden, and the button in the empty area is the way to a first
// card.
test('a group without cards offers a new terminal', () => {
  open([]);
  expect(screen.title.strip.el.hidden).toBe(true);
  const button = screen.el.querySelector<HTMLElement>('.tabs-empty button')!;
  button.click();
  expect(host.newTab).toHaveBeenCalledWith('terminal', null);
});
