// Terminals as the person has them: keys pressed in the running window, answers read from its page.
import { mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Intent } from '../src/shared/intents.ts';
import type { WholeApp } from '../test/window/whole-app.ts';
import { openWindow, percentile } from './measured-window.ts';
import { FLOORS, MB, writeMixedLines } from './mixed-lines.ts';
import type { BenchRow } from './row.ts';

/** They fit into one line. */
const KEYS = 60;

/**
 * Three to a row, 40 units apart: index 4 is column 1 of row 1, so x is 640 and y is 440.
 */
const terminal = (index: number): Intent => ({
  kind: 'createTerminal',
  frame: { x: (index % 3) * 640, y: Math.floor(index / 3) * 440, w: 600, h: 400 },
  target: { kind: 'local' },
  title: `T${index}`,
  agent: null,
});

/** From Enter until the page shows the prompt behind the file. */
async function printed(app: WholeApp, card: string, file: string, mark: string): Promise<number> {
  // The shell sets the new prompt after cat has ended, so its appearance marks the end of the
  // file. The typed line shows MARK0''# and the prompt MARK0#, so the echo of the command does not
  // match. A new mark for each turn keeps the prompt of an earlier one from matching.
  await app.type(card, `cat ${file}; PS1='${mark}''# '`);
  return app.run(`probe.shown('${card}', '${mark}#')`);
}

/**
 * Clears the screen and shortens the prompt to two characters, so that the 60 letters stay on one
 * line. The watcher is set before the first key, and the times are taken in the page, not here.
 */
async function keys(app: WholeApp, card: string): Promise<number> {
  await app.type(card, `clear; PS1='$ '`);
  await pause(500);
  await app.run(`void (window.watched = probe.watchKeys('${card}', 'a'))`);
  for (let key = 0; key < KEYS; key++) {
    await app.page.keyboard.press('a');
    // The pauses run from 20 to 36 ms, so the keys fall at changing points between two frames. An
    // even beat could hit the same point again and again.
    await pause(20 + (key % 17));
  }
  // Under a flood the letters may appear well after the last key was pressed; stopping earlier
  // would leave out the slowest ones.
  await app.until(`watched.times.length === ${KEYS}`);
  const times = await app.run<number[]>('watched.stop(), watched.times');
  // Ctrl+U empties the line, or the next command would begin with 60 letters.
  await app.page.keyboard.press('Control+u');
  return percentile(times, 0.95);
}

/**
 * From Ctrl+C until the prompt stands there. It begins with an escape sequence, as those of most shells do: the flood may be
 * cut in the middle of one, and "^C" behind a lone escape hides all text up to the next.
 */
async function interrupted(app: WholeApp, card: string, file: string): Promise<number> {
  const times: number[] = [];
  for (let turn = 0; turn < 5; turn++) {
    // The pair of quotes inside STOP""PED ends and reopens the string, so the word is whole in the
    // prompt but not in the typed line. The number of the turn tells this prompt from those before
    // it, which may still be on the screen.
    await app.type(card, `PS1="$(printf '\\033[m')STOP""PED${turn} "; while :; do cat ${file}; done`);
    // The flood must be well under way before it is cut off.
    await pause(1000);
    await app.page.keyboard.press('Control+c');
    times.push(await app.run(`probe.shown('${card}', 'STOPPED${turn}')`));
  }
  return percentile(times, 0.5);
}

/**
 * The order matters: the calm keys, the file and Ctrl+C are measured while the other four
 * terminals are idle, and the floods come last because nothing here ends them before the window
 * itself stops.
 */
async function measure(kind: 'tmux' | 'own', file: string): Promise<BenchRow[]> {
  const name = kind === 'tmux' ? 'tmux' : "the engine's own terminal";
  const floor = FLOORS[kind];
  const app = await openWindow({ tmux: kind === 'tmux' });
  try {
    const workspace = await app.firstWorkspace('Medidas');
    const cards = await app.send(
      workspace,
      Array.from({ length: 5 }, (_, index) => terminal(index)),
    );
    // The first card is the one measured; the other four make the floods later.
    const [card, ...others] = cards as [string, ...string[]];
    await app.run(`__kest.action({ kind: 'zoomFit' })`);
    for (const one of cards) await app.until(`__kest.terminal('${one}')?.state === 'live'`);
    await pause(500);
    const calm = await keys(app, card);
    const [alone, through]: [number[], number[]] = [[], []];
    for (let turn = 0; turn < 5; turn++) {
      // Reading the file without the window and printing it within take turns, so that both meet
      // the same load of the machine.
      alone.push(await floor.read(file));
      through.push(await printed(app, card, file, `MARK${turn}`));
    }
    // Median time in milliseconds to MB/s: 20 MB in 500 ms would give 40.
    const speed = (times: number[]): number => (MB * 1000) / percentile(times, 0.5);
    const stop = await interrupted(app, card, file);
    for (const other of others) await app.type(other, `while :; do cat ${file}; done`);
    await pause(500);
    const beside = await keys(app, card);
    return [
      {
        ...{ what: `window: cat of ${MB} MB through ${name}; floor: ${floor.name}`, value: speed(through) },
        ...{ unit: 'MB/s', floor: speed(alone), least: kind === 'tmux' ? 0.6 : 0.5 },
      },
      { what: `window: a key on the screen through ${name}, 95th percentile`, value: calm, unit: 'ms', limit: 25 },
      { what: `window: the same beside four floods`, value: beside, unit: 'ms', limit: 60 },
      { what: `window: Ctrl+C until the prompt in a flood`, value: stop, unit: 'ms', limit: 100 },
    ];
  } finally {
    await app.stop();
  }
}

export async function windowTerminals(): Promise<BenchRow[]> {
  const folder = mkdtempSync('/tmp/kest-bench-');
  const file = join(folder, 'mixed.log');
  try {
    await writeMixedLines(file);
    // The second kind waits for the first, whose window has stopped by then; both read the same
    // file.
    return [...(await measure('tmux', file)), ...(await measure('own', file))];
  } finally {
    rmSync(folder, { recursive: true });
  }
}
