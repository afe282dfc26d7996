/*
 * Runs one real App over an in-memory PageEngine and plays whole-window scenarios on it. beforeAll
 * builds the pair once and the tests share it, so they depend on their order: the open workspace,
 * the features and the entries in engine.answers carry over from one test to the next. A test
 * usually replaces an answer, makes a gesture or calls a part of the app, then waits until the
 * page or the log of requests shows the result. Answers held back as open promises let it act
 * while the engine is still busy.
 */
import './styles/board-items.css';
import { page, userEvent } from '@vitest/browser/context';
import { beforeAll, expect, test, vi } from 'vitest';
import { node, workspace } from '../../test/pages/canvas-stage.ts';
import { accent, press } from '../../test/pages/hand.ts';
import { openWindow, PageEngine } from '../../test/pages/window-stage.ts';
import { parseTextInfo } from '../shared/card-specs.ts';
import type { Intent, IntentOf } from '../shared/intents.ts';
import type { EngineReply } from '../shared/protocol.ts';
import { DEFAULTS } from '../shared/settings.ts';
import type { App } from './app.ts';
import { setFeatures } from './base/features.ts';
import { ACTION_BAND, FOOT_BAND, TOP_BAND } from './geometry/bars.ts';
import type { NoteCard } from './notes/card.ts';
import { TerminalCard } from './terminals/card.ts';
import { TerminalInput } from './terminals/input.ts';

// The whole window against an engine in memory: what it asks, and what the person sees.

const terminal = (id: string, x: number) =>
  node(
    id,
    { x, y: 0, w: 400, h: 300 },
    { kind: 'terminal', title: id, terminal: { target: { kind: 'local' } } as never },
  );

/**
 * Goes by the hidden attribute alone; an id that is not in the page throws instead of counting as
 * hidden.
 */
const shown = (id: string) => !document.getElementById(id)!.hidden;
const engine = new PageEngine();
let app: App;

// Workspace 'a' holds two terminals and 'b' none. Changes are refused until a test replaces the
// 'workspace.intent' answer, and the status starts as 'missing', so the window opens in its
// waiting state.
beforeAll(async () => {
  engine.set({ ...workspace([terminal('one', 0), terminal('two', 500)]), id: 'a' });
  engine.set({ ...workspace([]), id: 'b' });
  engine.answers['workspace.intent'] = () => ({ err: { code: 'refused', msg: 'não agora' } });
  engine.native.status = async () => ({ state: 'missing', socket: '/run/kest.sock', reason: '', bin: null });
  engine.native.settings = async () => ({ settings: DEFAULTS, appearance: 'light', language: 'pt-BR' });
  app = await openWindow(engine);
});

test('the window says what it waits for until the engine is ready', () => {
  // Holds only before engine.ready is called, so this test has to stay first.
  expect(shown('engine-state')).toBe(true);
  expect(document.getElementById('engine-state')!.textContent).toContain('/run/kest.sock');
  expect(engine.asked).toEqual([]);
});

test('a ready engine brings the first workspace with its cards', async () => {
  engine.ready(['cables']);
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('a'));
  expect(shown('engine-state')).toBe(false);
  expect([...document.querySelectorAll('.world .card .title')].map((title) => title.textContent)).toEqual([
    'one',
    'two',
  ]);
  expect(document.documentElement.dataset.theme).toBe('light'); // forced from outside, whatever the settings say
  // Asked as a function, because the request for 'b' may still be on its way when 'a' is already
  // on screen.
  const opened = () => engine.asked.filter(({ method }) => method === 'workspace.open').map(({ params }) => params.id);
  await vi.waitFor(() => expect(opened()).toEqual(['a', 'b'])); // the person waits for the first one only
});

test('a still click with the middle button pastes what the system has selected into the terminal under it', async () => {
  document.body.dataset.platform = 'linux';
  engine.native.readSelectionClipboard = async () => 'echo oi';
  const [card] = app.canvas.current!.terminals;
  // The spy still calls through; it only records what reaches this one terminal's input.
  const paste = vi.spyOn(card!.input, 'paste');
  const { x, y } = card!.content.getBoundingClientRect();
  // Button 1 is the middle one. Pressing and releasing at the same point, 60 pixels inside the
  // content, makes it a still click and not a drag.
  press(x + 60, y + 60, { button: 1 }).release();
  await vi.waitFor(() => expect(paste.mock.calls).toEqual([['echo oi']]));
});

