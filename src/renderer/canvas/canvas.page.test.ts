/*
 * Drives a stage with a canvas and one board through presses, moves, keys and direct calls, and
 * checks what comes of it. A test first opens a stage with its own nodes and host callbacks, then
 * acts, then reads three places: the intents collected in `stage.sent`, the state of the board and
 * camera, and spies on the host. Card kinds, features and the current stage are module-wide, so
 * the setup before a test restores the usual ones. Coordinates are client pixels, and they equal
 * world units as long as the view stands at zoom 1 without an offset.
 */
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/canvas.css';
import '../styles/sheets.css';
import { page, userEvent } from '@vitest/browser/context';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { node, openStage, workspace, type Stage } from '../../../test/pages/canvas-stage.ts';
import { key, point, press } from '../../../test/pages/hand.ts';
import type { Intent } from '../../shared/intents.ts';
import { setReporter } from '../../shared/report.ts';
import type { Folder, Frame, Node } from '../../shared/workspace.ts';
import { setFeatures } from '../base/features.ts';
import { CardView } from '../cards/card.ts';
import { intersects } from '../geometry/rects.ts';
import { message, Sheet } from '../ui/sheet.ts';
import { cardKinds, type CardKind } from './card-kinds.ts';
import { motionPrefs } from './motion.ts';

// A person's hand on a real board: presses, moves and keys go to what lies under the pointer, and the intents tell.

/** A card of a known kind: the canvas may delete and fold it. */
const known = (id: string, x: number, y: number, more: Partial<Node> = {}) =>
  node(id, { x, y, w: 300, h: 200 }, { kind: 'note', ...more });

/** As a terminal, the card takes the keyboard from a press on its tab. */
class Writable extends CardView {
  override get keyboardOnTab() {
    return true;
  }
}
const writable: CardKind = { shows: () => true, create: (made) => new Writable(made) };

/**
 * Shortens a `moveNodes` intent to rows of id, x, y, w and h, relying on the order in which the
 * frame's keys were set. Another kind of intent passes through unchanged, so a wrong one shows up
 * whole in the failed comparison.
 */
const frames = (intent: Intent | undefined) =>
  intent?.kind === 'moveNodes' ? intent.moves.map((move) => [move.node, ...Object.values(move.frame)]) : intent;

let stage: Stage;

/**
 * Replaces the shared `stage`, so a card or board taken from an earlier call belongs to the stage
 * before.
 */
const open = (nodes: Node[], more = {}, host = {}) => (stage = openStage(workspace(nodes, more), host));

// The tests press at fixed pixels and expect certain cards in or out of sight, which holds only
// for a window of known size.
beforeAll(() => page.viewport(1200, 800));

// `cardKinds` outlives a test. A test that swaps the kind of `note` or `terminal` can leave it
// swapped, because it is put back here before the next one.
beforeEach(() => {
  motionPrefs.lite = true;
  setFeatures(['groups', 'cables', 'folders', 'copyNodes']);
  for (const kind of ['note', 'terminal'])
    cardKinds.set(kind, { shows: () => true, create: (made) => new CardView(made) });
});

// The press at (120, 110) is 20 and 10 into the card. Two pixels of movement do not start a drag;
// at (183, 151) the hand has gone 63 and 41, so the card is at (163, 141). Landing rounds to the
// nearest ten, (160, 140), and only that frame is sent.
test('a card dragged by its tab lands on the grid of 10 and is sent once', () => {
  open([known('a', 100, 100), known('b', 600, 100)]);
  const hand = press(120, 110).to(122, 110);
  expect(stage.board.cards.get('a')!.frame.x).toBe(100); // not yet a drag
  hand.to(183, 151);
  expect(stage.board.cards.get('a')!.frame).toMatchObject({ x: 163, y: 141 });
  hand.release();
  expect(stage.sent.map(frames)).toEqual([[['a', 160, 140, 300, 200]]]);
  expect([...stage.board.chosen.selection]).toEqual(['a']);
});

