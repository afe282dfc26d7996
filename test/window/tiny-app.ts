// The real main process with a page of the test's own in place of the app page, headless, in a folder of its own.
import { build } from 'esbuild';
import { spawn, type ChildProcess } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Browser, type Page } from 'playwright';
import { PATIENCE } from '../patience.ts';
import { removeFolder } from '../remove-folder.ts';

/**
 * Two folders up from here; the builds resolve their entry points against it.
 */
const root = new URL('../..', import.meta.url).pathname;

/**
 * esbuild puts these in as source text, so a string needs its own quotes inside.
 */
const define = { KEST_VERSION: '"0.0.0"', KEST_BUILD: '"test"', KEST_UPDATE_KEYS: '[]' };

/** Contents by path, for instance `renderer/index.html`. */
export type Pages = Readonly<Record<string, string>>;

/**
 * Holds one child process and its temporary folder until `stop` ends the one and removes the
 * other. `browser` and `page` are filled by `attach`, which `launch` awaits before it hands the
 * object out.
 */
export class TinyApp {
  readonly process: ChildProcess;
  readonly folder: string;
  readonly ended: Promise<number | null>;
  browser!: Browser;
  page!: Page;

  private constructor(folder: string, process: ChildProcess) {
    this.folder = folder;
    this.process = process;
    // Listens from the beginning, so `stop` can still await an exit that happened long before. The
    // value is null when a signal ended the process.
    this.ended = new Promise((resolve) => process.once('exit', resolve));
  }

  static async start(pages: Pages, env: Record<string, string> = {}): Promise<TinyApp> {
    const folder = mkdtempSync('/tmp/kest-');
    const dist = join(folder, 'dist');
    const common = { bundle: true, absWorkingDir: root, define, logLevel: 'error' } as const;
    await build({
      ...common,
      entryPoints: ['src/main/main.ts'],
      outfile: join(dist, 'main.cjs'),
      platform: 'node',
      format: 'cjs',
      packages: 'external',
    });
    // Packages stay outside the bundle, so `main.cjs` looks them up at run time, from its own
    // folder upwards.
    symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'));
    await build({ ...common, entryPoints: ['src/bridge/bridge.ts'], outfile: join(dist, 'bridge.js') });
    for (const [path, content] of Object.entries(pages)) {
      // The parent of the file: `renderer/index.html` needs `dist/renderer`.
      mkdirSync(join(dist, path, '..'), { recursive: true });
      writeFileSync(join(dist, path), content);
    }
    return TinyApp.launch(folder, { KEST_ENGINE_BIN: 'false', ...env });
  }

  /** Starts what was built into the folder's `dist`. */
  static async launch(folder: string, env: Record<string, string>): Promise<TinyApp> {
    // An `ahead.cjs` in `dist` is optional; when there is one, Node loads it before the main file.
    const [ahead, main] = ['ahead.cjs', 'main.cjs'].map((name) => join(folder, 'dist', name)) as [string, string];
    // The caller's `env` comes last and wins over the values here. Port 0 lets Chromium choose a
    // free one, so several apps can run side by side; `attach` reads the choice from a file.
    const child = spawn(process.execPath, [...(existsSync(ahead) ? ['-r', ahead] : []), main], {
      env: {
        ...process.env,
        KEST_USER_DATA: folder,
        KEST_ENGINE_SOCKET: join(folder, 'engine.sock'),
        KEST_CHROMIUM_FLAGS: '--headless=new --remote-debugging-port=0',
        KEST_NO_EXTERNAL_OPEN: '1',
        KEST_LANG: 'pt-BR',
        ...env,
      },
      stdio: ['ignore', 'ignore', 'inherit'],
    });
    const app = new TinyApp(folder, child);
    try {
      await app.attach();
      return app;
    } catch (error) {
      // The caller gets no object to stop when attaching fails, so process and folder are cleared
      // away here before the error goes on.
      await app.stop();
      throw error;
    }
  }

  /** Again after the browser was started anew. */
  async attach(): Promise<void> {
    this.browser = await connect(join(this.folder, 'browser', 'DevToolsActivePort'));
    this.page = await appPage(this.browser);
    // Without a listener playwright itself lets the page go, before the main process can refuse.
    this.page.on('dialog', () => {});
  }

  log(): string {
    return readFileSync(join(this.folder, 'logs', 'main.log'), 'utf8');
  }

  async stop(): Promise<void> {
    if (this.process.exitCode === null) this.process.kill();
    // The folder goes only after the process has ended, which might otherwise still write into it.
    await this.ended;
    await removeFolder(this.folder);
  }
}

async function connect(portFile: string): Promise<Browser> {
  // The port file may not exist yet, or name a port that does not answer. Either failure leads to
  // another try 50 ms later, with the file read afresh, until `PATIENCE` has run out; then the
  // last error is thrown.
  for (const end = performance.now() + PATIENCE; ;) {
    try {
      const [port] = readFileSync(portFile, 'utf8').split('\n');
      return await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    } catch (error) {
      if (performance.now() > end) throw error;
      await pause(50);
    }
  }
}

async function appPage(browser: Browser): Promise<Page> {
  // A browser without a context or page yet counts as not ready, just like a page at another
  // address.
  for (const end = performance.now() + PATIENCE; ; await pause(50)) {
    const page = browser.contexts()[0]?.pages()[0];
    if (page?.url().startsWith('https://app.')) {
      await page.waitForLoadState();
      return page;
    }
    if (performance.now() > end) throw new Error('the app page did not open');
  }
}
