// How long a person waits from the start script to a window that can be used, beside what the same browser needs for an
// empty page. Both are measured in turns, with the same profile and the same switches.
import { spawn, type ChildProcess } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pageOrigin } from '../src/shared/addresses.ts';
import { parseRunningEngine } from '../src/shared/engine-place.ts';
import { startBrowser } from '../src/shell/browser.ts';
import { endSessions } from '../test/end-sessions.ts';
import { removeFolder } from '../test/remove-folder.ts';
import { hasGpu, percentile } from './measured-window.ts';
import { PageLink } from './page-link.ts';
import type { BenchRow } from './row.ts';

const script = resolve(import.meta.dirname, '../scripts/start.mjs');
const TURNS = 7;
const SWITCHES = ['--headless=new', '--remote-debugging-port=0', '--window-size=1440,900'];

const now = (): number => performance.timeOrigin + performance.now();

/** Script of a page: calls `done` with the time at which its next frame has been drawn. */
const drawn = 'requestAnimationFrame(() => setTimeout(() => done(performance.timeOrigin + performance.now())))';

/** It notes its own time: a connection to it may come later. */
const EMPTY = `data:text/html,<script>done = (time) => (shown = time); ${drawn}</script>`;

const WORKSPACE = `window.__kest?.status === 'ready' && document.querySelector('.world .card .tab')`;
const ANSWER = `document.querySelector('.palette:not([hidden]) input')`;

/**
 * The time at which the page has drawn what the condition asks for. It looks between the frames: to ask for frames would
 * make the page draw more of them than it does by itself.
 */
async function when(page: PageLink, condition: string): Promise<number> {
  const look = `const look = () => void ((${condition}) ? ${drawn} : setTimeout(look, 4))`;
  for (;;) {
    const time = await page.run<number>(`new Promise((done) => { ${look}; look(); })`);
    if (time !== undefined) return time;
    await pause(3); // the page was not there yet
  }
}

const forgetPort = (profile: string): void => rmSync(join(profile, 'DevToolsActivePort'), { force: true });

async function emptyPage(profile: string): Promise<{ time: number; gpu: boolean }> {
  forgetPort(profile);
  const began = now();
  const { pipe, process } = startBrowser({ profile, address: EMPTY, width: 1440, height: 900, switches: SWITCHES });
  const ended = new Promise((done) => process.once('exit', done));
  const page = await PageLink.open(profile, 'data:');
  let shown: number | undefined;
  while (shown === undefined) shown = await page.run<number>('shown');
  const gpu = await hasGpu(pipe.browser);
  pipe.browser.tell('Browser.close');
  await ended;
  return { time: shown - began, gpu };
}

class Started {
  /** The last one, which a failed measurement leaves running. */
  static last: Started | undefined;
  readonly process: ChildProcess;
  page!: PageLink;
  /** From the start until the page began to load. */
  before = 0;
  private readonly began: number;
  private readonly profile: string;

  constructor(folder: string) {
    this.profile = join(folder, 'browser');
    forgetPort(this.profile);
    this.began = now();
    this.process = spawn(process.execPath, [script], {
      env: {
        ...process.env,
        HOME: join(folder, 'home'),
        KEST_USER_DATA: folder,
        KEST_ENGINE_SOCKET: join(folder, 'engine.sock'),
        KEST_CHROMIUM_FLAGS: SWITCHES.join(' '),
        NODE_EXTRA_CA_CERTS: undefined, // where a proxy needs it, each Node process reads it first: some 35 ms
        KEST_HEADLESS: '0', // the picture for those without a display is no part of the start
      },
      stdio: ['ignore', 'ignore', 'inherit'],
    });
  }

  async opened(): Promise<this> {
    Started.last = this;
    this.page = await PageLink.open(this.profile, pageOrigin('app'));
    return this;
  }

  /** From the start until the first workspace is drawn and a key was answered. */
  async usable(): Promise<number> {
    await when(this.page, WORKSPACE);
    const key = { key: 'P', code: 'KeyP', windowsVirtualKeyCode: 80, modifiers: 2 + 8 }; // Ctrl and Shift
    await this.page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
    const time = await when(this.page, ANSWER);
    this.before = (await this.page.run<number>('performance.timeOrigin'))! - this.began;
    return time - this.began;
  }

  async end(signal: NodeJS.Signals): Promise<void> {
    const ended = new Promise((done) => this.process.once('exit', done));
    this.process.kill(signal);
    await Promise.all([ended, this.page.closed]);
    await pause(300); // what the browser still writes must not slow down the next start
  }
}

async function endEngine(folder: string): Promise<void> {
  const { pid } = parseRunningEngine(readFileSync(join(folder, 'engine.pid'), 'utf8'))!;
  try {
    for (process.kill(pid); ; process.kill(pid, 0)) await pause(20);
  } catch {
    // it has ended
  }
}

/** A first start leaves a workspace with one terminal behind. */
async function prepare(folder: string): Promise<void> {
  mkdirSync(join(folder, 'home'));
  const app = await new Started(folder).opened();
  const { page } = app;
  await when(page, `window.__kest?.status === 'ready'`);
  await page.run(`(async () => {
    const ask = async (method, params) => (await kestNative.request(method, params)).ok;
    const { id } = await ask('workspace.create', { name: 'Medidas', icon: '', color: null });
    const { rev } = await ask('workspace.open', { id });
    const frame = { x: 40, y: 40, w: 600, h: 400 };
    const intent = { kind: 'createTerminal', frame, target: { kind: 'local' }, title: 'T', agent: null };
    await ask('workspace.intent', { id, rev, intent });
    await __kest.open(id);
  })()`);
  await when(page, `__kest.cards().some(({ id }) => __kest.terminal(id)?.state === 'live')`);
  await pause(1000);
  await app.end('SIGTERM');
}

export async function start(): Promise<BenchRow[]> {
  const folder = mkdtempSync('/tmp/kest-start-');
  const [floors, fresh, running, before]: [number[], number[], number[], number[]] = [[], [], [], []];
  let gpu = false;
  try {
    await prepare(folder);
    for (let turn = 0; turn < TURNS; turn++) {
      const empty = await emptyPage(join(folder, 'browser'));
      floors.push(empty.time);
      gpu = empty.gpu;
      const first = await new Started(folder).opened();
      fresh.push(await first.usable());
      before.push(first.before);
      await first.end('SIGKILL'); // its engine goes on
      const second = await new Started(folder).opened();
      running.push(await second.usable());
      await second.end('SIGTERM');
      await endEngine(folder);
    }
    const floor = percentile(floors, 0.5);
    const loads = `the page begins to load after ${percentile(before, 0.5).toFixed(0)} ms`;
    const row = (what: string, times: number[], most: number): BenchRow => {
      return { what, value: percentile(times, 0.5), unit: 'ms', floor, most };
    };
    return [
      row(`start script to usable window, started anew; ${loads}; floor: the browser with an empty page`, fresh, 1.8),
      // Without a graphics card the first picture takes some 9 ms to draw, and an empty page none.
      row(
        `the same while the engine still runs${gpu ? '' : '; 1.7 × needs a graphics card'}`,
        running,
        gpu ? 1.7 : 1.8,
      ),
    ];
  } finally {
    Started.last?.process.kill();
    endSessions(folder);
    await removeFolder(folder);
  }
}
