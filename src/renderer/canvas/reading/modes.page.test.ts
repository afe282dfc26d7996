/*
 * Checks in a real browser page how cards leave their places on the canvas and come back: lifted
 * as a panel, docked as a column, or laid out to be read. A test calls `open`, which fills the
 * shared `stage`, then acts through the canvas, the pointer or the keys. Results are read as
 * rectangles on the screen, as goals and frames on the board, and as the intents collected in
 * `stage.sent`. Motion arrives at once by default; the tests about a flight turn
 * `motionPrefs.lite` off after opening.
 */
import '../../styles/tokens.css';
import '../../styles/kit.css';
import '../../styles/canvas.css';
import { page } from '@vitest/browser/context';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { node, openStage, workspace, type Stage } from '../../../../test/pages/canvas-stage.ts';
import { key, press } from '../../../../test/pages/hand.ts';
import type { Intent } from '../../../shared/intents.ts';
import type { Frame, Node, Workspace } from '../../../shared/workspace.ts';
import { setFeatures } from '../../base/features.ts';
import { CardView } from '../../cards/card.ts';
import { cardKinds } from '../card-kinds.ts';
import { motionPrefs } from '../motion.ts';

// Cards away from their places: lifted over the canvas, docked at an edge, or laid out to be read. In a view of 1200 by 800.

let stage: Stage;
/**
 * Replaces the shared `stage`, so a test must call this before it takes `focus`, `view` or `board`
 * out of it; what was taken earlier belongs to the former stage.
 */
const open = (nodes: readonly Node[], more: Partial<Workspace> = {}) => (stage = openStage(workspace(nodes, more)));

/**
 * `more` is spread after the kind and so can replace it, as the cards of kind `browser` below do.
 */
const note = (id: string, x: number, y: number, more: Partial<Node> = {}) =>
  node(id, { x, y, w: 300, h: 200 }, { kind: 'note', ...more });

const card = (id: string) => stage.board.cards.get(id)!;

/**
 * Measures what the browser shows, after pan, zoom and lifting, whereas `card(id).frame` is in
 * canvas units. At zoom 0.5 a card 300 wide measures 150 here.
 */
function onScreen(id: string): Frame {
  const { x, y, width: w, height: h } = card(id).el.getBoundingClientRect();
  return { x, y, w, h };
}

// The pixel numbers in the tests rest on this size: a panel 760 wide is centred at (1200 - 760) /
// 2 = 220, and a right column ends at 1190.
beforeAll(() => page.viewport(1200, 800));

// Runs before each test because the tests change what it sets: some turn `lite` off, one puts
// another entry for `note` into `cardKinds`, and what a layout leaves in `localStorage` must not
// reach the next test.
beforeEach(() => {
  localStorage.clear();
  motionPrefs.lite = true;
  setFeatures(['groups', 'dock']);
  cardKinds.set('note', { shows: () => true, create: (made) => new CardView(made) });
});

// Lifting b sends a back, since one card is lifted at a time: a is again at 10 + 100 * 0.5 = 60
// across and 20 + 100 * 0.5 = 70 down. After Escape b follows the new camera, 300 + 500 * 2 =
// 1300. Nothing is sent, because a lift is not kept in the workspace.
test('a lifted card floats over the canvas at screen size, whatever the zoom, and goes back to its place', () => {
  open([note('a', 100, 100), note('b', 500, 100)]);
  stage.canvas.view.set({ x: 10, y: 20, zoom: 0.5 }, true);
  const { focus } = stage.canvas;
  const panel = { x: 220, y: 108, w: 760, h: 628 };
  focus.lift(card('a'));
  focus.lift(card('b'));
  expect([onScreen('a'), onScreen('b')]).toEqual([{ x: 60, y: 70, w: 150, h: 100 }, panel]);
  stage.canvas.view.set({ x: 300, y: 20, zoom: 2 }, true);
  expect(onScreen('b')).toEqual(panel);
  key('Escape');
  expect([focus.liftedId, onScreen('b')]).toEqual([null, { x: 1300, y: 220, w: 600, h: 400 }]);
  expect(stage.sent).toEqual([]);
});

