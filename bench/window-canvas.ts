// The canvas in the running window: how evenly it moves with many cards and busy terminals, and how soon another workspace
// stands there after the click.
import { appendFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Intent } from '../src/shared/intents.ts';
import type { WholeApp } from '../test/window/whole-app.ts';
import { hasGpu, openWindow, percentile } from './measured-window.ts';
import type { BenchRow } from './row.ts';

/**
 * They fill a grid of 20 columns and 10 rows, see frame.
 */
const CARDS = 200;
const BUSY = 20;
const STEPS = 150;
/** One frame of the display. */
const FRAME_MS = 17;
const SWITCHED = 100;
/**
 * An even number, so that each of the two workspaces is switched to equally often.
 */
const SWITCHES = 12;

/**
 * Places cards row by row, 20 to a row, with 40 units between neighbours both ways. Index 45 is
 * column 5 of row 2, so x is 2400 and y is 680.
 */
const frame = (index: number) => ({ x: (index % 20) * 480, y: Math.floor(index / 20) * 340, w: 440, h: 300 });

const terminal = (index: number): Intent => ({
  ...{ kind: 'createTerminal', frame: frame(index), target: { kind: 'local' }, title: `T${index}`, agent: null },
});

/**
 * Waits until the page knows all the cards and no terminal is in a state other than live, then
 * brings everything into view and lets it settle for two seconds, so that the work of starting
 * does not count in what is measured next.
 */
async function ready(app: WholeApp, cards: number): Promise<void> {
  await app.until(`__kest.cards().length === ${cards}`, 60);
  // A card without a terminal, such as a note, counts as live here; otherwise the wait would never
  // end on a canvas that has notes.
  const waiting = `__kest.cards().filter(({ id }) => (__kest.terminal(id)?.state ?? 'live') !== 'live').length`;
  await app.until(`${waiting} === 0`, 60);
  await app.run(`__kest.action({ kind: 'zoomFit' })`);
  await pause(2000);
}

/** The time between two frames while nothing moves. */
async function resting(app: WholeApp): Promise<number> {
  // The watcher stays in the page as a global, where a later script finds it by its bare name;
  // void keeps the assignment from handing the object itself back. The later script stops the
  // watcher first, and the comma makes its list of times the result.
  await app.run(`void (window.frames = probe.watchFrames())`);
  await pause(2000);
  return percentile(await app.run<number[]>('frames.stop(), frames.times'), 0.5);
}

/** The 95th percentile of the time between two frames while the wheel turns. */
async function moving(app: WholeApp, step: (index: number) => [dx: number, dy: number], key?: string): Promise<number> {
  // The pointer must stand over the canvas before the wheel turns. A key given here, Control for
  // zooming, is held from before the first watched frame until the times have been read, so that
  // neither its press nor its release falls into them.
  const { keyboard, mouse } = app.page;
  await mouse.move(800, 500);
  if (key) await keyboard.down(key);
  await app.run(`void (window.frames = probe.watchFrames())`);
  for (let index = 0; index < STEPS; index++) {
    await mouse.wheel(...step(index));
    await pause(8);
  }
  const times = await app.run<number[]>('frames.stop(), frames.times');
  if (key) await keyboard.up(key);
  return percentile(times, 0.95);
}

/**
 * Measures the canvas at rest first, then starts the output in the terminals, and only then pans
 * and zooms. The floor therefore belongs to the same cards in the same window, but without the
 * load.
 */
