// Web pages in cards, judged by the pixels of a display: how many pictures a second a moving page shows beside the same page
// in a browser's own window, how soon a press shows, and what pages out of view take.
import { spawn } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { browserPath } from '../scripts/browser.mjs';
import type { Intent } from '../src/shared/intents.ts';
import { removeFolder } from '../test/remove-folder.ts';
import { openScreen, type Screen } from '../test/window/screen.ts';
import type { WholeApp } from '../test/window/whole-app.ts';
import { openWindow, percentile } from './measured-window.ts';
import type { BenchRow } from './row.ts';

const SIZE = { w: 1000, h: 700 };
const SECONDS = 5;
const PRESSES = 15;
const FURTHER = 9;
const LOCAL = { kind: 'local' } as const;

/** A long text that scrolls. In its corner it counts its pictures, in 16 black or white marks, and shows whether it is pressed. */
const PAGE = `<!doctype html><title>page</title><style>
  body { margin: 0; font: 16px/1.5 sans-serif } main { margin: 40px }
  #marks { position: fixed; left: 0; top: 0; width: 400px; height: 16px; display: flex; background: #000 }
  i { width: 16px } b { width: 64px }</style>
<div id="marks"></div><main></main><script>
  const marks = Array.from({ length: 16 }, () => document.querySelector('#marks').appendChild(document.createElement('i')))
  const press = document.querySelector('#marks').appendChild(document.createElement('b'))
  document.querySelector('main').innerHTML = Array.from({ length: 200 }, (_, part) =>
    '<h3>Part ' + part + '</h3><p>' + 'the quick brown fox jumps over a lazy dog '.repeat(12)).join('')
  let moving, count = 0
  addEventListener('mousedown', () => (press.style.background = '#fff'))
  addEventListener('mouseup', () => (press.style.background = ''))
  const move = () => {
    scrollTo(0, (++count * 7) % 20000)
    marks.forEach((mark, bit) => (mark.style.background = (count >> bit) & 1 ? '#fff' : ''))
    moving = requestAnimationFrame(move)
  }
  if (location.hash === '#moving') move()
</script>`;

const isLit = (pixel: number): boolean => (pixel & 0xff) > 128;

/** Pictures a second of the page that begins at this point. */
async function pictures(screen: Screen, x: number, y: number): Promise<number> {
  let [shown, last] = [0, -1];
  const begun = performance.now();
  while (performance.now() - begun < SECONDS * 1000) {
    const row = screen.pixels(x, y + 8, 256);
    const count = row.reduce((sum, pixel, at) => (at % 16 === 8 && isLit(pixel) ? sum | (1 << (at >> 4)) : sum), 0);
    if (count !== last) shown++;
    last = count;
    await pause(1);
  }
  return (shown * 1000) / (performance.now() - begun);
}

/** Milliseconds from a press of the mouse until it shows. */
async function presses(screen: Screen, x: number, y: number): Promise<number[]> {
  const times: number[] = [];
  const pressed = () => isLit(screen.pixels(x + 288, y + 8)[0]!);
  for (let turn = 0; turn < PRESSES; turn++) {
    const begun = performance.now();
    screen.mouse('press', x + 500, y + 300);
    while (!pressed() && performance.now() - begun < 1000) await pause(1);
    times.push(performance.now() - begun);
    screen.mouse('release', x + 500, y + 300);
    await pause(150 + Math.random() * 40);
  }
  return times;
}

async function plainWindow(screen: Screen, address: string): Promise<number> {
  const folder = mkdtempSync('/tmp/kest-plain-');
  const switches = ['--no-sandbox', '--test-type', '--no-first-run', '--ozone-platform=x11', '--window-position=0,0'];
  const size = `--window-size=${SIZE.w},${SIZE.h}`;
  const browser = spawn(browserPath()!, [...switches, size, `--user-data-dir=${folder}`, `--app=${address}#moving`], {
    env: { ...process.env, DISPLAY: screen.env.DISPLAY },
    stdio: 'ignore',
  });
  try {
    await pause(4000);
    // The window's own frame is not the same everywhere: the marks begin where the first black line ends the title bar.
    const top = Array.from({ length: 200 }, (_, y) => y).find(
      (y) => screen.pixels(390, y)[0] === 0 && screen.pixels(390, y + 12)[0] === 0,
    );
    return await pictures(screen, 0, top ?? 0);
  } finally {
    browser.kill();
    await new Promise((ended) => browser.once('exit', ended));
    await removeFolder(folder);
  }
}