// Unlike a lift, a dock is sent as an intent, with its side and width.
test('a panel dropped at an edge becomes its column, and a column dragged away the panel under the hand', () => {
  open([note('a', 100, 100), note('b', 500, 100)]);
  const { focus } = stage.canvas;
  focus.lift(card('a'));
  // The hand takes the panel 20 and 12 pixels inside its corner at (220, 108) and lets go 20
  // pixels from the right edge of the view.
  press(240, 120).to(600, 200).to(1180, 300).release();
  expect(onScreen('a')).toEqual({ x: 810, y: 108, w: 380, h: 628 });
  expect(stage.sent).toEqual([{ kind: 'setDock', node: 'a', dock: { side: 'right', width: 380 } }]);

  // One side holds one column, so b puts a back in its place. Only the dock of b is sent; a gets
  // no intent of its own with `dock: null`.
  focus.dock(card('b'), 'right');
  expect(onScreen('a')).toEqual({ x: 100, y: 100, w: 300, h: 200 });
  expect(stage.sent.slice(1)).toEqual([{ kind: 'setDock', node: 'b', dock: { side: 'right', width: 380 } }]);

  // 848 is 38 pixels into a column 380 wide. The panel is 760 wide, so a tenth is 76 and its left
  // edge lands at 600 - 76 = 524. Down, the hand keeps its 12 pixels: 300 - 12 = 288. Keeping the
  // share, not the pixels, leaves the hand at the same relative spot.
  press(848, 120).to(700, 200).to(600, 300).release(); // held at a tenth of its width
  expect([focus.liftedId, onScreen('b')]).toEqual(['b', { x: 524, y: 288, w: 760, h: 628 }]);
  expect(stage.board.chosen.activeId).toBe('b'); // nobody goes on writing under the veil
  expect(stage.sent.at(-1)).toEqual({ kind: 'setDock', node: 'b', dock: null });
});

// Escape has to end the drag as well as the lift. The hand is already near the right edge and goes
// on to 1190; a drag still alive would dock the card there on release.
test('a panel that Escape takes from under the hand stays in its place, wherever the hand goes on to', () => {
  open([note('a', 100, 100)]);
  const { focus } = stage.canvas;
  focus.lift(card('a'));
  const hand = press(240, 120).to(600, 200).to(1180, 300);
  key('Escape');
  hand.to(1190, 320).release();
  expect([onScreen('a'), focus.preview.hidden, stage.sent]).toEqual([{ x: 100, y: 100, w: 300, h: 200 }, true, []]);
});

// `footLeft` is where the bars at the foot may begin: 10 pixels right of a column that reaches
// down to `h - 12`, or 0 when the column stops at `h - 64` and leaves them the whole width.
test('a left column reaches down beside the bars at the foot, or ends above them', () => {
  open([note('a', 100, 100)]);
  const { areas, focus } = stage.canvas;
  const { h } = areas.size;
  // Setting `leftCornerTaken` is followed by a `relayout` here, before measuring. `footLeft` is
  // read after `column()` in the same array, so it belongs to the same layout.
  const column = () => {
    focus.relayout(stage.board);
    return card('a').el.getBoundingClientRect();
  };
  focus.dock(card('a'), 'left');
  expect([column().bottom, areas.footLeft]).toEqual([h - 12, column().right + 10]);
  areas.leftCornerTaken = true; // by buttons
  expect([column().bottom, areas.footLeft]).toEqual([h - 64, 0]);
  areas.leftCornerTaken = false;
  focus.setDockWidth('left', 800); // the bars have no room beside it
  expect([column().bottom, areas.footLeft]).toEqual([h - 64, 0]);
});

