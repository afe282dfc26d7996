import { beforeAll, expect, test, vi } from 'vitest';
import type { EngineStatus } from '../shared/bridge.ts';
import type { KeyAction } from '../shared/keymap.ts';
import type { EngineReply } from '../shared/protocol.ts';
import { DEFAULTS } from '../shared/settings.ts';
import type { App } from './app.ts';

// The whole window against an engine made of records: what it asks, and what the person sees.

const terminal = (id: string, x: number, title = id) => ({
  id,
  kind: 'terminal',
  frame: { x, y: 0, w: 400, h: 300 },
  z: 1,
  title,
  group: null,
  terminal: { target: { kind: 'local' }, agent: null, chat: false, color: null },
});

const workspace = (id: string, nodes: unknown[]) => ({
  rev: 1,
  workspace: { id, name: `Espaço ${id}`, icon: '', color: null, nodes, connections: [], groups: {}, folders: {} },
});

class FakeEngine {
  readonly asked: [method: string, params: unknown][] = [];
  open = new Map([
    ['a', workspace('a', [terminal('one', 0), terminal('two', 500)])],
    ['b', workspace('b', [])],
  ]);
  private readonly listeners = new Map<string, (value: unknown) => void>();

  answer(method: string, params: { id?: string }): EngineReply {
    const ids = [...this.open.keys()];
    if (method === 'workspace.list') return { ok: { workspaces: ids.map((id) => ({ id, name: `Espaço ${id}` })) } };
    const opened = method === 'workspace.open' && this.open.get(params.id ?? '');
    return opened ? { ok: opened } : { err: { code: 'refused', msg: 'não agora' } };
  }

  /** Tells the window something, as the main process does. */
  tell(stream: 'onStatus' | 'onEvent' | 'onAction', value: unknown): void {
    this.listeners.get(stream)!(value);
  }

  ready(features: string[] = []): void {
    this.tell('onStatus', {
      state: 'ready',
      socket: '/s',
      engine: '1',
      platform: 'linux',
      dataDir: '/d',
      features,
    } satisfies EngineStatus);
  }

  readonly bridge = new Proxy(
    {
      request: async (method: string, params: { id?: string }) => {
        this.asked.push([method, params]);
        return this.answer(method, params);
      },
      status: async () => ({ state: 'missing', socket: '/run/kest.sock', reason: '', bin: null }),
      settings: async () => ({ settings: DEFAULTS, appearance: 'light', language: 'pt-BR' }),
      windowState: async () => ({ frontmost: true }),
      attach: () => new Promise(() => {}),
    } as Record<string, unknown>,
    {
      get: (known, name: string) =>
        known[name] ??
        (name.startsWith('on') ? (run: (value: unknown) => void) => this.listeners.set(name, run) : vi.fn()),
    },
  );
}

const shown = (id: string) => !document.getElementById(id)!.hidden;
const engine = new FakeEngine();
let app: App;

beforeAll(async () => {
  const page = (await import(/* @vite-ignore */ new URL('./index.html?raw', import.meta.url).href)) as {
    default: string;
  };
  const body = new DOMParser().parseFromString(page.default, 'text/html').getElementById('app')!;
  document.body.append(document.adoptNode(body));
  Object.assign(window, { kestNative: engine.bridge });
  const { App: Window } = await import('./app.ts');
  app = new Window();
  await app.boot();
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
});

test('selecting cards brings the action bar, and the view goes to the engine only where it watches agents', async () => {
  app.canvas.select(['one']);
  expect(document.querySelector('#actionbar [data-action=connect]')).not.toBeNull();
  app.canvas.select([]);
  expect(shown('actionbar')).toBe(false);
  expect(engine.asked.some(([method]) => method === 'view.state')).toBe(false);
});

const chosen = () => [...app.canvas.current!.selection].join();
const zoom = () => app.canvas.cameraGoal.zoom.toFixed(1);

/** In this order, from a view at 100 % with the first card chosen. */
const keys: [action: KeyAction, shows: () => unknown, after: unknown][] = [
  [{ kind: 'zoomIn' }, zoom, '1.1'],
  [{ kind: 'zoomActual' }, zoom, '1.0'],
  [{ kind: 'focusTerminal', index: 2 }, chosen, 'two'],
  [{ kind: 'focusTerminal', index: 3 }, chosen, 'two'], // there are only two
  [{ kind: 'adjacentNode', step: 1 }, chosen, 'one'],
  [{ kind: 'goToCard', direction: 'right' }, chosen, 'two'],
  [{ kind: 'focusMode' }, () => app.canvas.current!.liftedId, 'two'],
  [{ kind: 'focusMode' }, () => app.canvas.current!.landing || app.canvas.current!.liftedId === null, true],
  [{ kind: 'leader', armed: true }, () => shown('leader-hint'), true],
  [{ kind: 'palette' }, () => app.palette.open && !shown('leader-hint'), true],
  [{ kind: 'palette' }, () => app.palette.open, false],
];

test('the shortcuts do their work', () => {
  app.canvas.zoomTo(1);
  app.canvas.select(['one']);
  for (const [action, shows, after] of keys) {
    engine.tell('onAction', action);
    expect(shows(), JSON.stringify(action)).toBe(after);
  }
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
  const gone = () => engine.asked.filter(([, params]) => JSON.stringify(params).includes('"deleteNodes"')).length;
  app.canvas.select(['one']);
  document.querySelector<HTMLElement>('#actionbar [data-action=delete]')!.click();
  await vi.waitFor(() => expect(gone()).toBe(1));
  await vi.waitFor(() => expect(board.cards.size).toBe(2)); // refused by this engine
  document.querySelector<HTMLElement>('.sheet .primary')!.click();
});

test('the next workspace opens empty, and its hint shows', async () => {
  engine.tell('onAction', { kind: 'nextWorkspace' });
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('b'));
  expect(shown('empty-hint')).toBe(true);
});

test('a workspace that was deleted elsewhere gives way to the first of the list', async () => {
  engine.open.delete('b');
  engine.tell('onEvent', { name: 'workspace.list.changed', payload: {} });
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('a'));
  expect(document.querySelectorAll('.world')).toHaveLength(1);
});

test('without its engine the window keeps the cards, says so, and refuses changes', async () => {
  engine.tell('onStatus', { state: 'lost', socket: '/s', reason: '' });
  expect(shown('engine-state')).toBe(true);
  expect(document.querySelectorAll('.world .card')).toHaveLength(2);
  const before = engine.asked.length;
  app.intents.send(app.canvas.current!, { kind: 'renameNode', node: 'one', title: 'Outro' });
  expect(app.toasts.shown).toContain('Sem conexão com o motor.');
  expect(engine.asked).toHaveLength(before);

  engine.ready();
  await vi.waitFor(() => expect(engine.asked.slice(before).map(([method]) => method)).toContain('workspace.open'));
});
