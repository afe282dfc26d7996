// A tree asks for a folder with more files than it can show, as often as it does, while somebody types in a terminal.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import type { Said } from '../../src/shared/said.ts';
import { pause, TestEngine, until, type TestTerminal } from '../engine.ts';

/**
 * With 40 ms after each key, 150 keys take at least 6 s, so the listing that starts at once and
 * the one after 3 s both fall within the measurement.
 */
const KEYS = 150;
const LISTED_EVERY = 3000;

/** In milliseconds, the slowest last. */
async function echoes(terminal: TestTerminal): Promise<number[]> {
  const times: number[] = [];
  for (let key = 0; key < KEYS; key++) {
    // Taken before the key is typed, since any growth beyond it counts as the echo.
    const { bytes } = terminal;
    const typed = performance.now();
    // Every fortieth key is Ctrl+U, which clears the line, so it holds at most 39 characters and
    // does not wrap or grow through the run.
    terminal.type(key % 40 === 39 ? '\x15' : 'x');
    await until('the echo', () => terminal.bytes > bytes);
    times.push(performance.now() - typed);
    await pause(40);
  }
  return times.toSorted((a, b) => a - b);
}

/**
 * Measures the same terminal twice, first alone and then with the listings going on. The limits
 * apply to the difference, so a machine that is slow in both runs does not fail for that.
 */
export async function echoBesideLargeFolder(files: number): Promise<void> {
  const engine = await new TestEngine({ SHELL: '/bin/sh' }).start();
  try {
    const folder = join(engine.folder, 'mailbox');
    mkdirSync(folder);
    for (let file = 0; file < files; file++) writeFileSync(join(folder, `message-${file}.eml`), '');
    const client = await engine.connect();
    const terminal = await client.attach(await client.card());
    // The prompt ends in `#` for root and in `$` for others. Keys typed before it would measure
    // the shell's start.
    await until('the shell', () => terminal.text.includes('$') || terminal.text.includes('#'));
    const alone = await echoes(terminal);

    const request = { target: { kind: 'local' }, paths: [folder], git: folder };
    const list = () => client.ask<{ errors?: Record<string, Said> }>('files.list', request);
    // This first listing is awaited to make sure that the folder really is refused as too large;
    // otherwise the second run would measure another case.
    expect((await list()).errors?.[folder]?.text).toMatch(/itens demais/);
    const timer = setInterval(() => void list().catch(() => {}), LISTED_EVERY);
    void list();
    const beside = await echoes(terminal);
    clearInterval(timer);
    // Positions in the sorted times: 75 for the median and 142 for the 95th percentile.
    const [median, slow] = [Math.floor(KEYS / 2), Math.floor(KEYS * 0.95)];
    console.log(`echo alone ${alone[median]!.toFixed(1)}, ${alone[slow]!.toFixed(1)}, ${alone.at(-1)!.toFixed(1)} ms`);
    console.log(
      `with tree  ${beside[median]!.toFixed(1)}, ${beside[slow]!.toFixed(1)}, ${beside.at(-1)!.toFixed(1)} ms`,
    );
    expect(beside[median]! - alone[median]!).toBeLessThan(5);
    expect(beside.at(-1)! - alone.at(-1)!).toBeLessThan(100);
  } finally {
    await engine.dispose();
  }
}
