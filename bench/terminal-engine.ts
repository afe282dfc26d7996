// How fast the engine brings a terminal's output to its client, as a part of the speed at which what it is built on reads the
// same in the same run; how long a key's echo takes; and how soon Ctrl+C ends a flood.
import { mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pause, TestEngine, until, type TestClient, type TestTerminal } from '../test/engine.ts';
import { FLOORS, MB, writeMixedLines } from './mixed-lines.ts';
import type { BenchRow } from './row.ts';

/** From Enter until the client has the output that follows the file. */
async function printed(terminal: TestTerminal, file: string, mark: string): Promise<number> {
  // The clock starts before the command is typed, so the value also holds the shell's reading of
  // the line and the 60 seconds are the limit for the whole file.
  const start = performance.now();
  // The terminal echoes the typed line too, and there the two quotes stand between mark and x. The
  // shell drops them when it runs echo, so MARK0''x is typed but MARK0x is printed, and the wait
  // below cannot end on the echo of its own command.
  terminal.type(`cat ${file}; echo ${mark}''x\r`);
  await until(mark, () => terminal.tail.includes(`${mark}x`), 60_000);
  return performance.now() - start;
}

/** The 95th percentile of the time from a key to its echo. */
async function echo(terminal: TestTerminal): Promise<number> {
  const times: number[] = [];
  for (let key = 0; key < 100; key++) {
    // Any new byte counts as the echo, so the terminal must print nothing else meanwhile. The loop
    // yields with setImmediate because the bytes arrive through the same event loop: a plain busy
    // loop would never see the counter change.
    const before = terminal.bytes;
    const start = performance.now();
    terminal.type('a');
    while (terminal.bytes === before) await new Promise((resolve) => setImmediate(resolve));
    times.push(performance.now() - start);
    await pause(10);
  }
  // Ctrl+U drops the hundred letters, so that the next command typed here starts on an empty line.
  terminal.type('\x15');
  // Of 100 sorted times, index 94 is the 95th smallest: five keys may have been slower.
  return times.toSorted((one, other) => one - other)[94]!;
}

/**
 * Lets an endless output run for a second, then times Ctrl+C together with the echo that follows
 * it. That command is sent at once, without waiting for a prompt, so the time ends when the shell
 * has the terminal back and has run it. The quotes in STOP''PED keep the typed line from matching.
 */
async function interrupted(terminal: TestTerminal): Promise<number> {
  terminal.type('yes "$(seq -s " " 30)"\r');
  await pause(1000);
  const start = performance.now();
  terminal.type('\x03');
  terminal.type(`echo STOP''PED\r`);
  await until('the prompt', () => terminal.tail.includes('STOPPED'));
  return performance.now() - start;
}

async function measure(kind: 'tmux' | 'own', file: string): Promise<BenchRow[]> {
  const name = kind === 'tmux' ? 'tmux' : "the engine's own terminal";
  const floor = FLOORS[kind];
  // With a PATH that leads nowhere the engine finds no tmux by name and has to use its own
  // terminal; the shell is given by its full path.
  const engine = await new TestEngine({ SHELL: '/bin/sh', ...(kind === 'own' && { PATH: '/nowhere' }) }).start();
  try {
    const client: TestClient = await engine.connect();
    const terminal = await client.attach(await client.card(), 120, 40);
    await pause(500);
    const [alone, through]: [number[], number[]] = [[], []];
    // Floor and terminal take turns, so that a change in the machine's load meets both and hardly
    // moves their ratio.
    for (let turn = 0; turn < 5; turn++) {
      alone.push(await floor.read(file));
      through.push(await printed(terminal, file, `MARK${turn}`));
    }
    // Index 2 of five sorted times is the median. The times are in milliseconds, hence the 1000:
    // 20 MB in 400 ms would give 50 MB/s.
    const speed = (times: number[]): number => (MB * 1000) / times.toSorted((one, other) => one - other)[2]!;
    // The four further terminals are opened before the calm measurement and stay idle through it.
    // Both echo rows thus see the same number of terminals and differ by the floods alone.
    const floods = await Promise.all([1, 2, 3, 4].map(async () => client.attach(await client.card(), 120, 40)));
    const calm = await echo(terminal);
    const stop = await interrupted(terminal);
    for (const flood of floods) flood.type(`while :; do cat ${file}; done\r`);
    await pause(500);
    const beside = await echo(terminal);
    return [
      {
        ...{
          what: `cat of ${MB} MB through ${name}; floor: ${floor.name}`,
          value: speed(through),
          unit: 'MB/s',
        },
        ...{ floor: speed(alone), least: 0.6 },
      },
      { what: `a key's echo through ${name}, 95th percentile`, value: calm, unit: 'ms' },
      { what: `a key's echo beside four floods through ${name}, 95th percentile`, value: beside, unit: 'ms' },
      { what: `Ctrl+C until the prompt in a flood through ${name}`, value: stop, unit: 'ms', limit: 100 },
    ];
  } finally {
    // This also has to end the floods: their loops have no end of their own.
    await engine.dispose();
  }
}

export async function terminalEngine(): Promise<BenchRow[]> {
  const folder = mkdtempSync('/tmp/kest-bench-');
  const file = join(folder, 'mixed.log');
  try {
    await writeMixedLines(file);
    // One kind after the other, on the same file: run side by side, they would slow each other
    // down.
    return [...(await measure('tmux', file)), ...(await measure('own', file))];
  } finally {
    rmSync(folder, { recursive: true });
  }
}