test('a drag follows the zoom, also when it changes meanwhile, and the dropped card has the lines of the new one', () => {
  open([known('a', 100, 100)]);
  stage.canvas.view.set({ x: 0, y: 0, zoom: 0.5 }, true);
  stage.canvas.view.settle();
  const card = stage.board.cards.get('a')!;
  // At zoom 0.5 the card's corner is at (50, 50) on screen, so this press hits its tab. The hand
  // moves 50 pixels, which are 100 world units: x goes from 100 to 200.
  const hand = press(60, 55).to(110, 55);
  expect(card.frame.x).toBe(200);
  stage.canvas.view.set({ x: 0, y: 0, zoom: 2 }, true);
  stage.canvas.view.settle();
  // A card in the hand keeps the grid of the zoom at which it was taken up, even after the view
  // has settled on another. The release hands it the board's current objects, hence the comparison
  // by identity below.
  expect(card.grid.zoom).toBe(0.5);
  hand.release();
  expect(card.grid).toBe(stage.board.grid);
  expect(card.widths).toBe(stage.board.widths);
});

test('the view follows cards that undo takes out of sight, and no others', () => {
  open([known('a', 100, 100), known('b', 5000, 5000)]);
  const { canvas, board } = stage;
  const seen = (x: number, y: number) => ({ x, y, w: 300, h: 200 });
  const zoomed = vi.spyOn(canvas.moves, 'zoomToFit');
  // The map tells where the cards were before the change; the board already has them where they
  // are now.
  canvas.moves.follow(board, new Map([['a', seen(400, 100)]])); // still in view
  canvas.moves.follow(board, new Map([['b', seen(9000, 9000)]])); // nobody saw it
  expect(zoomed).not.toHaveBeenCalled();
  // Here `b` was in the window at (400, 100) and is now at (5000, 5000), so the person saw it
  // vanish and the view must go after it.
  canvas.moves.follow(board, new Map([['b', seen(400, 100)]]));
  expect(zoomed).toHaveBeenCalledExactlyOnceWith(['b']);
});

test('shortcuts on the way to another workspace keep their order, and what is typed between them its place', async () => {
  open([]);
  const { canvas } = stage;
  const [search, field] = [document.createElement('input'), document.createElement('input')];
  document.body.append(search, field);
  search.focus(); // and the person goes on with the keys alone
  const run: string[] = [];
  canvas.showSwitching('Loja');
  canvas.whenThere(() => run.push('first'));
  canvas.hideSwitching();
  // The pill is gone, but 'first' still waits for the next paint. `whenThere` runs a shortcut at
  // once only when its queue is empty too; otherwise 'last' would overtake 'first'.
  canvas.whenThere(() => run.push('last'));
  await expect.poll(() => run).toEqual(['first', 'last']);

  // Typing ahead is collected only if the focus is on the body or inside the viewport when the
  // switch begins, so the search field has to let go of it first.
  search.blur();
  canvas.showSwitching('Loja');
  canvas.whenThere(() => field.focus());
  await userEvent.keyboard('oi');
  // Queuing a shortcut takes along what was typed since the one before. The queue is now: focus
  // the field with nothing before it, then this read with 'oi' before it. The '!' that follows is
  // written last, so the read sees 'oi' and the field ends as 'oi!'.
  canvas.whenThere(() => run.push(field.value));
  await userEvent.keyboard('!');
  canvas.hideSwitching();
  await expect.poll(() => field.value).toBe('oi!');
  expect(run.at(-1)).toBe('oi');
});

// The hand moves by -160 and +10, which alone would put the card at (440, 140). With Ctrl it goes
// to x 420, the neighbour's right edge at 400 plus a gap of 20, and takes over the neighbour's y
// of 100 and height of 260.
test('with Ctrl a card jumps beside its neighbour, as long as it', () => {
  open([known('a', 600, 130), known('b', 100, 100, { frame: { x: 100, y: 100, w: 300, h: 260 } })]);
  press(620, 140).to(460, 150, { ctrlKey: true }).release({ ctrlKey: true });
  expect(stage.sent.map(frames)).toEqual([[['a', 420, 100, 300, 260]]]);
});

