import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect } from 'vitest';
import { TinyApp } from '../window/tiny-app.ts';

const PAGE = { 'renderer/index.html': '<!doctype html><title>Kestrun</title>' };

/** Answers the processes that stand still now. */
function freeze({ process: { pid } }: TinyApp): number[] {
  const children = readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8').trim().split(' ').map(Number);
  for (const child of children) process.kill(child, 'SIGSTOP');
  return children;
}

/** Asked to end, the program does so though its browser stands still. */
export async function quitWithFrozenBrowser(): Promise<void> {
  const app = await TinyApp.start(PAGE);
  const children = freeze(app);
  app.process.kill('SIGTERM');
  const ended = await Promise.race([app.ended.then(() => true), pause(15_000).then(() => false)]);
  for (const child of children) end(child);
  await app.stop();
  expect(ended).toBe(true);
}

/** The program was killed, and its browser is slow to end: the next start opens its window all the same. */
export async function startBesideFrozenBrowser(): Promise<void> {
  const app = await TinyApp.start(PAGE);
  const children = freeze(app);
  app.process.kill('SIGKILL');
  await app.ended;
  rmSync(join(app.folder, 'browser/DevToolsActivePort'));
  setTimeout(() => children.forEach((child) => end(child, 'SIGCONT')), 1500);
  const next = await TinyApp.launch(app.folder, { KEST_ENGINE_BIN: 'false' });
  await next.stop();
}

function end(pid: number, signal: NodeJS.Signals = 'SIGKILL'): void {
  try {
    process.kill(pid, signal);
  } catch {
    // as it should be
  }
}