// The fractions in the camera, -9000.4 and 0.3, would show as a shifted or blurred column if they
// reached its position on the screen.
test('a docked column stays on whole pixels, however far the view goes from the place of its card', () => {
  open([note('a', 100, 100)]);
  const { focus, view } = stage.canvas;
  focus.dock(card('a'), 'left');
  const column = onScreen('a');
  stage.canvas.view.set({ x: -9000.4, y: 0.3, zoom: 1 }, true);
  view.settle();
  expect(onScreen('a')).toEqual(column);
});

/**
 * `from` is a point on the edge and `by` the way the hand goes. Sizes come out in round steps: 390
 * + 103 = 493 is a width of 483 and ends as 480, and 531 - 108 = 423 ends as 420. A width of 403
 * falls back to the usual 380, and the corner pulled far inwards stops at 240 by 160. The lower
 * edge ignores the 50 pixels sideways.
 */
const edges: [what: string, side: 'left' | 'right' | null, from: [number, number], by: [number, number], to: Frame][] =
  [
    ['a left column by its right edge', 'left', [390, 400], [103, 0], { x: 10, y: 108, w: 480, h: 680 }],
    ['a right column by its left edge', 'right', [810, 400], [-103, 0], { x: 710, y: 108, w: 480, h: 628 }],
    ['a column near the usual width', 'right', [810, 400], [-23, 0], { x: 810, y: 108, w: 380, h: 628 }],
    ['a panel by its lower edge', null, [600, 736], [50, -205], { x: 220, y: 108, w: 760, h: 420 }],
    ['a panel by its corner', null, [980, 736], [-900, -700], { x: 220, y: 108, w: 240, h: 160 }],
  ];

for (const [what, side, [x, y], [dx, dy], frame] of edges) {
  test(`away from the canvas the hand resizes ${what}`, async () => {
    open([note('a', 100, 100)]);
    const { focus } = stage.canvas;
    if (side) focus.dock(card('a'), side);
    else focus.lift(card('a'));
    // The hover has to come before the press, and it is awaited since the browser moves the real
    // pointer.
    await page.elementLocator(card('a').body).hover(); // only the card under the pointer has edges to take hold of
    press(x, y)
      .to(x + dx, y + dy)
      .release();
    expect(onScreen('a')).toEqual(frame);
    if (side) expect(stage.sent.at(-1)).toEqual({ kind: 'setDock', node: 'a', dock: { side, width: frame.w } });
  });
}

// Both ask for 700. The left one gets it and ends at 710; after a gap of 20 the right one has 1190
// - 730 = 460. Pulled to 1100, the left one stops at 920, which leaves the other 240.
test('two columns share the view, and each takes what the other leaves', async () => {
  const docked = (side: 'left' | 'right') => ({ dock: { side, width: 700 } });
  open([note('a', 100, 100, docked('left')), note('b', 500, 100, docked('right'))]);
  const columns = () => ['a', 'b'].map((id) => [onScreen(id).x, onScreen(id).w]);
  expect(columns()).toEqual([
    [10, 700],
    [730, 460],
  ]);
  await page.elementLocator(card('a').body).hover();
  press(710, 400).to(1100, 400).release();
  expect(columns()).toEqual([
    [10, 920],
    [950, 240],
  ]);
  // The width that b asked for was cut for display but not lost: with a gone it has its 700 again,
  // from 490 to 1190.
  stage.canvas.focus.putBackCard(card('a'));
  expect(onScreen('b')).toMatchObject({ x: 490, w: 700 });
});

// With 700 asked on both sides hardly any canvas is free between the columns. Fitting cards into
// that rest would make them unusably small, so the bounds here are on the frame itself.
test('cards are laid out to be seen, also when docked columns take all of the view', () => {
  const docked = (side: 'left' | 'right') => ({ dock: { side, width: 700 } });
  const others = ['c', 'd', 'e'].map((id, index) => note(id, index * 400, 400));
  open([note('a', 100, 100, docked('left')), note('b', 500, 100, docked('right')), ...others]);
  const readable = ({ w, h }: Frame) => w >= 200 && h >= 100 && h <= 1600;
  stage.canvas.standard.toggle('c');
  expect(readable(card('c').frame)).toBe(true);
  stage.canvas.standard.formatSelection(['c', 'd', 'e']);
  expect(others.map(({ id }) => readable(card(id).frame))).toEqual([true, true, true]);
});