/** The processes below this one that show web pages. */
function guestProcesses(folder: string): number[] {
  const parents = readdirSync('/proc').flatMap((name) => {
    try {
      if (!/^\d+$/.test(name)) return [];
      const stat = readFileSync(`/proc/${name}/stat`, 'latin1');
      const isGuests = readFileSync(`/proc/${name}/cmdline`, 'latin1').includes(join(folder, 'portals'));
      return [{ id: Number(name), parent: Number(stat.slice(stat.lastIndexOf(')') + 2).split(' ')[1]), isGuests }];
    } catch {
      return []; // it has ended
    }
  });
  const found = new Set(parents.filter(({ isGuests }) => isGuests).map(({ id }) => id));
  for (let size = 0; size < found.size;) {
    size = found.size;
    for (const { id, parent } of parents) if (found.has(parent)) found.add(id);
  }
  return [...found];
}

const sum = (values: readonly number[]): number => values.reduce((all, value) => all + value, 0);

/** In MB, each page that several processes share counted once. */
const memoryOf = (processes: readonly number[]): number =>
  sum(processes.map((id) => Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, 'utf8'))![1]))) /
  1024;

/** In seconds. */
const timeOf = (processes: readonly number[]): number =>
  sum(
    processes.map((id) => {
      const stat = readFileSync(`/proc/${id}/stat`, 'latin1');
      const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
      return (Number(fields[11]) + Number(fields[12])) / 100;
    }),
  );

const portal = (x: number, url: string): Intent => {
  return { kind: 'createPortal', frame: { x, y: 0, w: SIZE.w + 2, h: SIZE.h + 101 }, target: LOCAL, url };
};

async function show(app: WholeApp, id: string, x: number): Promise<{ x: number; y: number }> {
  await app.run(`__kest.centerOn(${x + SIZE.w / 2}, 400, 1)`);
  await app.until(`__kest.portal('${id}')?.title && !__kest.portal('${id}').busy`, 30);
  await pause(1500);
  return (await app.page.locator(`.card[data-id="${id}"] .pt-page`).boundingBox())!;
}

export async function portals(): Promise<BenchRow[]> {
  const server = createServer((_, answer) => answer.setHeader('content-type', 'text/html').end(PAGE));
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const address = `http://localhost:${(server.address() as AddressInfo).port}/`;
  const screen = await openScreen();
  const floor = await plainWindow(screen, address);
  const app = await openWindow({ env: screen.env });
  try {
    const workspace = await app.firstWorkspace('Web');
    const [first] = await app.send(workspace, [portal(0, address)]);
    const { x, y } = await show(app, first!, 0);
    screen.mouse('press', x + 500, y + 300); // the first one selects the card
    screen.mouse('release', x + 500, y + 300);
    await pause(500);
    const still = await presses(screen, x, y);
    const run = (code: string) =>
      app.run(`kestNative.portalAgentScript(__kest.portal('${first}').guest, null, '${code}', 'page')`);
    await run('move()');
    await pause(500);
    const shown = await pictures(screen, x, y);
    await run('cancelAnimationFrame(moving)');

    await pause(16_000); // pages rest some time after they were used
    const one = memoryOf(guestProcesses(app.folder));
    const places = Array.from({ length: FURTHER }, (_, index) => (index + 1) * 1200);
    const ids = await app.send(
      workspace,
      places.map((place) => portal(place, `${address}#moving`)),
    );
    for (const [index, id] of ids.entries()) await show(app, id, places[index]!);
    await show(app, first!, 0);
    await pause(3000);
    const processes = guestProcesses(app.folder);
    const further = (memoryOf(processes) - one) / FURTHER;
    const before = timeOf(processes);
    await pause(SECONDS * 1000);
    const busy = ((timeOf(processes) - before) / SECONDS) * 100;
    const what = `a scrolling page of ${SIZE.w} × ${SIZE.h}`;
    return [
      {
        what: `portal: pictures a second of ${what}, beside a plain window`,
        value: shown,
        unit: '/s',
        floor,
        least: 0.9,
      },
      {
        what: 'portal: from a press of the mouse to its picture, median',
        value: percentile(still, 0.5),
        unit: 'ms',
        limit: 35,
      },
      { what: `portal: memory of each of ${FURTHER} further ones`, value: further, unit: 'MB', limit: 60 },
      { what: `portal: processor, with ${FURTHER} moving pages out of view`, value: busy, unit: '%', limit: 5 },
    ];
  } finally {
    await app.stop();
    screen.stop();
    server.close();
  }
}
