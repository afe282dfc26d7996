import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { expect } from 'vitest';
import { TinyApp } from '../window/tiny-app.ts';

/** Asked to end, the program does so though its browser stands still. */
export async function quitWithFrozenBrowser(): Promise<void> {
  const app = await TinyApp.start({ 'renderer/index.html': '<!doctype html><title>Kestrun</title>' });
  const pid = app.process.pid!;
  const children = readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8').trim().split(' ').map(Number);
  for (const child of children) process.kill(child, 'SIGSTOP');
  app.process.kill('SIGTERM');
  const ended = await Promise.race([app.ended.then(() => true), pause(15_000).then(() => false)]);
  for (const child of children) end(child);
  await app.stop();
  expect(ended).toBe(true);
}

function end(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // as it should be
  }
}