test('cards dropped on the tab of another join its folder, the grabbed one on top', () => {
  open([known('a', 100, 100), known('b', 100, 400), known('c', 600, 100)]);
  // The primary card is `b`, but the hand takes `a`. The intent lists the grabbed card last,
  // whatever the selection says.
  stage.canvas.select(['a', 'b'], 'b');
  const hand = press(120, 110).to(625, 112);
  expect(stage.board.cards.get('c')!.dropTarget).toBe(true);
  hand.release();
  expect(stage.sent).toEqual([{ kind: 'addToFolder', nodes: ['b', 'a'], target: 'c' }]);
});

test('Alt drags the copies that the engine makes, even when they come after the release', async () => {
  // `enterByTab` returns early for a card without `keyboardOnTab`, so with the plain kind
  // `keyboardByTab` would stay null at the end.
  cardKinds.set('note', writable);
  let answer: (ids: string[]) => void = () => {};
  const duplicate = vi.fn(() => new Promise<string[]>((resolve) => (answer = resolve)));
  // The copy is on the board from the start, behind the original because of its lower z, so the
  // press hits `a`. The promise stays open until the test calls `answer`, well after the release.
  open([known('a', 100, 100), known('copy', 100, 100, { z: -1 })], {}, { duplicate });
  press(120, 110, { altKey: true }).to(320, 110).release();
  expect(stage.sent).toEqual([]);
  answer(['copy']);
  await vi.waitFor(() => expect(stage.sent.map(frames)).toEqual([[['copy', 300, 100, 300, 200]]]));
  expect([stage.board.chosen.activeId, stage.canvas.keyboardByTab?.id]).toEqual(['copy', 'copy']);
});

test('copies that come late leave the selection to who has gone on to another card', async () => {
  let answer: (ids: string[]) => void = () => {};
  const duplicate = () => new Promise<string[]>((resolve) => (answer = resolve));
  open([known('a', 100, 100), known('b', 600, 100), known('copy', 100, 100, { z: -1 })], {}, { duplicate });
  press(120, 110, { altKey: true }).to(320, 110).release();
  // This press comes between the drop and the answer. The copy must still move to where it was
  // dropped, but it may not take the selection back from `b`.
  press(620, 110).release();
  answer(['copy']);
  await vi.waitFor(() => expect(stage.sent.map(frames)).toContainEqual([['copy', 300, 100, 300, 200]]));
  expect([...stage.board.chosen.selection]).toEqual(['b']);
});

test('a resize keeps the opposite edge and the smallest size, and ends on the grid', () => {
  open([known('a', 400, 100), known('b', 20, 100)]);
  const handle = stage.board.cards.get('a')!.el.querySelector<HTMLElement>('.rz-w')!;
  const event = { clientX: 400, clientY: 200, pointerId: 1, bubbles: true, cancelable: true };
  handle.dispatchEvent(new PointerEvent('pointerdown', event));
  point('pointermove', 900, 200);
  // The right edge stays at 700. The pointer asks for x 900, past that edge, so the width stops at
  // 180 and x at 700 - 180 = 520.
  expect(stage.board.cards.get('a')!.frame).toMatchObject({ x: 520, w: 180 });
  // The pointer has moved 43 from where it took the handle, so x would be 443. The grid makes it
  // 440, and the width grows to 260 to keep the right edge at 700.
  point('pointermove', 443, 200);
  point('pointerup', 443, 200);
  expect(stage.sent.map(frames)).toEqual([[['a', 440, 100, 260, 200]]]);
});