// A new entry for `note` and a render imitate a kind that is registered after the cards are up.
// The lift and the dock must survive that, and both cards must still know the way to their places,
// 100 and 500.
test('cards whose kind comes late stay lifted and docked', () => {
  open([note('a', 100, 100, { dock: { side: 'left', width: 500 } }), note('b', 500, 100)]);
  stage.canvas.focus.lift(card('b'));
  const before = [onScreen('a'), onScreen('b')];
  cardKinds.set('note', { shows: () => true, create: (made) => new CardView(made) });
  stage.board.render();
  expect([onScreen('a'), onScreen('b')]).toEqual(before);
  stage.canvas.focus.putBack(false);
  stage.canvas.focus.putBackCard(card('a'));
  expect([onScreen('a').x, onScreen('b').x]).toEqual([100, 500]);
});

// Two movements overlap: a is on its way back when the hand lets go of b.
test('a column pulled out while the panel flies back leaves no panel behind', () => {
  open([note('a', 100, 100), note('b', 500, 100)]);
  const { focus } = stage.canvas;
  focus.dock(card('b'), 'right');
  focus.lift(card('a'));
  const { x, y } = onScreen('b');
  const hand = press(x + 20, y + 15).to(x - 200, y + 15);
  // Turned off only now, so that docking and lifting above are finished at once and Escape starts
  // a flight that takes time.
  motionPrefs.lite = false;
  key('Escape');
  hand.to(x - 300, y + 15).release();
  expect([focus.liftedId, card('a').lift]).toEqual(['b', null]);
});

// The intents go straight to the store and `reconcile` brings the columns in line. It must not
// send a `setDock` of its own, or each change taken over would go out again. When b takes the left
// side, a is back at its own width of 300.
test('the docks that the workspace holds are followed without an answer', () => {
  open([note('a', 100, 100, { dock: { side: 'left', width: 500 } }), note('b', 500, 100)]);
  const dock = (id: string, width: number) => {
    void stage.board.store.intent({ kind: 'setDock', node: id, dock: { side: 'left', width } });
    stage.canvas.focus.reconcile(stage.board);
  };
  expect(onScreen('a')).toEqual({ x: 10, y: 108, w: 500, h: 680 });
  dock('a', 420);
  expect(onScreen('a').w).toBe(420);
  dock('b', 440);
  expect([onScreen('a').w, onScreen('b').w]).toEqual([300, 440]);
  expect(stage.sent).toEqual([]);
});

// Laid out to be read

const places = () => ({
  camera: { ...stage.canvas.view.goal },
  frames: [...stage.board.cards.values()].map(({ id, frame }) => [id, frame]),
});

/**
 * Uneven coordinates, so that a way back which rounds or aligns frames would not compare equal.
 */
const four = () => [note('a', 3, 1), note('b', 401, 7), note('c', 0, 333), note('d', 888, 340)];

/**
 * `cards` are the ids in the layout, sorted, as `ids()` is sorted before the comparison.
 */
const laidOut: [what: string, toggle: (stage: Stage) => void, cards: string[]][] = [
  ['one card', ({ canvas }) => canvas.standard.toggle('b'), ['b']],
  ['chosen cards', ({ canvas }) => canvas.standard.formatSelection(['a', 'c', 'd']), ['a', 'c', 'd']],
  ['a group', ({ canvas }) => canvas.standard.toggleGroup('g'), ['a', 'b']],
  ['a group around a page', ({ canvas }) => canvas.standard.toggleGroup('h'), ['c', 'd', 'p']],
];