async function busyCanvas(): Promise<BenchRow[]> {
  const app = await openWindow();
  const log = join(app.folder, 'busy.log');
  // The file is there from the start, so that tail -f finds it whenever it is begun.
  writeFileSync(log, '');
  const lines = Array.from(
    { length: 20 },
    (_, line) => `\x1b[3${line % 8}mline ${line}\x1b[0m of a busy program\n`,
  ).join('');
  // Twenty lines every 50 ms are some 400 lines a second, and each busy terminal shows all of
  // them.
  const printing = setInterval(() => appendFileSync(log, lines), 50);
  try {
    const workspace = await app.firstWorkspace('Cheio');
    // Columns 8 to 11 of rows 3 to 7, the middle of the grid: 4 × 5 = 20 terminals. This must
    // agree with BUSY, and the check below stops the run if it does not.
    const middle = (index: number): boolean => index % 20 >= 8 && index % 20 < 12 && index >= 60 && index < 160;
    const cards = Array.from({ length: CARDS }, (_, index): Intent => {
      return middle(index) ? terminal(index) : { kind: 'createNote', frame: frame(index), text: `nota ${index}` };
    });
    const made = await app.send(workspace, cards);
    await ready(app, CARDS);
    const floor = await resting(app);
    // This relies on the ids coming back in the order of the intents: the index of an id tells
    // whether its card is a terminal.
    const terminals = made.filter((_, index) => middle(index));
    if (terminals.length !== BUSY) throw new Error(`${terminals.length} terminals`);
    for (const id of terminals) await app.type(id, `tail -f ${log}`);
    await app.run(`__kest.action({ kind: 'zoomFit' })`);
    await pause(1000);
    // Without a graphics card the processors that the terminals need also draw each frame.
    const gpu = await hasGpu(await app.page.context().browser()!.newBrowserCDPSession());
    // With a graphics card the row is held to the fixed limit, and the floor is there to compare.
    // Without one it is held to the floor: at 16.7 ms at rest, up to about 35 ms pass.
    const bar = gpu ? { floor, limit: FRAME_MS } : { floor, most: 2.1 }; // two frames
    const why = gpu ? '' : `; ${FRAME_MS} ms need a graphics card`;
    const what = `${CARDS} cards, ${BUSY} busy terminals, 95th percentile of a frame${why}; floor: at rest`;
    // Half of the steps go one way and half go back, 525 by 375 in all, so the view ends about
    // where it began and zooming starts from there.
    const panning = await moving(app, (index) => (index < STEPS / 2 ? [7, 5] : [-7, -5]));
    const zooming = await moving(app, (index) => [0, index < STEPS / 2 ? -3.3 : 3.3], 'Control');
    return [
      { what: `window: panning ${what}`, value: panning, unit: 'ms', ...bar },
      { what: `window: zooming ${what}`, value: zooming, unit: 'ms', ...bar },
    ];
  } finally {
    // A running interval would keep the process alive after the measurement, also after a failed
    // one.
    clearInterval(printing);
    await app.stop();
  }
}

async function switching(): Promise<BenchRow[]> {
  const app = await openWindow();
  try {
    // The loop opens both workspaces and leaves the second one open. The first click below goes to
    // the first, and from then on they alternate, so each click really changes the workspace.
    const ids = [await app.firstWorkspace('Um'), await app.workspace('Dois')];
    for (const id of ids) {
      await app.send(
        id,
        Array.from({ length: SWITCHED }, (_, card) => terminal(card)),
      );
      await app.run(`__kest.open('${id}')`);
      await ready(app, SWITCHED);
    }
    const times: number[] = [];
    for (let turn = 0; turn < SWITCHES; turn++) {
      const id = ids[turn % 2]!;
      // The watcher has to be in place before the click, or it could miss the start of the switch.
      await app.run(`void (window.switching = probe.watchSwitch('${id}'))`);
      await app.page.locator(`.side-row[data-key="${id}"]`).click();
      times.push(await app.run(`switching.time`));
      // What a switch still does afterwards should not count in the next one.
      await pause(700);
    }
    const what = `window: from the click to another workspace of ${SWITCHED} terminals`;
    return [
      { what: `${what}, median`, value: percentile(times, 0.5), unit: 'ms', limit: 60 },
      { what: `${what}, slowest of ${SWITCHES}`, value: Math.max(...times), unit: 'ms', limit: 100 },
    ];
  } finally {
    await app.stop();
  }
}

export async function windowCanvas(): Promise<BenchRow[]> {
  // One window after the other, so that the busy terminals do not disturb the switching.
  return [...(await busyCanvas()), ...(await switching())];
}