test('a rectangle chooses the cards that it overlaps, with Shift in addition', () => {
  open([known('a', 100, 100), known('b', 500, 100), known('c', 100, 400)]);
  press(50, 60).to(300, 200).release();
  expect([...stage.board.chosen.selection]).toEqual(['a']);
  // Drawn from right to left, so the rectangle has to be put in order before it is compared. It
  // spans x 700 to 900 and meets `b`, which reaches to 800.
  press(900, 60, { shiftKey: true }).to(700, 200).release();
  expect([...stage.board.chosen.selection]).toEqual(['a', 'b']);
  // A click on the empty canvas without Shift clears the selection.
  press(50, 60).release();
  expect([...stage.board.chosen.selection]).toEqual([]);
});

test('a group is chosen and moved by its name', () => {
  open([known('a', 100, 150, { group: 'g' }), known('b', 500, 150, { group: 'g' }), known('c', 100, 500)], {
    groups: { g: 'Login' },
  });
  // The badge is measured because its place comes from the layout. The hand then moves it by 20
  // and 30, and both members move by as much while `c` stays out of the intent.
  const badge = stage.board.badge('g')!.getBoundingClientRect();
  press(badge.x + 5, badge.y + 5)
    .to(badge.x + 25, badge.y + 35)
    .release();
  expect(stage.board.chosen.selectedGroup).toBe('g');
  expect(stage.sent.map(frames)).toEqual([
    [
      ['a', 120, 180, 300, 200],
      ['b', 520, 180, 300, 200],
    ],
  ]);
});

/**
 * A folder `f` whose frame stands in for those of its cards, so the positions given to its members
 * do not matter. The card named in `active` shows; the others are closed tabs, found as `.ftab`.
 */
const folder = (order: string[], active: string): Record<string, Folder> => ({
  f: { active, order, frame: { x: 100, y: 100, w: 400, h: 200 } },
});

test('a closed folder tab opens with a click, and leaves the folder when it is dragged away', () => {
  cardKinds.set('note', writable);
  open([known('a', 0, 0), known('b', 0, 0), known('c', 900, 600)], { folders: folder(['a', 'b'], 'a') });
  const tabAt = () => stage.board.el.querySelector<HTMLElement>('.ftab')!.getBoundingClientRect();
  let { x, y } = tabAt();
  press(x + 8, y + 8).release();
  expect(stage.sent.at(-1)).toEqual({ kind: 'openTab', node: 'b' });
  expect(stage.canvas.keyboardByTab?.id).toBe('b');
  // Measured again, since `b` is open now and the closed tab is that of `a`.
  ({ x, y } = tabAt());
  press(x + 8, y + 8)
    .to(x + 8, y + 400)
    .release();
  // The card leaves with the folder's size of 400 by 200, not with its own 300 by 200.
  expect(stage.sent.at(-1)).toMatchObject({ kind: 'takeOutOfFolder', node: 'a', frame: { w: 400, h: 200 } });
  expect(stage.canvas.keyboardByTab?.id).toBe('a');
});

test('a folder that leaves the canvas just after a change is not drawn again', async () => {
  open([known('a', 0, 0), known('b', 0, 0)], { folders: folder(['a', 'b'], 'a') });
  const faults = vi.fn();
  setReporter(faults);
  const card = stage.board.cards.get('a')!;
  card.setTitle('Outro nome');
  card.dispose();
  // One frame for drawing that the new title has asked for, and another for work that such a frame
  // puts off in turn. A fault in there would reach the reporter, not this test.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  setReporter(() => {});
  expect(faults).not.toHaveBeenCalled();
});

test('the right button on a closed folder tab means the card of that tab', () => {
  const cardMenu = vi.fn();
  open([known('a', 0, 0), known('b', 0, 0)], { folders: folder(['a', 'b'], 'a') }, { cardMenu });
  const { x, y } = stage.board.el.querySelector<HTMLElement>('.ftab')!.getBoundingClientRect();
  const menu = new MouseEvent('contextmenu', { clientX: x + 8, clientY: y + 8, bubbles: true });
  document.elementFromPoint(x + 8, y + 8)!.dispatchEvent(menu);
  // The last argument is true for a menu opened with the pointer; the menu key passes false.
  expect(cardMenu).toHaveBeenCalledWith(stage.board.cards.get('b'), { x: x + 8, y: y + 8 }, true);
  expect([...stage.board.chosen.selection]).toEqual(['b']);
});

