import { setTimeout as pause } from 'node:timers/promises';
import { expect } from 'vitest';
import type { WholeApp } from '../window/whole-app.ts';

/** The main process dies, and the window with it. Engine and sessions go on, and the next start finds them. */
export async function killWindow(app: WholeApp, terminal: string): Promise<void> {
  const lines = `__kest.terminal('${terminal}').lines`;
  const told = (word: string): string => `${lines}.find((line) => /^${word} \\d+$/.test(line))?.split(' ')[1]`;
  await app.type(terminal, 'clear; echo "before $$"');
  await app.until(told('before'));
  const shell = await app.run(told('before'));
  await app.type(terminal, 'for i in $(seq 300); do echo "tick $i"; sleep 0.01; done; echo "after $$"');
  await app.until(`${lines}.includes('tick 1')`);
  const { enginePid } = app;
  await app.end('SIGKILL');
  await pause(1000);
  const begun = performance.now();
  await app.again();
  const usable = performance.now();
  await app.until(`__kest.terminal('${terminal}')?.state === 'live' && ${lines}.some(Boolean)`);
  const startTook = usable - begun; // long on a busy machine, where all else is slow too
  expect(performance.now() - usable).toBeLessThan(Math.max(2000, startTook));
  expect(app.enginePid).toBe(enginePid);
  await app.until(told('after'), 20);
  expect(await app.run(told('after'))).toBe(shell);
  const { text } = await app.ask<{ text: string }>('terminal.history', {
    workspace: await app.run('__kest.current().id'),
    node: terminal,
    lines: 1000,
  });
  const kept = text === '' ? await app.run<string[]>(lines) : text.split('\n'); // the emulator holds all where tmux does not
  const ticks = kept.filter((line) => line.startsWith('tick '));
  expect(ticks).toEqual(Array.from({ length: 300 }, (_, index) => `tick ${index + 1}`));
}