test('selecting cards brings the action bar, and the view goes to the engine only where it watches agents', async () => {
  app.canvas.select(['one']);
  expect(document.querySelector('#actionbar [data-action=connect]')).not.toBeNull();
  app.canvas.select([]);
  expect(shown('actionbar')).toBe(false);
  // The engine was made ready with 'cables' alone, so no view report may have gone out in all the
  // tests so far.
  expect(engine.of('view.state')).toEqual([]);
});

test('cards are read between the bars', async () => {
  // The bands are compared with real layout, so the window size is fixed first.
  await page.viewport(1280, 800);
  app.canvas.select(['one']);
  const edges = (id: string) => document.getElementById(id)!.getBoundingClientRect();
  await vi.waitFor(() => expect(edges('toolbar').bottom).toBeLessThanOrEqual(TOP_BAND));
  expect(edges('actionbar').top).toBeGreaterThanOrEqual(TOP_BAND);
  expect(edges('actionbar').bottom).toBeLessThanOrEqual(TOP_BAND + ACTION_BAND);
  expect(edges('zoombar').top).toBeGreaterThanOrEqual(innerHeight - FOOT_BAND);
  app.canvas.select([]);
});

test('a refused change is taken back, and the person reads why', async () => {
  const board = app.canvas.current!;
  app.intents.send(board, { kind: 'renameNode', node: 'one', title: 'Outro' });
  // The new title stands at once, before the engine has answered. The refusal then brings back
  // 'one', which the last expectation waits for.
  expect(board.store.view.nodes[0]!.title).toBe('Outro');
  await vi.waitFor(() => expect(app.toasts.shown).toContain('não agora'));
  expect(board.store.view.nodes[0]!.title).toBe('one');
  // Presses the primary button of the sheet that is open now, so that it does not stand over the
  // cards in the next test.
  document.querySelector<HTMLElement>('.sheet .primary')!.click();
});

test('the delete button deletes the selected terminal, without a question', async () => {
  const board = app.canvas.current!;
  app.canvas.select(['one']);
  document.querySelector<HTMLElement>('#actionbar [data-action=delete]')!.click();
  await vi.waitFor(() => expect(engine.intents.at(-1)).toEqual({ kind: 'deleteNodes', nodes: ['one'] }));
  // The cards are counted after the refusal: both must be on the board again.
  await vi.waitFor(() => expect(board.cards.size).toBe(2)); // refused by this engine
  document.querySelector<HTMLElement>('.sheet .primary')!.click();
});

test('whoever closes what stands over the cards closes no card behind it', async () => {
  const close = (id: string) => {
    app.canvas.select([id]);
    app.keys.run({ kind: 'deleteSelected' });
  };
  // Emptying the log lets the expectation below compare the whole list: the delete for 'one',
  // asked while the palette was open, must leave no intent, and the one for 'two' must be the only
  // entry.
  engine.asked.length = 0;
  app.keys.run({ kind: 'palette' });
  close('one');
  app.keys.run({ kind: 'palette' });
  close('two');
  await vi.waitFor(() => expect(engine.intents).toEqual([{ kind: 'deleteNodes', nodes: ['two'] }]));
  // The click throws while there is no sheet yet, and waitFor tries again until it succeeds.
  await vi.waitFor(() => document.querySelector<HTMLElement>('.sheet .primary')!.click());
});

test('what is typed right after a note was asked for in a folder stands in it, also what begins with an accent', async () => {
  setFeatures(['notes.edit']);
  let letter: Awaited<ReturnType<typeof accent>> = async () => {};
  // Answers both the creation and the later saves. On 'newTab' it starts an accent before the note
  // exists, and the test finishes it with the letter once the card is there. Each save sets the
  // workspace again with the text it carries, so the engine never hands back an older, empty note.
  engine.answers['workspace.intent'] = async ({ intent }) => {
    const { kind, text = '' } = intent as { kind: string; text?: string }; // it is kept while it is typed
    if (kind === 'newTab') letter = await accent();
    const note = node('note', { x: 0, y: 400, w: 300, h: 200 }, { kind: 'note', note: { text, color: null } });
    engine.set({ ...workspace([terminal('one', 0), terminal('two', 500), note]), id: 'a' });
    return { ok: { rev: 9, node: 'note' } };
  };
  const board = app.canvas.current!;
  app.intents.send(board, { kind: 'newTab', node: 'one', make: 'note' });
  await vi.waitFor(() => expect(board.cards.has('note')).toBe(true));
  await letter('é');
  await userEvent.keyboard(' leite');
  await vi.waitFor(() => expect((board.cards.get('note') as NoteCard).text).toBe('é leite'));
});