test('a card that stays open behind another tab follows its record', () => {
  class Page extends CardView {
    override get staysBehind(): boolean {
      return true;
    }
  }
  cardKinds.set('note', { shows: () => true, create: (made) => new Page(made) });
  open([known('a', 0, 0), known('b', 0, 0)], { folders: folder(['a', 'b'], 'a') });
  const { store, openCards } = stage.board;
  // Taken before the tab changes, because afterwards `board.cards` no longer has `a`, although the
  // card object lives on and must hear of its new title.
  const { a } = Object.fromEntries(openCards.map((card) => [card.id, card]));
  void store.intent({ kind: 'openTab', node: 'b' });
  void store.intent({ kind: 'renameNode', node: 'a', title: 'Outro' });
  expect([stage.board.cards.has('a'), a!.node.title]).toEqual([false, 'Outro']);
});

test('a new card comes out from under the bars, and one that is free of them leaves the view alone', () => {
  open([known('a', 300, 10), known('b', 300, 300)]);
  const { moves, view } = stage.canvas;
  // `goal` is read, not `cam`, so the test need not wait for the view to get there. The free card
  // comes first, since revealing the other one moves the view.
  const { y } = view.goal;
  moves.revealNew(stage.board.cards.get('b')!);
  expect(view.goal.y).toBe(y);
  moves.revealNew(stage.board.cards.get('a')!);
  expect(view.goal.y).toBeGreaterThan(y);
});

test('a page in a card loses the keyboard with its workspace', () => {
  open([known('a', 100, 100)]);
  const page = document.createElement('iframe');
  stage.board.cards.get('a')!.content.append(page);
  page.focus();
  expect(document.activeElement).toBe(page);
  // `show` blurs whatever has the focus inside the board that it leaves, whether or not it finds a
  // board with the new id. Without that, the iframe would go on taking the keys.
  stage.canvas.show('another');
  expect(document.activeElement).toBe(document.body);
});

test('the menu key opens the menu of the selected card, and of the canvas when none is', async () => {
  const [cardMenu, emptyMenu] = [vi.fn(), vi.fn()];
  open([known('a', 0, 0), known('b', 400, 0)], {}, { cardMenu, emptyMenu });
  stage.canvas.viewport.focus();
  stage.canvas.select(['b']);
  await userEvent.keyboard('{ContextMenu}');
  const b = stage.board.cards.get('b')!;
  // A key has no pointer position, so the menu hangs from the lower left corner of the card's tab.
  const { left, bottom } = b.tab.getBoundingClientRect();
  expect(cardMenu.mock.calls).toEqual([[b, { x: left, y: bottom }, false]]);
  stage.canvas.select([]);
  await userEvent.keyboard('{ContextMenu}');
  expect(emptyMenu).toHaveBeenCalledOnce();
});

test('with Shift a click on a covered content adds its card to the selection', () => {
  cardKinds.set('terminal', { shows: () => true, create: (made) => new CardView(made, true) });
  open([known('a', 100, 100), known('b', 500, 100, { kind: 'file' })]);
  cardKinds.set('file', { shows: () => true, create: (made) => new CardView(made, true) });
  // The kind of `b` was set after the stage opened; rendering again lets that kind make the card.
  stage.board.render();
  stage.canvas.select(['a']);
  press(650, 250, { shiftKey: true }).release({ shiftKey: true });
  expect([...stage.board.chosen.selection]).toEqual(['a', 'b']);
});

