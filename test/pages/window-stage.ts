/*
 * Boots the real renderer in a browser page on top of an engine that lives in memory. openWindow
 * mounts the body of index.html, puts the engine's bridge on `window` and starts the App; its
 * requests then go through `request` into answer, which reads or replaces the stored workspaces.
 * The other way, tests push status and events through tell, which needs the window to have
 * subscribed first. A workspace can be opened or changed once set has stored it; without that the
 * engine answers `unsupported`.
 */
import '../../src/renderer/styles/app.css';
import { vi } from 'vitest';
import type { App } from '../../src/renderer/app.ts';
import { applyIntent } from '../../src/shared/apply-intent.ts';
import { parseFileTree } from '../../src/shared/card-specs.ts';
import type { Intent } from '../../src/shared/intents.ts';
import type { EngineReply } from '../../src/shared/protocol.ts';
import { DEFAULTS } from '../../src/shared/settings.ts';
import type { Workspace } from '../../src/shared/workspace.ts';
import { card } from '../cards.ts';

// The whole window, without a main process. Its engine keeps workspaces in memory and changes them by the shared rules;
// `answers` tells what else it can do.

type Params = Record<string, unknown>;

export class PageEngine {
  readonly asked: { method: string; params: Params }[] = [];
  readonly answers: Record<string, (params: Params) => EngineReply | Promise<EngineReply>> = {};
  /** What the window puts on the system's clipboard, and other calls of the main process. */
  readonly native: Record<string, (...given: never[]) => unknown> = {};
  /**
   * An entry is replaced as a whole when an intent comes, and its rev then grows by one.
   */
  private readonly workspaces = new Map<string, { workspace: Workspace; rev: number }>();
  private readonly listeners = new Map<string, (value: unknown) => void>();

  set(workspace: Workspace, rev = 1): void {
    this.workspaces.set(workspace.id, { workspace, rev });
  }

  delete(workspace: string): void {
    this.workspaces.delete(workspace);
  }

  /** The changes asked for, in order. */
  get intents(): Intent[] {
    return this.of('workspace.intent').map((params) => params.intent as Intent);
  }

  of(method: string): Params[] {
    return this.asked.filter((request) => request.method === method).map(({ params }) => params);
  }

  /**
   * The bridge's own `status` stays at `connecting`, so a test has to call this before the window
   * sees a running engine.
   */
  ready(features: readonly string[]): void {
    this.tell('onStatus', { state: 'ready', socket: '/s', engine: '1', platform: 'linux', dataDir: '/d', features });
  }

  /** As the main process does. */
  tell(stream: string, value: unknown): void {
    // One listener is kept per stream, the latest. Before the window has subscribed there is none,
    // and the call throws.
    this.listeners.get(stream)!(value);
  }

  event(name: string, payload: unknown): void {
    this.tell('onEvent', { name, payload });
  }

  private answer(method: string, params: Params): EngineReply | Promise<EngineReply> {
    const held = this.workspaces.get(String(params.id));
    // Answers given by the test come first, so they can also replace the methods built in below.
    if (this.answers[method]) return this.answers[method](params);
    if (method === 'workspace.list') {
      return { ok: { workspaces: [...this.workspaces.values()].map(({ workspace: { id, name } }) => ({ id, name })) } };
    }
    if (method === 'workspace.open' && held) return { ok: held };
    if (method === 'workspace.intent' && held) return { ok: this.change(held, params.intent as Intent) };
    return { err: { code: 'unsupported', msg: `não sei fazer ${method}` } };
  }

  /**
   * New ids carry the rev they were made from: at rev 3 a file tree becomes `tree3` and the
   * workspace goes to rev 4.
   */
  private change({ workspace, rev }: { workspace: Workspace; rev: number }, intent: Intent) {
    if (intent.kind === 'createFileTree') {
      const tree = card(`tree${rev}`, { kind: 'fileTree', frame: intent.frame, fileTree: parseFileTree(intent) });
      this.workspaces.set(workspace.id, {
        workspace: { ...workspace, nodes: [...workspace.nodes, tree] },
        rev: rev + 1,
      });
      return { rev: rev + 1, node: tree.id };
    }
    // Ids for a connection, a group and a folder are handed over whatever the intent's kind is.
    const result = { rev: rev + 1, connection: `k${rev}`, group: `g${rev}`, folder: `f${rev}` };
    this.workspaces.set(workspace.id, { workspace: applyIntent(workspace, intent, result), rev: result.rev });
    return result;
  }

  readonly bridge = new Proxy<Record<string, unknown>>(
    {
      request: async (method: string, params: Params) => {
        this.asked.push({ method, params });
        return this.answer(method, params);
      },
      status: async () => ({ state: 'connecting', socket: '/s' }),
      settings: async () => ({ settings: DEFAULTS, appearance: 'dark', language: 'pt-BR' }),
      windowState: async () => ({ frontmost: true }),
      // This promise never settles: an attached terminal stays waiting instead of failing.
      attach: () => new Promise(() => {}),
    },
    {
      // Names that begin with `on` subscribe. For others the test's `native` wins over the calls
      // above, and an unknown name yields a fresh mock that returns undefined.
      get: (known, name: string) => {
        if (name.startsWith('on')) return (run: (value: unknown) => void) => this.listeners.set(name, run);
        return this.native[name] ?? known[name] ?? vi.fn();
      },
    },
  );
}

export async function openWindow(engine: PageEngine): Promise<App> {
  // With `?raw` the page comes as text in the default export, so it can be parsed here instead of
  // being navigated to.
  const url = new URL('../../src/renderer/index.html?raw', import.meta.url).href;
  const page = (await import(/* @vite-ignore */ url)) as { default: string };
  const body = new DOMParser().parseFromString(page.default, 'text/html').getElementById('app')!;
  body.hidden = false;
  document.body.append(document.adoptNode(body));
  const off = async () => ({ state: 'off', reason: 'app de desenvolvimento' });
  // Both globals stand before app.ts is imported, so code that reads them while loading finds
  // them.
  Object.assign(window, { kestNative: engine.bridge, kestUpdate: { state: off, onState: () => () => {} } });
  localStorage.clear(); // a window remembers where the one before it left off
  const { App: Window } = await import('../../src/renderer/app.ts');
  const app = new Window();
  void app.canvas.areas.size; // measured while it is empty: without the styles the canvas grows with its cards
  await Promise.all([app.boot(), app.extras.load()]); // module by module, which takes its time
  return app;
}