// The same call lays out and goes back. `places()` compares the camera's goal and the frames
// exactly, so no tolerance hides a drift.
for (const [what, toggle, cards] of laidOut) {
  test(`${what}: laid out to be read, and back to the digit`, () => {
    const others = [note('p', 1300, 40, { kind: 'browser' }), note('closed', 0, 0)];
    // The first two, a and b, form group g; c, d, p and `closed` form h. `closed` is a tab of the
    // folder that is not open, so the layout of h holds c, d and p.
    const nodes = [...four(), ...others].map((card, index) => ({ ...card, group: index < 2 ? 'g' : 'h' }));
    const folder = { active: 'd', order: ['d', 'closed'], frame: { x: 903, y: 351, w: 310, h: 220 } };
    open(nodes, { groups: { g: 'Grupo', h: 'Outro' }, folders: { folder } });
    stage.canvas.view.set({ x: 101.37, y: -13.91, zoom: 0.873 }, true);
    const before = places();
    toggle(stage);
    expect(stage.canvas.standard.ids().toSorted()).toEqual(cards);
    expect(places()).not.toEqual(before);
    toggle(stage);
    expect(stage.canvas.standard.ids()).toEqual([]);
    expect(places()).toEqual(before);
  });
}

// Seeing a card means here that its centre lies within the view; its edges may stick out. The id
// goes to `expect` as the message, to tell which card failed.
test('whoever goes to a card of a workbench sees it, also where the view has no room for all', () => {
  const cards = ['agente', 'nota', 'outra', 'mais'].map((id, at) => {
    return note(id, at * 400, 0, { group: 'g', ...(at === 0 && { kind: 'browser' }) });
  });
  open(cards, { groups: { g: 'Grupo' } });
  const { canvas } = stage;
  canvas.standard.toggleGroup('g');
  for (const { id } of cards) {
    canvas.standard.open(id);
    const { x, y, w, h } = onScreen(id);
    const { w: width, h: height } = canvas.areas.size;
    expect([x + w / 2 > 0, x + w / 2 < width, y + h / 2 > 0, y + h / 2 < height], id).not.toContain(false);
  }
});

// The first toggle comes while `frameCards` is still moving the view. What has to be remembered is
// the goal of that movement, not the camera halfway, and `places()` reads the goal.
test('a layout made while the view moves goes back to where the view was heading', () => {
  open(four());
  motionPrefs.lite = false;
  const { canvas } = stage;
  canvas.moves.frameCards(['a', 'b'], null);
  const { camera } = places();
  canvas.standard.toggle('a');
  canvas.standard.toggle('a');
  expect(places().camera).toEqual(camera);
});

// The third call names the same three cards in another order and therefore goes back. It leads
// past the layout of a and b to the places before both.
test('from a larger layout the cards go back to before the smaller one in it', () => {
  open(four());
  const before = places();
  const { standard } = stage.canvas;
  standard.formatSelection(['a', 'b']);
  standard.formatSelection(['a', 'b', 'c']);
  standard.formatSelection(['c', 'b', 'a']);
  expect(places()).toEqual(before);
});

// Moving the view away empties `ids()` although the card keeps its laid-out frame. The next toggle
// must go home from there, not take that frame as a new place to return to.
test('who has left the layout with the view does not read its cards, and still finds the way back', () => {
  open(four());
  const before = places();
  const { standard, view } = stage.canvas;
  standard.toggle('a');
  view.set({ x: 900, y: -400, zoom: 1 }, true);
  expect(standard.ids()).toEqual([]);
  standard.toggle('a');
  expect(places()).toEqual(before);
});

// Going back gives the keyboard to the card that was active outside the layout: first `here`, and
// later the docked card, which was focused after the layout was made.
test('who went to a card elsewhere, and back, goes on in the card where they were', () => {
  const dock = { side: 'left', width: 300 } as const;
  open([note('here', 100, 200), note('there', 5000, 200), note('docked', 9000, 200, { dock })]);
  const { board, canvas } = stage;
  board.onTouch = (id) => board.usedAt.set(id, board.usedAt.size);
  canvas.focusCard(card('here'));
  canvas.standard.open('there');
  expect(board.chosen.activeId).toBe('there');
  canvas.standard.toggle('there');
  expect(board.chosen.activeId).toBe('here');
  canvas.standard.toggle('there');
  canvas.focusCard(card('docked'));
  canvas.standard.toggle('there');
  expect(board.chosen.activeId).toBe('docked');
});

