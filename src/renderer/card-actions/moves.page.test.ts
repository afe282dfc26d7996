/*
 * Drives moves and copies of cards through a whole window on top of a `PageEngine`: a test puts
 * replies in `engine.answers`, acts through `app`, and reads with `engine.of` what was asked. One
 * window serves all the tests, so they share the app, the workspaces "a" and "b" and the replies.
 * The record of requests is emptied before each test, but a reply stays until it is replaced or
 * deleted.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../test/cards.ts';
import { openWindow, PageEngine } from '../../../test/pages/window-stage.ts';
import type { App } from '../app.ts';
import { menuRows } from '../ui/menu.ts';

// Cards that leave for another workspace, and copies that come and go through the clipboard.

const engine = new PageEngine();
const group = { group: 'g' };
/**
 * Shares the group of "three" but is docked, so the group test can tell whether docked cards come
 * along.
 */
const docked = terminal('docked', { ...group, dock: { side: 'right', width: 400 } });
const cards = [
  terminal('one'),
  terminal('two', { at: [300, 0] }),
  terminal('three', { ...group, at: [600, 0] }),
  docked,
];
engine.set(workspaceOf(cards, { id: 'a', name: 'Casa', groups: { g: 'Time' } }));
engine.set(workspaceOf([], { id: 'b', name: 'Loja' }));
let app: App;

beforeAll(async () => {
  app = await openWindow(engine);
  engine.ready(['move', 'copyNodes', 'undo']);
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('a'));
  // The reply is the same whichever cards are asked for. What the notice says therefore proves
  // nothing about the choice of cards; the tests look at the request for that.
  const result = { move: 'm1', from: 2, to: 2, cards: 1, title: 'Login', workspace: 'Loja' };
  engine.answers['workspace.move'] = () => ({ ok: result });
  engine.answers['workspace.move.finish'] = () => ({ ok: {} });
});
beforeEach(() => {
  // The toast ends before the record is emptied, so that a request caused by its ending, such as
  // `workspace.move.finish`, does not count in the next test.
  app.cardsToast.end(false);
  engine.asked.length = 0;
});

const board = () => app.canvas.current!;
const told = () => app.toasts.texts.at(-1);

test('a move tells where the cards went, and Ctrl+Z takes them back', async () => {
  engine.answers['workspace.move.undo'] = () => ({ ok: {} });
  await app.moves.move(board(), ['one'], 'b');
  expect(engine.of('workspace.move')).toEqual([{ from: 'a', to: 'b', nodes: ['one'] }]);
  expect(app.cardsToast.text).toBe('“Login” foi para Loja');
  app.undo.undo();
  await vi.waitFor(() => expect(engine.of('workspace.move.undo')).toEqual([{ move: 'm1' }]));
  // A move is either taken back or finished: once undone, it must not be reported as finished too.
  expect(engine.of('workspace.move.finish')).toEqual([]);
});

/**
 * `CardMoves` puts its own text in place of "refused" and passes the message of the other three
 * on. For "timeout" and "lost" that message is no longer "o motor disse", so it has been replaced
 * before the reply gets there.
 */
const refusals: [code: string, told: string][] = [
  ['refused', 'Não dá mais para desfazer: os cartões mudaram desde então.'],
  ['failed', 'o motor disse'],
  ['timeout', 'O motor do Kestrun não respondeu a tempo. Veja se já está feito antes de tentar de novo.'],
  ['lost', 'O motor do Kestrun parou. Ele volta sozinho: tente de novo em instantes.'],
];

for (const [code, text] of refusals) {
  test(`a move that cannot be taken back (${code}) says why`, async () => {
    engine.answers['workspace.move.undo'] = () => ({ err: { code, msg: 'o motor disse' } });
    await app.moves.move(board(), ['one'], 'b');
    app.cardsToast.undo();
    await vi.waitFor(() => expect(told()).toBe(text));
  });
}

test('a group goes to another workspace with its docked cards', async () => {
  // Only "three" is selected by itself; "docked" can come in through the chosen group alone.
  board().chosen.select(['three'], 'g');
  app.moves.menu(board(), new DOMRect());
  // The first row is Loja, as the workspace on the screen is left out of the menu.
  menuRows()[0]!.button.click();
  await vi.waitFor(() =>
    expect(engine.of('workspace.move')).toEqual([{ from: 'a', to: 'b', nodes: ['three', 'docked'] }]),
  );
});

test('a new workspace is made only once unsaved edits are settled', async () => {
  engine.answers['workspace.create'] = () => ({ ok: { id: 'b' } });
  let settled = false;
  // Objects only when exactly "two" is to move and `settled` is still false. It is not taken off
  // again, but lets any other choice of cards through.
  app.unsaved.add({ settle: async (cards) => cards?.join() !== 'two' || settled });
  const move = async () => {
    const moving = app.moves.moveToNew(board(), ['two']);
    const sheet = document.querySelector('[data-sheet=move-new-workspace]')!;
    const create = sheet.querySelector<HTMLElement>('[name=confirm]')!;
    create.click(); // without a name nothing happens
    sheet.querySelector('input')!.value = ' Novo ';
    create.click();
    await moving;
  };
  await move();
  // A name was given, yet the edits were not settled, so no empty workspace may be left behind.
  expect(engine.of('workspace.create')).toEqual([]);
  settled = true;
  await move();
  // The blanks around " Novo " are gone: the sheet trims the name before it answers.
  expect(engine.of('workspace.create')).toEqual([{ name: 'Novo' }]);
  expect(engine.of('workspace.move')).toEqual([{ from: 'a', to: 'b', nodes: ['two'] }]);
});

test('copied cards go through the clipboard and come into the middle of the view', async () => {
  let clipboard: string | null = null;
  engine.answers['nodes.copy'] = () => ({ ok: { clip: 'c1' } });
  engine.native.writeNodesClipboard = async (clip: string) => ((clipboard = clip), { paths: [], missing: [] });
  engine.native.readNodesClipboard = async () => clipboard;
  expect(await app.copies.paste(board())).toBe(false);
  // Not awaited on purpose: the paste on the next line has to wait for the copy under way by
  // itself.
  void app.copies.copy(board(), ['one', 'two']);
  expect(await app.copies.paste(board())).toBe(true); // a quick hand does not wait for the copy
  expect(engine.of('nodes.copy')).toEqual([{ workspace: 'a', nodes: ['one', 'two'] }]);
  // `visible` is taken out because it depends on the size of the window. Its width is measured on
  // the board: an area 800 wide at zoom 0.5 shows 1600.
  const [{ visible, ...intent } = {}] = engine.intents as { visible?: { w: number } }[];
  expect(intent).toEqual({ kind: 'pasteNodes', clip: 'c1' });
  expect(visible!.w).toBeCloseTo(app.canvas.areas.area.w / board().cam.zoom);
});

test('what a card still changes in a workspace that was deleted meanwhile interrupts nobody', async () => {
  engine.answers['workspace.intent'] = () => ({ err: { code: 'missing', msg: 'O workspace não existe mais.' } });
  const before = app.toasts.texts.length;
  const { status } = await board().store.intent({ kind: 'setPortal', node: 'one', url: 'https://a.example/' });
  // The window is shared, so this reply must not outlive the one intent it is meant for.
  delete engine.answers['workspace.intent'];
  expect([status, app.toasts.texts.length]).toEqual(['failed', before]);
});
