// What each further terminal card takes, with 1,000 lines of history. Through tmux these lines lie there, and the page holds
// only the screen; without it they lie in the page. The shells are left out: they cost the same in any other terminal.
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Intent } from '../src/shared/intents.ts';
import type { WholeApp } from '../test/window/whole-app.ts';
import { openWindow } from './measured-window.ts';
import type { BenchRow } from './row.ts';

const CARDS = 20;
const PRINT = `i=0; while [ $i -lt 1000 ]; do i=$((i+1)); echo "$i a line as programs print them, some eighty characters long, and more"; done`;

/** What only this process holds, in MB. */
function ownMemory(pid: number): number {
  const parts = readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8').matchAll(/^Private_\w+:\s+(\d+) kB$/gm);
  return [...parts].reduce((sum, [, size]) => sum + Number(size), 0) / 1024;
}

/** The page's process is the one that has worked most: others stand ready for pages to come. */
async function pageProcess(app: WholeApp): Promise<number> {
  const browser = await app.page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  const pages = processInfo.filter(({ type }) => type === 'renderer');
  return pages.toSorted((one, other) => other.cpuTime - one.cpuTime)[0]!.id;
}

/** Gives back what the page and the worker that carries its ports no longer use. */
async function garbageCollector(app: WholeApp): Promise<() => Promise<void>> {
  const session = await app.page.context().newCDPSession(app.page);
  const workers: string[] = [];
  session.on('Target.attachedToTarget', ({ sessionId }) => workers.push(sessionId));
  await session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: false });
  const message = JSON.stringify({ id: 1, method: 'HeapProfiler.collectGarbage' });
  return async () => {
    await session.send('HeapProfiler.collectGarbage');
    for (const sessionId of workers) await session.send('Target.sendMessageToTarget', { sessionId, message });
  };
}

async function filled(app: WholeApp, workspace: string, from: number, count: number): Promise<void> {
  const cards = Array.from({ length: count }, (_, index): Intent => {
    const frame = { x: ((from + index) % 6) * 640, y: Math.floor((from + index) / 6) * 440, w: 600, h: 400 };
    return { kind: 'createTerminal', frame, target: { kind: 'local' }, title: `T${from + index}`, agent: null };
  });
  for (const id of await app.send(workspace, cards)) {
    await app.until(`__kest.terminal('${id}')?.state === 'live'`, 20);
    await app.type(id, `${PRINT}; PS1='DO''NE '`);
    await app.until(`__kest.terminal('${id}').lines.some((line) => JSON.stringify(line).includes('DONE'))`, 20);
  }
}

function tmuxServer(folder: string): number {
  const socket = join(folder, 'engine/tmux.sock');
  return Number(execFileSync('tmux', ['-S', socket, 'display-message', '-p', '#{pid}'], { encoding: 'utf8' }));
}

async function measure(what: string, tmux: boolean): Promise<BenchRow> {
  const app = await openWindow({ tmux });
  try {
    const workspace = await app.firstWorkspace('Memória');
    const page = await pageProcess(app);
    const collectGarbage = await garbageCollector(app);
    const held = async (): Promise<number> => {
      await pause(2000);
      for (let turn = 0; turn < 3; turn++) await collectGarbage();
      await pause(500);
      const processes = [page, app.enginePid, ...(tmux ? [tmuxServer(app.folder)] : [])];
      return processes.reduce((sum, pid) => sum + ownMemory(pid), 0);
    };
    await filled(app, workspace, 0, 4); // the first ones also pay for what all share
    const before = await held();
    await filled(app, workspace, 4, CARDS);
    const value = ((await held()) - before) / CARDS;
    return { what: `memory of each further terminal with 1,000 lines: ${what}`, value, unit: 'MB', limit: 2.5 };
  } finally {
    await app.stop();
  }
}

export async function memory(): Promise<BenchRow[]> {
  return [
    await measure('page, engine and tmux', true),
    await measure("page and engine, the engine's own terminal", false),
  ];
}
