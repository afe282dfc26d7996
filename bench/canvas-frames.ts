// Pans and zooms a board of 200 cards with the wheel and reads from the browser's trace what the page's main thread did
// for each frame. The compositor's work is not counted: it runs beside the page.
import { readdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { build } from 'esbuild';
import { chromium, type CDPSession, type Page } from 'playwright';
import { browserFlags, browserPath } from '../scripts/browser.mjs';
import type { BenchRow } from './row.ts';

interface TraceEvent {
  name: string;
  ph: string;
  ts: number;
  dur?: number;
  /** Processor time, without waits. */
  tdur?: number;
  pid: number;
  tid: number;
}

const root = resolve(import.meta.dirname, '..');
const CARDS = 200;
const STEPS = 150;

async function bundled(): Promise<{ script: string; style: string }> {
  const folder = resolve(root, 'src/renderer/styles');
  const sheets = readdirSync(folder).filter((name) => name.endsWith('.css') && name !== 'tokens.css');
  const contents = ['tokens.css', ...sheets].map((name) => `@import './${name}';`).join('\n');
  const loader = { '.woff2': 'dataurl', '.woff': 'dataurl', '.svg': 'dataurl' } as const;
  const options = { bundle: true, write: false, absWorkingDir: root, logLevel: 'warning' } as const;
  const [script, style] = await Promise.all([
    build({ ...options, entryPoints: ['test/pages/canvas-bench.ts'], format: 'iife' }),
    build({ ...options, stdin: { contents, resolveDir: folder, loader: 'css' }, loader }),
  ]);
  return { script: script.outputFiles[0]!.text, style: style.outputFiles[0]!.text };
}

async function traced(client: CDPSession, run: () => Promise<void>): Promise<TraceEvent[]> {
  const events: TraceEvent[] = [];
  const collect = ({ value }: { value: object[] }) => void events.push(...(value as TraceEvent[]));
  client.on('Tracing.dataCollected', collect);
  const complete = new Promise<void>((done) => client.once('Tracing.tracingComplete', () => done()));
  const categories = 'toplevel,devtools.timeline,disabled-by-default-devtools.timeline';
  await client.send('Tracing.start', { categories, transferMode: 'ReportEvents' });
  await run();
  await client.send('Tracing.end');
  await complete;
  client.off('Tracing.dataCollected', collect);
  return events;
}

interface Frame {
  ms: number;
  layouts: number;
}

/** What the page's main thread did from one commit to the compositor to the next. */
function framesOf(events: readonly TraceEvent[]): Frame[] {
  const commits = events.filter(({ name, ph }) => name === 'Commit' && ph === 'X').toSorted((a, b) => a.ts - b.ts);
  const [first, ...rest] = commits;
  if (!first || rest.length === 0) throw new Error('the trace holds no frames');
  const own = events.filter(({ pid, tid, ph }) => pid === first.pid && tid === first.tid && ph === 'X');
  const ends = rest.map(
    (commit) =>
      own.find(({ name, ts, dur = 0 }) => name === 'RunTask' && ts <= commit.ts && ts + dur >= commit.ts)?.ts ??
      commit.ts,
  );
  return ends.map((end, index) => {
    const begin = index === 0 ? first.ts : ends[index - 1]!;
    const inside = own.filter((event) => event.ts > begin && event.ts <= end);
    const tasks = inside.filter((event) => event.name === 'RunTask');
    return {
      ms: tasks.reduce((sum, task) => sum + (task.tdur ?? task.dur ?? 0), 0) / 1000,
      layouts: inside.filter((event) => event.name === 'Layout').length,
    };
  });
}

const percentile = (values: readonly number[], part: number): number =>
  values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) * part)]!;

async function wheel(page: Page, step: (index: number) => [dx: number, dy: number]): Promise<void> {
  for (let index = 0; index < STEPS; index++) {
    const [dx, dy] = step(index);
    await page.mouse.wheel(dx, dy);
    await page.waitForTimeout(8);
  }
  await page.waitForTimeout(400); // the view settles: that frame counts too
}

export async function canvasFrames(): Promise<BenchRow[]> {
  const { script, style } = await bundled();
  const browser = await chromium.launch({ executablePath: browserPath(), args: browserFlags() });
  try {
    const page = await browser.newPage({ viewport: { width: 1600, height: 1000 } });
    await page.setContent('<!doctype html><html data-theme="dark"><body></body></html>');
    await page.addStyleTag({ content: style });
    await page.addScriptTag({ content: script });
    await page.mouse.move(800, 500);
    await page.waitForTimeout(1000);
    const client = await page.context().newCDPSession(page);
    const rows: BenchRow[] = [];
    const measure = async (what: string, step: (index: number) => [number, number], key?: string) => {
      if (key) await page.keyboard.down(key);
      const frames = framesOf(await traced(client, () => wheel(page, step)));
      if (key) await page.keyboard.up(key);
      const times = frames.map((frame) => frame.ms);
      rows.push(
        {
          what: `${what} ${CARDS} cards, 95th percentile of a frame`,
          value: percentile(times, 0.95),
          unit: 'ms',
          limit: 8,
        },
        { what: `${what} ${CARDS} cards, longest frame`, value: Math.max(...times), unit: 'ms' },
        {
          what: `${what}: layouts in one frame`,
          value: Math.max(...frames.map((frame) => frame.layouts)),
          unit: '',
          limit: 1,
        },
      );
    };
    await measure('panning', (index) => (index < STEPS / 2 ? [7, 5] : [-7, -5]));
    await measure('zooming', (index) => [0, index < STEPS / 2 ? 3.3 : -3.3], 'Control');
    return rows;
  } finally {
    await browser.close();
  }
}