// A shift of 10 is enough. The move goes to the store directly, so the layout has to notice it
// from the frames and not from a drag.
test('a card that was moved ends the layout: the next double click makes a new one', () => {
  open(four());
  const { standard } = stage.canvas;
  standard.formatSelection(['a', 'b']);
  const { x, y, w, h } = card('a').frame;
  void stage.board.store.intent({ kind: 'moveNodes', moves: [{ node: 'a', frame: { x: x + 10, y, w, h } }] });
  expect(standard.ids()).toEqual([]);
  standard.toggle('b');
  expect(standard.ids().toSorted()).toEqual(['a', 'b']);
});

test('going to a docked card gives it the keyboard where it is', () => {
  open(four());
  const { canvas, board } = stage;
  canvas.focus.dock(card('a'), 'right');
  // A copy, so that a later change to the camera cannot change the expected value along with it.
  const view = { ...board.cam };
  for (const go of [
    () => canvas.standard.open('a'),
    () => canvas.moves.focusOn(card('a')),
    () => canvas.moves.reveal(card('a')),
  ]) {
    canvas.select(['b']);
    go();
    expect([board.away.dockSide('a'), board.cam]).toEqual(['right', view]);
  }
  canvas.moves.focusOn(card('a'));
  expect(board.chosen.activeId).toBe('a');
});

// The folder's dock passes from card to card: after the second click a is docked and b no longer
// is.
test('another tab of a folder opens in the panel or the column where the folder stands', () => {
  const folders = { f: { active: 'a', order: ['a', 'b'], frame: { x: 100, y: 100, w: 300, h: 200 } } };
  open([note('a', 100, 100), note('b', 500, 100)], { folders });
  const { focus, view } = stage.canvas;
  const tab = () => stage.board.el.querySelector('.ftab')!.getBoundingClientRect();
  // The tab is measured again at each click, since the folder has moved between canvas, panel and
  // column.
  const clickTab = () => press(tab().x + 8, tab().y + 8).release();
  view.set({ x: 0, y: 0, zoom: 0.5 }, true);

  focus.lift(card('a'));
  const panel = onScreen('a');
  clickTab();
  expect([focus.liftedId, onScreen('b')]).toEqual(['b', panel]);

  focus.dock(card('b'), 'left');
  const column = onScreen('b');
  clickTab();
  expect([focus.dockSide('a'), onScreen('a')]).toEqual(['left', column]);
  expect(stage.board.store.view.nodes.map(({ dock }) => dock?.side)).toEqual(['left', undefined]);

  // The tab follows the hand by the full 50 and 20 pixels although the canvas stands at zoom 0.5:
  // in a column, screen distances must not be divided by the zoom.
  const { x, y } = tab(); // in a column a tab can be dragged too
  const hand = press(x + 8, y + 8).to(x + 58, y + 28);
  expect(tab()).toMatchObject({ x: x + 50, y: y + 20 });
  hand.release();
});

// The place belongs to the folder's open tab. Deleting a hands the panel to b, and deleting b
// hands the column to c, with the same rectangle each time.
test('when the open tab of a folder is closed, the next one stands in its panel or column', () => {
  const folders = { f: { active: 'a', order: ['a', 'b', 'c'], frame: { x: 100, y: 100, w: 300, h: 200 } } };
  open([note('a', 100, 100), note('b', 500, 100), note('c', 900, 100)], { folders });
  const { focus } = stage.canvas;
  const close = (id: string) => void stage.board.store.intent({ kind: 'deleteNodes', nodes: [id] });

  focus.lift(card('a'));
  const panel = onScreen('a');
  close('a');
  expect([focus.liftedId, onScreen('b')]).toEqual(['b', panel]);

  focus.dock(card('b'), 'left');
  const column = onScreen('b');
  close('b');
  expect([focus.dockSide('c'), onScreen('c')]).toEqual(['left', column]);
});

