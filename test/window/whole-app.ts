// The whole app as it is built, with its engine, in a folder of its own. It is driven as a person would drive it; what it
// shows is read from `window.__kest`.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Locator, Page } from 'playwright';
import { parseRunningEngine } from '../../src/shared/engine-place.ts';
import { TinyApp } from './tiny-app.ts';

const root = new URL('../..', import.meta.url).pathname;

const FLAGS = '--headless=new --remote-debugging-port=0 --window-size=1440,900';

export interface ShownCard {
  id: string;
  title: string;
  frame: { x: number; y: number; w: number; h: number };
  screen: { x: number; y: number; w: number; h: number };
}

export class WholeApp {
  readonly page: Page;
  private readonly app: TinyApp;

  private constructor(app: TinyApp) {
    this.app = app;
    this.page = app.page;
  }

  static async start(): Promise<WholeApp> {
    const folder = mkdtempSync('/tmp/kest-');
    const { build } = (await import(join(root, 'scripts/build.mjs'))) as {
      build(to: { out: string }): Promise<unknown>;
    };
    await build({ out: join(folder, 'dist') });
    symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'));
    const app = new WholeApp(await TinyApp.launch(folder, { KEST_CHROMIUM_FLAGS: FLAGS }));
    app.page.setDefaultTimeout(5000);
    await app.until(`__kest.status === 'ready'`);
    return app;
  }

  /** Reads or does something in the page: an expression in which `__kest` is the inspection object. */
  run<T>(expression: string): Promise<T> {
    return this.page.evaluate(expression);
  }

  async until(expression: string): Promise<void> {
    for (let tries = 0; !(await this.run(`Boolean(window.__kest && (${expression}))`)); tries++) {
      if (tries === 200) throw new Error(`it did not come true: ${expression}`);
      await pause(25);
    }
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

  async stop(): Promise<void> {
    const { folder } = this.app;
    const engine = parseRunningEngine(readFileSync(join(folder, 'engine.pid'), 'utf8'));
    this.app.process.kill();
    await this.app.ended;
    if (engine) end(engine.pid);
    spawnSync('tmux', ['-S', join(folder, 'engine/tmux.sock'), 'kill-server']);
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
