// The whole app as it is built, with its engine, in a folder of its own. It is driven as a person would drive it; what it
// shows is read from `window.__kest`.
import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Locator, Page } from 'playwright';
import { parseRunningEngine } from '../../src/shared/engine-place.ts';
import type { ViewerContent } from '../../src/shared/files.ts';
import type { Intent } from '../../src/shared/intents.ts';
import type { EngineReply } from '../../src/shared/protocol.ts';
import { LOCAL } from '../../src/shared/target.ts';
import { endSessions } from '../end-sessions.ts';
import { PATIENCE } from '../patience.ts';
import { TinyApp } from './tiny-app.ts';

const root = new URL('../..', import.meta.url).pathname;

const FLAGS = '--headless=new --remote-debugging-port=0 --window-size=1440,900';

export interface AppOptions {
  env?: Record<string, string>;
  /** Without it the engine holds the terminals itself, as on a computer that has no tmux. */
  tmux?: boolean;
  /** Runs before the first start, with the folder of the person's data. */
  prepare?(folder: string): void;
}

export interface ShownCard {
  id: string;
  title: string;
  frame: { x: number; y: number; w: number; h: number };
  screen: { x: number; y: number; w: number; h: number };
}

export class WholeApp {
  private app: TinyApp;
  private readonly env: Record<string, string>;

  private constructor(app: TinyApp, env: Record<string, string>) {
    this.app = app;
    this.env = env;
  }

  static async start({ env = {}, tmux = true, prepare }: AppOptions = {}): Promise<WholeApp> {
    const folder = mkdtempSync('/tmp/kest-');
    const { build } = (await import(join(root, 'scripts/build.mjs'))) as {
      build(): Promise<unknown>;
    };
    await build(); // once for all tests, unless the sources have changed
    cpSync(join(root, 'dist'), join(folder, 'dist'), { recursive: true });
    symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'));
    const engine = `/usr/bin/env PATH=/nowhere ${process.execPath} ${join(folder, 'dist/engine/kest-engine')}`;
    const home = join(folder, 'home'); // shells start the same way whatever the tester's own profile does
    mkdirSync(home);
    const all = { KEST_CHROMIUM_FLAGS: FLAGS, HOME: home, ...(!tmux && { KEST_ENGINE_BIN: engine }), ...env };
    prepare?.(folder);
    const app = new WholeApp(await TinyApp.launch(folder, all), all);
    await app.ready();
    return app;
  }

  private async ready(): Promise<void> {
    this.page.context().setDefaultTimeout(PATIENCE);
    await this.until(`__kest.status === 'ready'`);
    await this.until(`performance.getEntriesByType('paint').length > 0`); // the browser drops keys until then
  }

  get page(): Page {
    return this.app.page;
  }

  get folder(): string {
    return this.app.folder;
  }

  get enginePid(): number {
    return parseRunningEngine(readFileSync(join(this.folder, 'engine.pid'), 'utf8'))!.pid;
  }

  /** Reads or does something in the page: an expression in which `__kest` is the inspection object. */
  run<T>(expression: string): Promise<T> {
    return this.page.evaluate(expression);
  }

  async until(expression: string, seconds = PATIENCE / 1000): Promise<void> {
    const end = performance.now() + seconds * 1000;
    while (!(await this.run(`Boolean(window.__kest && (${expression}))`))) {
      if (performance.now() > end) throw new Error(`it did not come true: ${expression}\n${await this.inTheWay()}`);
      await pause(25);
    }
  }

  /** A question that nobody expected takes clicks and keys. */
  private inTheWay(): Promise<string> {
    const found = `[...document.querySelectorAll('.sheet, #toast:not([hidden]), :focus')]`;
    return this.run<string>(`${found}.map((el) => el.className + ': ' + el.innerText).join('\\n')`).catch(String);
  }

  /** A first start asks for a workspace. */
  async firstWorkspace(name: string): Promise<string> {
    const field = this.page.locator('.sheet input').first();
    await field.fill(name);
    await field.press('Enter');
    await this.until('__kest.current() !== null');
    return this.run('__kest.current().id');
  }

  async workspace(name: string): Promise<string> {
    const { id } = await this.ask<{ id: string }>('workspace.create', { name, icon: '', color: null });
    await this.until(`__kest.workspaces().some((workspace) => workspace.id === '${id}')`);
    return id;
  }

  /** Asks the engine, as the window does. */
  async ask<T = Record<string, unknown>>(method: string, params: unknown = {}): Promise<T> {
    const reply = await this.run<EngineReply>(`kestNative.request('${method}', ${JSON.stringify(params)})`);
    if ('err' in reply) throw new Error(`${method}: ${reply.err.msg}`);
    return reply.ok as T;
  }

  /** What the engine has of unsaved edits of a file. */
  async keptEdits(path: string): Promise<string> {
    const { drafts = [] } = await this.ask<ViewerContent>('files.read', { target: LOCAL, path });
    return drafts.map(({ text }) => text).join('\n');
  }