// Without a folder there is no next tab to take over, so the veil must go and no dock may remain
// for an id that no longer exists.
test('a card that is deleted while it is lifted or docked leaves nothing behind', () => {
  open([note('a', 100, 100), note('b', 500, 100)]);
  const { focus } = stage.canvas;
  const { away, store } = stage.board;
  focus.lift(card('a'));
  focus.dock(card('b'), 'left');
  void store.intent({ kind: 'deleteNodes', nodes: ['a', 'b'] });
  expect([away.liftedId, away.veil.hidden, away.docked.size]).toEqual([null, true, 0]);
});

test('the way back leads home for as long as the cards stand, wherever the view is', () => {
  open(four());
  const before = places();
  const { canvas } = stage;
  canvas.standard.toggle('a');
  canvas.view.panBy(60, 20);
  canvas.standard.toggle('a');
  expect(places()).toEqual(before);
});

// The layout was made from tab a and is undone from tab b after a fresh stage, so the way back has
// to hang on the folder rather than on the card. `localStorage` is left alone between the two
// stages.
test('the way back outlives the page, and another open tab of a folder', () => {
  const frame = { x: 100, y: 100, w: 300, h: 200 };
  const folders = { f: { active: 'a', order: ['a', 'b'], frame } };
  open([note('a', 100, 100), note('b', 500, 100)], { folders });
  stage.canvas.standard.toggle('a');
  const { view } = stage.board.store;
  expect(view.folders!.f!.frame).not.toEqual(frame);

  stage.canvas.boards.clear(); // as when the page goes
  open(view.nodes, { folders: view.folders });
  void stage.board.store.intent({ kind: 'openTab', node: 'b' });
  stage.canvas.standard.toggle('b');
  expect(stage.board.store.view.folders!.f!.frame).toEqual(frame);
});

/**
 * Two ways in which a leaves the layout; the second moves it to exactly the frame it had before,
 * 3, 1, 300 by 200.
 */
const parted: [what: string, intent: Intent][] = [
  ['is closed', { kind: 'deleteNodes', nodes: ['a'] }],
  ['has come back to its place', { kind: 'moveNodes', moves: [{ node: 'a', frame: four()[0]!.frame }] }],
];

test.each(parted)('the other cards keep their way back when one %s', (_, intent) => {
  open(four());
  const before = places();
  const { canvas, board } = stage;
  canvas.standard.formatSelection(['a', 'b', 'c', 'd']);
  void board.store.intent(intent);
  canvas.standard.toggle('b');
  // When a was deleted it drops out of the expected frames; in the other case all four stay.
  const frames = before.frames.filter(([id]) => board.cards.has(id as string));
  expect(places()).toEqual({ ...before, frames });
});

// With `hooks.intent` doing nothing the second toggle cannot move the cards. It must not use up
// the way back, for the third toggle needs it.
test('without the engine the cards keep their way back', () => {
  open(four());
  const before = places();
  const { canvas } = stage;
  canvas.standard.toggle('a');
  const { intent } = canvas.hooks;
  canvas.hooks.intent = () => {};
  canvas.standard.toggle('a');
  canvas.hooks.intent = intent;
  canvas.standard.toggle('a');
  expect(places()).toEqual(before);
});

// `putBackAtOnce` ends the flight that `putBack` began. The focus moved in between must stay, both
// inside the card's own field and on the viewport.
test('a card that flies back takes no keyboard from where the person has gone on meanwhile', () => {
  open([note('a', 100, 100)]);
  const { focus, viewport } = stage.canvas;
  const field = card('a').content.appendChild(document.createElement('input'));
  card('a').focusContent = () => field.focus();
  motionPrefs.lite = false;
  for (const next of [field, viewport]) {
    focus.lift(card('a'));
    focus.putBack();
    next.focus();
    focus.putBackAtOnce();
    expect([focus.liftedId, document.activeElement]).toEqual([null, next]);
  }
});