test('what is pasted for a terminal that is not there yet runs nothing', async () => {
  engine.native.readClipboard = async () => 'echo a\nrm b\n';
  // The paste happens inside the answer to 'createTerminal', while no terminal card exists. The
  // answer goes on only when the focused text field holds the pasted text, so the text is surely
  // there before the card.
  engine.answers['workspace.intent'] = async ({ intent }) => {
    if ((intent as Intent).kind !== 'createTerminal') return { ok: { rev: 9 } };
    engine.tell('onAction', { kind: 'paste' });
    await vi.waitFor(() => expect((document.activeElement as HTMLTextAreaElement).value).toContain('rm'));
    engine.set({ ...workspace([terminal('one', 0), terminal('two', 500), terminal('new', 1000)]), id: 'a' });
    return { ok: { rev: 9, node: 'new' } };
  };
  // Spied on the prototype, since the terminal that will receive the text has not been built. Each
  // line break arrives as a space, 'echo a\nrm b\n' as 'echo a rm b ', so no line is sent off as a
  // command.
  const typed = vi.spyOn(TerminalInput.prototype, 'type');
  app.terminals.create({ target: { kind: 'local' }, agent: null, title: 'Ana' });
  await vi.waitFor(() => expect(typed.mock.calls).toEqual([['echo a rm b ']]));
});

// x is where the new card lands and ms how far the clock jumps before the check ends. leaves puts
// the focus in card 'one' meanwhile; stays says it must remain there. typed lists what goOnTyping
// is given: with 'late' the text 'oi' still reaches the new card though the focus stays in 'one',
// while after 60 seconds elsewhere the new card takes the focus and is given nothing.
test.each([
  { title: 'waits for it', id: 'soon', x: 5000, ms: 0, typed: ['oi'] },
  { title: 'writes in another card', id: 'late', x: -5000, ms: 0, leaves: true, stays: true, typed: ['oi'] },
  { title: 'has rested elsewhere while it was installed', id: 'new', x: 9000, ms: 60_000, leaves: true, typed: [] },
])('an agent comes late, and its person $title', async ({ id, x, ms, leaves, stays = false, typed }) => {
  // Holds the agent check open, so the typing and the change of focus below happen before the card
  // exists.
  let answer: (reply: EngineReply) => void = () => {};
  engine.answers['agents.check'] = () => new Promise((resolve) => (answer = resolve));
  engine.answers['workspace.intent'] = () => {
    engine.set({ ...workspace([terminal('one', 0), terminal('two', 500), terminal(id, x)]), id: 'a' });
    return { ok: { rev: 9, node: id } };
  };
  setFeatures(['agents', 'setup']);
  // The prototype spy is shared by the rows; clearing it drops the calls of the row before.
  const told = vi.spyOn(TerminalCard.prototype, 'goOnTyping').mockClear();
  const { canvas, terminals } = app;
  terminals.create({ target: { kind: 'local' }, agent: 'claude', title: 'Ana' });
  await userEvent.keyboard('oi');
  if (leaves) canvas.focusCard(canvas.current!.cards.get('one')!);
  const { goal } = canvas.view;
  // Bound before the spy is set, or the replacement would call itself without end.
  const now = performance.now.bind(performance);
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + ms);
  // The check fails with a timeout, and the card is still expected to come.
  answer({ err: { code: 'timeout', msg: '' } });
  await vi.waitFor(() => expect(canvas.holds(canvas.current!.cards.get(id)!)).toBe(true));
  clock.mockRestore();
  const used = stays ? 'one' : id;
  expect(document.activeElement!.closest<HTMLElement>('.card')!.dataset.id).toBe(used);
  expect([...canvas.current!.chosen.selection]).toEqual([used]); // what the next chord is for
  // Compared by identity: the same goal object means the camera was sent nowhere.
  expect(canvas.view.goal === goal).toBe(stays); // nobody writes in what they do not see
  expect(told.mock.calls.map(([text]) => text)).toEqual(typed);
});

test('a text that comes late is written, and its person goes on in their card', async () => {
  setFeatures(['board']);
  const { canvas } = app;
  const board = canvas.current!;
  const text = node('text', { x: 0, y: 400, w: 24, h: 29 }, { kind: 'text', text: parseTextInfo({}) });
  engine.answers['workspace.intent'] = async ({ intent }) => {
    // Only 'addText' is held up: the typing and the move to card 'one' happen before its answer.
    // Later intents, such as the 'setText' that is expected, are accepted at once.
    if ((intent as Intent).kind !== 'addText') return { ok: { rev: 9 } };
    await userEvent.keyboard('Pedidos');
    canvas.focusCard(board.cards.get('one')!);
    engine.set({ ...workspace([terminal('one', 0), terminal('two', 500), text]), id: 'a' });
    return { ok: { rev: 9, node: 'text' } };
  };
  canvas.setTool('text');
  press(innerWidth / 2, innerHeight - 100).release();
  await vi.waitFor(() => expect(engine.intents.at(-1)).toMatchObject({ kind: 'setText', text: 'Pedidos' }));
  // The card was created 24 wide; the frame sent with the text must have grown to fit 'Pedidos'.
  expect((engine.intents.at(-1) as IntentOf<'setText'>).frame!.w).toBeGreaterThan(60);
  expect(board.cards.get('one')!.el.contains(document.activeElement)).toBe(true);
});