  /** What the window remembers of texts that the engine does not have yet. */
  rememberedTexts(): Promise<string> {
    return this.run(`new Promise((done, failed) => {
      const opening = indexedDB.open('kest');
      opening.onerror = failed;
      opening.onsuccess = () => {
        const reading = opening.result.transaction('texts').objectStore('texts').getAll();
        reading.onsuccess = () => done(reading.result.join());
      };
    })`);
  }

  /** Sends intents past the window's own store, as another program would. Answers the cards they made. */
  async send(workspace: string, intents: readonly Intent[]): Promise<string[]> {
    return this.run(`(async () => {
      const id = '${workspace}';
      const made = [];
      for (const intent of ${JSON.stringify(intents)}) {
        for (let rev = 0; ; ) {
          const { ok, err } = await kestNative.request('workspace.intent', { id, rev, intent });
          if (ok) made.push(ok.node);
          if (ok) break;
          if (err.code !== 'stale') throw new Error(intent.kind + ': ' + err.msg);
          rev = err.current.rev; // the engine changes the workspace too, for instance once a terminal has started
        }
      }
      return made;
    })()`);
  }

  /** A new card with a terminal that has its session. */
  async terminal(workspace: string, title = 'Terminal', frame = { x: 0, y: 0, w: 600, h: 400 }): Promise<string> {
    const target = { kind: 'local' } as const;
    const [id] = await this.send(workspace, [{ kind: 'createTerminal', frame, target, title, agent: null }]);
    await this.until(`__kest.terminal('${id}')?.state === 'live'`);
    return id!;
  }

  cards(): Promise<ShownCard[]> {
    return this.run('__kest.cards()');
  }

  async card(title: string): Promise<ShownCard> {
    const found = (await this.cards()).find((card) => card.title === title);
    if (!found) throw new Error(`no card “${title}” on the canvas`);
    return found;
  }

  /** The tab of a card. A click on it waits until the card rests. */
  async tab(title: string): Promise<Locator> {
    return this.page.locator(`.card[data-id="${(await this.card(title)).id}"] > .tab`);
  }

  /** Opens the menu of a card by its tab, and runs the entry at the end of the labels. */
  async cardMenu(title: string, ...labels: string[]): Promise<void> {
    await (await this.tab(title)).click({ button: 'right' });
    for (const label of labels) await this.page.getByRole('menuitem', { name: label, exact: true }).last().click();
  }

  /** Gives the terminal the keyboard and types a line into it. */
  async type(terminal: string, line: string): Promise<void> {
    await this.run(`__kest.focusCard('${terminal}')`);
    await this.page.keyboard.type(line);
    await this.page.keyboard.press('Enter');
  }

  /** As the terminal does in which the app was started. */
  interrupt(): void {
    this.app.process.kill('SIGINT');
  }

  /** The main process gets no time, as on a busy computer, until the answer is called. */
  holdUp(): () => void {
    const { process } = this.app;
    process.kill('SIGSTOP');
    return () => process.kill('SIGCONT');
  }

  /** Ends the main process, by default at once. The window goes with it. */
  async end(signal: NodeJS.Signals = 'SIGKILL'): Promise<void> {
    this.app.process.kill(signal);
    await this.app.ended;
  }

  /** Kills the browser, or its pages. The main process brings the window back. */
  async loseWindow(part: 'page' | 'browser'): Promise<void> {
    const pids = (...args: string[]) => execFileSync('pgrep', args, { encoding: 'utf8' }).trim().split('\n');
    const [browser = ''] = pids('-P', String(this.app.process.pid), '-f', 'remote-debugging-port');
    const killed = part === 'browser' ? [browser] : pids('-s', browser, '-f', 'type=renderer');
    if (part === 'browser') rmSync(join(this.folder, 'browser/DevToolsActivePort'));
    for (const pid of killed) process.kill(Number(pid), 'SIGKILL');
    // Who attaches to a page that has ended, and is not yet loaded again, never sees the new one, or sees it without focus.
    const back = part === 'page' ? 'voltou: página' : 'voltou: o navegador';
    for (const end = performance.now() + PATIENCE; !this.app.log().includes(back); await pause(50)) {
      if (performance.now() > end) throw new Error(`the main process did not bring back the ${part}`);
    }
    await this.app.attach();
    await this.ready();
  }

  /** Leaves the app by its own key. */
  async quit(): Promise<void> {
    await this.page.keyboard.press('Control+Shift+KeyQ').catch(() => {}); // the page may be gone before it answers
    await this.app.ended;
  }

  /** Starts the app again on what it left. */
  async again(): Promise<void> {
    rmSync(join(this.folder, 'browser/DevToolsActivePort'), { force: true });
    this.app = await TinyApp.launch(this.folder, this.env);
    await this.ready();
  }

  /** `release` runs when nothing of the app runs any more and its folder still stands. */
  async stop(release?: () => void): Promise<void> {
    const { enginePid } = this;
    await this.end('SIGTERM');
    end(enginePid);
    endSessions(this.folder);
    release?.();
    await this.app.stop();
  }
}

function end(pid: number): void {
  try {
    process.kill(pid);
  } catch {
    // it went with the app
  }
}