test('a click selects the cable on screen, also one that ends in a closed folder tab, and Delete cuts that one', () => {
  const cable = (id: string, from: string, to: string) => ({ id, from, to, kind: 'context' });
  open([known('a', 0, 0), known('b', 0, 0), known('c', 800, 100)], {
    folders: folder(['a', 'b'], 'a'),
    connections: [cable('hidden', 'b', 'c'), cable('second', 'a', 'c')],
  });
  press(650, 217).release();
  expect(stage.board.chosen.selectedCable).toBe('hidden');
  // Both cables run to `c`, but the one selected is cut alone and 'second' stays.
  key('Delete');
  expect(stage.sent).toEqual([{ kind: 'disconnect', connections: ['hidden'] }]);
});

test('a cable pulled to another card links them, and one that may not be linked says why', () => {
  const notice = vi.fn();
  open([known('a', 100, 100), known('b', 600, 100), known('p', 100, 450, { kind: 'browser' })], {}, { notice });
  const card = stage.board.cards.get('a')!;
  // The press is handed straight to the canvas, from a point inside `a`; the move and the release
  // then arrive as pointer events.
  const pull = (x: number, y: number) => {
    stage.canvas.linkGesture(card, new PointerEvent('pointerdown', { clientX: 300, clientY: 200, pointerId: 1 }));
    point('pointermove', x, y);
    point('pointerup', x, y);
  };
  pull(700, 200);
  expect(stage.sent).toEqual([{ kind: 'connectNodes', from: 'a', to: 'b', connectionKind: 'context' }]);
  pull(200, 550);
  expect(notice).toHaveBeenCalledWith('Um portal só se liga a um terminal.');
  expect(stage.sent).toHaveLength(1);
  // A refused link must end the gesture as well, or the body would keep the look of linking.
  expect(document.body.classList.contains('linking')).toBe(false);
});

test('a cable pulled to a closed folder tab links the card of that tab', () => {
  open([known('a', 600, 500), known('b', 0, 0), known('c', 0, 0)], { folders: folder(['b', 'c'], 'b') });
  const { x, y } = stage.board.el.querySelector('.ftab')!.getBoundingClientRect();
  stage.canvas.startLinking(stage.board.cards.get('a'));
  press(x + 8, y + 8).release();
  expect(stage.sent).toEqual([{ kind: 'connectNodes', from: 'a', to: 'c', connectionKind: 'context' }]);
});

test('Delete leaves cards alone that the window does not know', () => {
  const deleted = vi.fn();
  open([known('a', 100, 100), known('p', 600, 100, { kind: 'browser' })], {}, { deleted });
  stage.canvas.select(['a', 'p']);
  key('Delete');
  expect(stage.sent).toEqual([{ kind: 'deleteNodes', nodes: ['a'] }]);
  // Both cards were selected. The host hears of the one left out as well, so it can tell the
  // person.
  expect(deleted).toHaveBeenCalledWith({ deleted: 1, kept: 1 });
});

test('a Backspace that corrects what was typed beside the selected card does not delete it', () => {
  open([known('a', 100, 100)]);
  press(120, 110).release();
  // The letters went to no field, so the Backspaces after them count as corrections. Pressing the
  // card again is a new choice that forgets the letters, and the next Backspace deletes.
  for (const name of ['l', 's', ' ', 'Backspace', 'Backspace']) key(name);
  expect(stage.sent).toEqual([]);
  press(120, 110).release();
  key('Backspace');
  expect(stage.sent).toEqual([{ kind: 'deleteNodes', nodes: ['a'] }]);
});

test('a stray letter before another choice, or long ago, keeps no Backspace from deleting', () => {
  const corrected = { kind: 'deleteNodes', nodes: ['a'] };
  open([known('a', 100, 100)]);
  key('q');
  // Ctrl+A selects anew, and a change of selection makes the keys forget the stray letter.
  key('a', { code: 'KeyA', ctrlKey: true });
  key('Backspace');
  expect(stage.sent).toEqual([corrected]);
  open([known('a', 100, 100)]);
  stage.canvas.select(['a']);
  // Only the 'q' is stamped ten seconds back; the clock is real again for the Backspace, so the
  // letter is too old to be what it corrects.
  const longAgo = vi.spyOn(performance, 'now').mockReturnValue(performance.now() - 10_000);
  key('q');
  longAgo.mockRestore();
  key('Backspace');
  expect(stage.sent).toEqual([corrected]);
});