// In the first row a key is pressed in card 'one' and no time passes, so the focus stays there. In
// the second the clock is 60 seconds on and nothing is typed, so the focus ends outside every
// card. The dropped file is selected in both.
test.each([
  ['who goes on writing keeps the keyboard', 0, 'one'],
  ['the next key is for them', 60_000, undefined],
])('when dropped files have come onto the canvas, %s', async (_, ms, keyboard) => {
  const { canvas, extras } = app;
  let read = (_path: string) => {};
  // The path is held back until read is called, which keeps the drop unfinished while the person
  // types or waits.
  engine.native.pathForFile = () => new Promise<string>((resolve) => (read = resolve));
  engine.answers['workspace.intent'] = () => {
    engine.set({ ...workspace([terminal('one', 0), terminal('two', 500), terminal('file', 1000)]), id: 'a' });
    return { ok: { rev: 9, node: 'file' } };
  };
  canvas.focusCard(canvas.current!.cards.get('one')!);
  void extras.now!.attachments.drop([new File([], 'a.png')], { x: 600, y: 500 });
  const now = performance.now.bind(performance);
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + ms);
  if (ms === 0) await userEvent.keyboard('x');
  read('/a.png');
  await vi.waitFor(() => expect([...canvas.current!.chosen.selection]).toEqual(['file']));
  clock.mockRestore();
  expect(document.activeElement!.closest<HTMLElement>('.card')?.dataset.id).toBe(keyboard);
});

test('the next workspace opens empty, its hint shows, and the keys are its own', async () => {
  setFeatures(['agents', 'setup']);
  // Never answers, so the waiting terminal is still pending when the workspace changes, and its
  // typing field must go with the workspace it was opened in.
  engine.answers['agents.check'] = () => new Promise(() => {});
  app.terminals.create({ target: { kind: 'local' }, agent: 'codex', title: 'Ana' });
  engine.tell('onAction', { kind: 'nextWorkspace' });
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('b'));
  await vi.waitFor(() => expect(document.querySelector('.typed-ahead')).toBeNull());
  expect(shown('empty-hint')).toBe(true);
});

test('a workspace that was deleted elsewhere gives way to the first of the list', async () => {
  // 'b' is the workspace on screen, left so by the test before. Its board must leave the page too,
  // hence the single .world.
  engine.delete('b');
  engine.event('workspace.list.changed', {});
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('a'));
  expect(document.querySelectorAll('.world')).toHaveLength(1);
});

test('without its engine the window keeps the cards, says so, and refuses changes', async () => {
  // Gives the server book an entry, so that the empty status at the end proves it was cleared.
  engine.event('server.status', { alias: 'areia', state: 'connected' });
  let answer: (reply: EngineReply) => void = () => {};
  engine.answers['agents.check'] = () => new Promise((resolve) => (answer = resolve));
  app.terminals.create({ target: { kind: 'local' }, agent: 'codex', title: 'Ana' });
  // The engine is lost before the agent check is answered, so no card can follow.
  engine.tell('onStatus', { state: 'lost', socket: '/s', reason: '' });
  answer({ err: { code: 'lost', msg: '' } });
  await vi.waitFor(() => expect(document.querySelector('.typed-ahead')).toBeNull()); // nobody comes
  expect(shown('engine-state')).toBe(true);
  // 'one', 'two' and 'file', as the dropped-files test left workspace 'a'.
  expect(document.querySelectorAll('.world .card')).toHaveLength(3);
  // The refused rename must add no request. The same count later marks where the requests of the
  // new connection begin.
  const before = engine.asked.length;
  app.intents.send(app.canvas.current!, { kind: 'renameNode', node: 'one', title: 'Outro' });
  expect(app.toasts.shown).toContain('Sem conexão com o motor.');
  expect(engine.asked).toHaveLength(before);

  engine.ready([]);
  await vi.waitFor(() => expect(engine.asked.slice(before).map(({ method }) => method)).toContain('workspace.open'));
  expect([...app.servers.status]).toEqual([]); // what the old engine was connected to
});
