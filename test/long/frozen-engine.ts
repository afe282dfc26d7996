/*
 * Types random keys into `cat` before, during and after a time in which the engine process is
 * stopped by a signal, then compares the file `cat` wrote with the keys pressed.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect } from 'vitest';
import type { WholeApp } from '../window/whole-app.ts';

const KEYS = 'abcdefghijklmnopqrstuvwxyz0123456789';
const LINE = 30;

/** Someone types on while the engine stands still: afterwards every key has arrived once, in order. */
export async function typeWhileFrozen(app: WholeApp, terminal: string, seconds: number): Promise<void> {
  const file = join(app.folder, `typed-${seconds}`);
  await app.type(terminal, `cat >${file}`);
  // The shell creates the file as it starts `cat`; keys typed earlier could still reach the shell.
  await expect.poll(() => existsSync(file)).toBe(true);
  const { enginePid, page } = app;
  let typed = '';
  const key = async (): Promise<void> => {
    // Every 30th key is Enter, so a line has 29 characters. Random ones make a lost or swapped key
    // show.
    const next = typed.length % LINE === LINE - 1 ? '\n' : KEYS[Math.floor(Math.random() * KEYS.length)]!;
    await page.keyboard.press(next === '\n' ? 'Enter' : next);
    typed += next;
  };
  while (typed.length < LINE) await key();
  process.kill(enginePid, 'SIGSTOP');
  try {
    for (const end = performance.now() + seconds * 1000; performance.now() < end; await pause(20)) await key();
  } finally {
    // Also runs when a key press fails, so the engine is never left standing.
    process.kill(enginePid, 'SIGCONT');
  }
  // Ctrl+D ends the input only at the start of a line, so the last line is completed first.
  while (typed.length % LINE > 0) await key();
  await page.keyboard.press('Control+d');
  await expect.poll(() => readFileSync(file, 'utf8'), { timeout: 10_000 }).toBe(typed);
}