test('a key pressed over a sheet, after a click on its text, is not the canvas’s', async () => {
  open([known('a', 100, 100)]);
  stage.canvas.select(['a']);
  const sheet = new Sheet({ icon: '', title: 'Nome' });
  sheet.body.append(message('Um texto'));
  sheet.open();
  // Plain text takes no focus, so the key that follows goes to no field of the sheet and still
  // reaches the window, where the canvas listens.
  await userEvent.click(sheet.body.firstElementChild!);
  await userEvent.keyboard('{Delete}');
  expect([sheet.isOpen, stage.sent]).toEqual([true, []]);
  sheet.close();
});

test('a card whose kind loads after the start goes on as the active one', () => {
  open([known('a', 100, 100, { kind: 'late' })]);
  const { board } = stage;
  board.chosen.select(['a']);
  board.chosen.activate('a');
  cardKinds.set('late', { shows: () => true, create: (made) => new CardView(made) });
  board.render();
  // Looked up again, as rendering has replaced the card. The choice is kept by id in
  // `board.chosen`, so the new element gets it too.
  expect(board.cards.get('a')!.el.className).toContain('active');
});

test('a card tool draws a card into being, or places one where it is clicked', () => {
  const drawCard = vi.fn();
  open([], {}, { drawCard, clickSize: () => ({ w: 340, h: 300 }) });
  key('n');
  expect(stage.canvas.tool).toBe('note');
  // Drawn towards the upper left: the frame starts at the smaller corner (300, 180) and measures
  // 200 by 120. The tool then goes back to 'select', so it makes one card at a time.
  press(500, 300).to(300, 180).release();
  expect(drawCard).toHaveBeenLastCalledWith('note', { x: 300, y: 180, w: 200, h: 120 });
  expect(stage.canvas.tool).toBe('select');
  key('t');
  // A click has no size of its own, so the host's `clickSize` gives it, and the point (123, 47)
  // goes to the grid at (120, 50).
  press(123, 47).release();
  expect(drawCard).toHaveBeenLastCalledWith('terminal', { x: 120, y: 50, w: 340, h: 300 });
  key('t');
  const hand = press(100, 100).to(300, 300);
  // Escape with the button still down gives up the drawing; the release after it must not create a
  // third card.
  key('Escape');
  hand.release();
  expect(drawCard).toHaveBeenCalledTimes(2);
});

test('a word that was meant for a card chooses no tool, and its Enter places nothing', () => {
  const drawCard = vi.fn();
  open([known('a', 0, 0)], {}, { drawCard });
  // An 'n' alone would choose the note tool, and Enter would then place a note. As part of a word
  // neither may happen.
  for (const name of [...'npm test', 'Enter']) key(name);
  expect(stage.canvas.tool).toBe('select');
  expect(drawCard).not.toHaveBeenCalled();
});

test('with keys alone a card tool places its card beside those that are there, and Ctrl+A takes them all', () => {
  const drawCard = vi.fn();
  open([known('a', 0, 0), known('b', 300, 0)], {}, { drawCard, clickSize: () => ({ w: 340, h: 300 }) });
  key('n');
  key('Enter');
  const [[tool, frame]] = drawCard.mock.calls as [[string, Frame]];
  expect([tool, stage.canvas.tool]).toEqual(['note', 'select']);
  // The exact place is left open; what counts is that it overlaps no card. The spy adds nothing to
  // the board, so Ctrl+A below finds just the two.
  expect([...stage.board.cards.values()].some((card) => intersects(card.frame, frame))).toBe(false);
  key('a', { ctrlKey: true, code: 'KeyA' });
  expect([...stage.board.chosen.selection]).toEqual(['a', 'b']);
});

