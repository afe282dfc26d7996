// The real coding agents for one file of tests: a home of their own, and a stand-in for their model (`model/answers.mjs` says
// what it understands).
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import headless from '@xterm/headless';
import type { ChatPage } from '../chat-page.ts';
import { pause, type TestTerminal } from '../engine.ts';
import { removeFolder } from '../remove-folder.ts';
import { makeHome } from './home.mjs';
import { serve, type ModelService } from './model/service.mjs';

export const [COLS, ROWS] = [120, 40];

export class RealAgents {
  readonly folder = mkdtempSync('/tmp/ka-');
  readonly home: string;
  env: Record<string, string> = {};
  model!: ModelService;

  constructor(home?: string) {
    this.home = home ?? join(this.folder, 'home');
  }

  async open(): Promise<this> {
    this.model = await serve();
    this.env = makeHome(this.home, join(process.env.KEST_AGENTS!, 'node_modules/.bin'), this.model.url);
    return this;
  }

  /** What lies in the agents' folder of work; empty while it is not there. */
  read(name: string): string {
    const path = join(this.home, 'work', name);
    return existsSync(path) ? readFileSync(path, 'utf8') : '';
  }

  async dispose(): Promise<void> {
    this.model.close();
    await removeFolder(this.folder);
  }
}

/** Agents take what comes at once for a paste, in which Enter is a new line. */
export async function write(terminal: TestTerminal, text: string): Promise<void> {
  terminal.type(text);
  await pause(400);
  terminal.type('\r');
}

/** These programs draw their whole screen, and write no plain lines. */
async function screenOf({ text }: TestTerminal): Promise<string> {
  const screen = new headless.Terminal({ cols: COLS, rows: ROWS, allowProposedApi: true });
  await new Promise<void>((resolve) => screen.write(text, resolve));
  const { active } = screen.buffer;
  const lines = Array.from({ length: ROWS }, (_, row) => active.getLine(active.baseY + row)?.translateToString(true));
  return lines.join('\n').trim();
}

/** Waits until the terminal shows it; it must have been opened with `COLS` and `ROWS`. */
export async function shows(terminal: TestTerminal, text: RegExp): Promise<void> {
  for (const end = Date.now() + 30_000; !text.test(await screenOf(terminal)); await pause(50)) {
    if (Date.now() > end) throw new Error(`not shown: ${text}\n${await screenOf(terminal)}`);
  }
}

/** Allows whatever the agent asks, until this holds. */
export async function allowing(page: ChatPage, holds: () => boolean): Promise<void> {
  const allowed = new Set<string>();
  for (const end = Date.now() + 30_000; !holds(); await pause(20)) {
    if (Date.now() > end) throw new Error(`in vain: ${JSON.stringify(page.sorted.slice(-3))}`);
    const request = page.requests.find(({ id }) => !allowed.has(id));
    if (!request) continue;
    allowed.add(request.id);
    await page.post('allow', { id: request.id });
  }
}
