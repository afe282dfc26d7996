import { page, userEvent } from '@vitest/browser/context';
import { beforeAll, expect, test, vi } from 'vitest';
import { node, workspace } from '../../test/pages/canvas-stage.ts';
import { press } from '../../test/pages/hand.ts';
import { openWindow, PageEngine } from '../../test/pages/window-stage.ts';
import type { EngineReply } from '../shared/protocol.ts';
import { DEFAULTS } from '../shared/settings.ts';
import type { App } from './app.ts';
import { setFeatures } from './base/features.ts';
import { ACTION_BAND, FOOT_BAND, TOP_BAND } from './geometry/bars.ts';
import type { NoteCard } from './notes/card.ts';
import { TerminalCard } from './terminals/card.ts';

// The whole window against an engine in memory: what it asks, and what the person sees.

const terminal = (id: string, x: number) =>
  node(
    id,
    { x, y: 0, w: 400, h: 300 },
    { kind: 'terminal', title: id, terminal: { target: { kind: 'local' } } as never },
  );

const shown = (id: string) => !document.getElementById(id)!.hidden;
const engine = new PageEngine();
let app: App;

beforeAll(async () => {
  engine.set({ ...workspace([terminal('one', 0), terminal('two', 500)]), id: 'a' });
  engine.set({ ...workspace([]), id: 'b' });
  engine.answers['workspace.intent'] = () => ({ err: { code: 'refused', msg: 'não agora' } });
  engine.native.status = async () => ({ state: 'missing', socket: '/run/kest.sock', reason: '', bin: null });
  engine.native.settings = async () => ({ settings: DEFAULTS, appearance: 'light', language: 'pt-BR' });
  app = await openWindow(engine);
});

test('the window says what it waits for until the engine is ready', () => {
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
  const opened = () => engine.asked.filter(({ method }) => method === 'workspace.open').map(({ params }) => params.id);
  await vi.waitFor(() => expect(opened()).toEqual(['a', 'b'])); // the person waits for the first one only
});

test('a still click with the middle button pastes what the system has selected into the terminal under it', async () => {
  document.body.dataset.platform = 'linux';
  engine.native.readSelectionClipboard = async () => 'echo oi';
  const [card] = app.canvas.current!.terminals;
  const paste = vi.spyOn(card!.input, 'paste');
  const { x, y } = card!.content.getBoundingClientRect();
  press(x + 60, y + 60, { button: 1 }).release();
  await vi.waitFor(() => expect(paste.mock.calls).toEqual([['echo oi']]));
});

test('selecting cards brings the action bar, and the view goes to the engine only where it watches agents', async () => {
  app.canvas.select(['one']);
  expect(document.querySelector('#actionbar [data-action=connect]')).not.toBeNull();
  app.canvas.select([]);
  expect(shown('actionbar')).toBe(false);
  expect(engine.of('view.state')).toEqual([]);
});

test('cards are read between the bars', async () => {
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
  expect(board.store.view.nodes[0]!.title).toBe('Outro');
  await vi.waitFor(() => expect(app.toasts.shown).toContain('não agora'));
  expect(board.store.view.nodes[0]!.title).toBe('one');
  document.querySelector<HTMLElement>('.sheet .primary')!.click();
});

test('the delete button deletes the selected terminal, without a question', async () => {
  const board = app.canvas.current!;
  app.canvas.select(['one']);
  document.querySelector<HTMLElement>('#actionbar [data-action=delete]')!.click();
  await vi.waitFor(() => expect(engine.intents.at(-1)).toEqual({ kind: 'deleteNodes', nodes: ['one'] }));
  await vi.waitFor(() => expect(board.cards.size).toBe(2)); // refused by this engine
  document.querySelector<HTMLElement>('.sheet .primary')!.click();
});

test('what is typed right after a note was asked for in a folder stands in it', async () => {
  setFeatures(['notes.edit']);
  engine.answers['workspace.intent'] = async () => {
    await userEvent.keyboard('leite');
    const note = node('note', { x: 0, y: 400, w: 300, h: 200 }, { kind: 'note' });
    engine.set({ ...workspace([terminal('one', 0), terminal('two', 500), note]), id: 'a' });
    return { ok: { rev: 9, node: 'note' } };
  };
  const board = app.canvas.current!;
  app.intents.send(board, { kind: 'newTab', node: 'one', make: 'note' });
  await vi.waitFor(() => expect((board.cards.get('note') as NoteCard).text).toBe('leite'));
});

test.each([
  { title: 'stays', id: 'late', keyboard: 'late' },
  { title: 'has gone on in another card', id: 'later', keyboard: 'one' },
])('an agent of a slow machine comes, and its person $title', async ({ id, keyboard }) => {
  let answer: (reply: EngineReply) => void = () => {};
  engine.answers['agents.check'] = () => new Promise((resolve) => (answer = resolve));
  engine.answers['workspace.intent'] = () => {
    engine.set({ ...workspace([terminal('one', 0), terminal('two', 500), terminal(id, 1000)]), id: 'a' });
    return { ok: { rev: 9, node: id } };
  };
  setFeatures(['agents', 'setup']);
  const typed = vi.spyOn(TerminalCard.prototype, 'goOnTyping').mockClear();
  const { canvas, terminals } = app;
  const reveal = vi.spyOn(canvas.moves, 'reveal').mockClear();
  terminals.create({ target: { kind: 'local' }, agent: 'claude', title: 'Ana' });
  await userEvent.keyboard('oi');
  if (keyboard === 'one') canvas.focusCard(canvas.current!.cards.get('one')!);
  answer({ err: { code: 'timeout', msg: '' } });
  await vi.waitFor(() => expect([...canvas.current!.chosen.selection]).toEqual([id]));
  expect(document.activeElement!.closest<HTMLElement>('.card')!.dataset.id).toBe(keyboard);
  expect(typed.mock.calls).toEqual([['oi']]);
  expect(reveal).toHaveBeenCalledTimes(keyboard === id ? 1 : 0); // who writes elsewhere sees what
});

test('the next workspace opens empty, and its hint shows', async () => {
  engine.tell('onAction', { kind: 'nextWorkspace' });
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('b'));
  expect(shown('empty-hint')).toBe(true);
});

test('a workspace that was deleted elsewhere gives way to the first of the list', async () => {
  engine.delete('b');
  engine.event('workspace.list.changed', {});
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('a'));
  expect(document.querySelectorAll('.world')).toHaveLength(1);
});

test('without its engine the window keeps the cards, says so, and refuses changes', async () => {
  engine.event('server.status', { alias: 'areia', state: 'connected' });
  engine.tell('onStatus', { state: 'lost', socket: '/s', reason: '' });
  expect(shown('engine-state')).toBe(true);
  expect(document.querySelectorAll('.world .card')).toHaveLength(3);
  const before = engine.asked.length;
  app.intents.send(app.canvas.current!, { kind: 'renameNode', node: 'one', title: 'Outro' });
  expect(app.toasts.shown).toContain('Sem conexão com o motor.');
  expect(engine.asked).toHaveLength(before);

  engine.ready([]);
  await vi.waitFor(() => expect(engine.asked.slice(before).map(({ method }) => method)).toContain('workspace.open'));
  expect([...app.servers.status]).toEqual([]); // what the old engine was connected to
});
