/*
 * Cuts the connection of a running app again and again while a shell prints numbered lines, then
 * compares the end of the terminal with the lines that must stand there. The app is started anew
 * once the link is in place, and each cut waits for the terminal to come back before the next.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect } from 'vitest';
import type { WholeApp } from '../window/whole-app.ts';
import { WeakLink } from './weak-link.ts';

const PART = 2000;

/** The link is cut while a terminal prints: it ends up with what it would have shown anyway. */
export async function cutLink(app: WholeApp, terminal: string, times: number): Promise<void> {
  await app.end('SIGKILL');
  const link = new WeakLink(app.folder);
  try {
    await app.again();
    const of = (member: string): string => `__kest.terminal('${terminal}')?.${member}`;
    await app.until(`${of('state')} === 'live'`);
    const parts = `for part in $(seq ${times}); do seq -f "$part: line %.0f" ${PART}; sleep 0.3; done`;
    // A prompt of nothing but `>` marks the end of the output, since no printed line looks like
    // that.
    await app.type(terminal, `PS1='>'; clear; ${parts}`);
    for (let time = 0; time < times; time++) {
      await pause(Math.random() * 400);
      link.cut();
      // Waits for the loss first, or the next wait would be met by the state from before the cut.
      await app.until(`${of('state')} !== 'live'`);
      await app.until(`${of('state')} === 'live'`);
    }
    await app.until(`${of('lines')}.findLast(Boolean) === '>'`, 60);
    const rows = await app.run<number>(of('rows'));
    const lines = await app.run<string[]>(of('lines'));
    const end = lines.lastIndexOf('>');
    // The prompt takes one row and the last part fills the others: with 24 rows, 23 lines from
    // 1978 to 2000.
    const last = Array.from({ length: rows - 1 }, (_, index) => `${times}: line ${PART - rows + 2 + index}`);
    expect(lines.slice(end - rows + 1, end)).toEqual(last);
  } finally {
    link.remove();
  }
}