test('lines keep their width on screen while the view zooms in, and after the way back', () => {
  open([known('a', 100, 100)]);
  const { view } = stage.canvas;
  const border = stage.board.cards.get('a')!.el.querySelector('.border')!;
  const zoomTo = (zoom: number) => {
    view.set({ x: 0, y: 0, zoom }, true);
    // The stroke width is in world units, so times the zoom it gives pixels on screen. One pixel
    // at zoom 0.25 takes a stroke of 4, which would be 4 pixels thick at zoom 1 if it were not
    // changed on the way in, before the view settles.
    return Number(border.getAttribute('stroke-width')) * zoom;
  };
  zoomTo(0.25);
  view.settle();
  expect(zoomTo(1)).toBe(1);
  zoomTo(0.25);
  view.settle();
  expect(zoomTo(0.25)).toBe(1);
});

test('the wheel zooms about the pointer; at rest the world stands on whole device pixels', async () => {
  open([known('a', 100, 100)]);
  const wheel = new WheelEvent('wheel', { clientX: 301, clientY: 203, deltaY: -120, bubbles: true, cancelable: true });
  stage.canvas.viewport.dispatchEvent(wheel);
  expect(wheel.defaultPrevented).toBe(true);
  const { x, y, zoom } = stage.canvas.view.cam;
  expect(zoom).toBeCloseTo(1.12);
  // The world point under the pointer was (301, 203) and must still be there. With zoom 1.12 that
  // puts the camera's x at 301 - 301 × 1.12 = -36.12.
  expect([(301 - x) / zoom, (203 - y) / zoom]).toEqual([expect.closeTo(301), expect.closeTo(203)]);
  const settled = stage.canvas.view.settles;
  await vi.waitFor(() => expect(stage.canvas.view.settles).toBe(settled + 1));
  // The drawn offset is rounded to device pixels, for instance -36 at a pixel ratio of 1, while
  // the camera keeps its exact -36.12, so that rounding does not add up over many zooms.
  const shown = new DOMMatrix(stage.board.el.style.transform);
  expect((shown.e * devicePixelRatio) % 1).toBeCloseTo(0);
  expect(stage.canvas.view.cam.x).toBe(x); // on screen only
});

test('a tab is drawn as wide as its content asks', async () => {
  open([known('a', 100, 100, { title: 'Um título de teste', frame: { x: 100, y: 100, w: 600, h: 200 } })]);
  const card = stage.board.cards.get('a')!;
  card.setStatus('conectando');
  await vi.waitFor(() => expect(card.tab.style.width).not.toBe(''));
  await new Promise(requestAnimationFrame);
  const drawn = card.tab.getBoundingClientRect().width;
  // The browser's own natural width serves as the measure, so the drawn width has to be read
  // before this line replaces it.
  card.tab.style.width = 'max-content';
  expect(Math.abs(drawn - card.tab.getBoundingClientRect().width)).toBeLessThan(2.5);
});

test('cards far from the view are invisible until it comes near, but for the one with the keyboard', () => {
  open([known('a', 100, 100), known('b', 5000, 100), known('c', 5400, 100)]);
  const visible = () => [...stage.board.cards.values()].map(({ el }) => getComputedStyle(el).visibility === 'visible');
  expect(visible()).toEqual([true, false, false]);
  stage.canvas.focusCard(stage.board.cards.get('c')!);
  expect(visible()).toEqual([true, false, true]);
  // This puts `b` at 100 and `c` at 500 on screen, and `a` at -4800, out of sight. The keyboard is
  // in `c`, so `a` has nothing to keep it visible.
  stage.canvas.view.set({ x: -4900, y: 0, zoom: 1 }, true);
  expect(visible()).toEqual([false, true, true]);
});
