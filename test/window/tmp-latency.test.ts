/*
 * Measures how the window keeps up while four terminals flood it with output and a fifth is typed
 * into. A trace of two seconds first shows where the page's main thread spends its time, then 40
 * keystrokes are timed until their answer arrives and is drawn. The figures are printed and the
 * trace is written to a file; nothing is asserted about them.
 */
import { writeFileSync } from 'node:fs';
import { test } from 'vitest';
import { WholeApp } from './whole-app.ts';
test('latency', async () => {
  const app = await WholeApp.start();
  try {
    const ws = await app.firstWorkspace('Loja');
    // Column and row to canvas places: (1, 1) becomes x 620, y 440, with gaps of 20 and 40 between
    // cards.
    const make = (x: number, y: number) => ({ kind: 'createTerminal', title: `T${x}${y}`, target: { kind: 'local' }, frame: { x: x * 620, y: y * 440, w: 600, h: 400 } }) as never;
    const ids = await app.send(ws, [make(0, 0), make(1, 0), make(0, 1), make(1, 1), make(2, 0)]);
    await app.until(`__kest.cards().length === 5 && ${JSON.stringify(ids)}.every((id) => __kest.terminal(id).state === 'live')`);
    await app.run(`__kest.action({ kind: 'zoomFit' })`);
    // The fifth terminal gets no loop, so its count of received bytes rests until a key is echoed.
    for (const id of ids.slice(0, 4)) {
      await app.run(`__kest.focusCard('${id}')`);
      await app.page.keyboard.type(`while :; do seq 1 100000; done\n`);
    }
    const id = ids[4]!;
    await app.run(`__kest.focusCard('${id}')`);
    await app.page.waitForTimeout(1500);
    // @ts-ignore
    const bytes = () => app.run<number[]>(`${JSON.stringify(ids)}.map((id) => __kest.terminal(id).stats.received)`);
    const cdp = await app.page.context().browser()!.newBrowserCDPSession();
    const events: any[] = [];
    cdp.on('Tracing.dataCollected', ({ value }) => events.push(...value));
    await cdp.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig: { includedCategories: ['devtools.timeline', 'disabled-by-default-devtools.timeline', 'blink', 'cc', 'toplevel'] } } as never);
    await app.page.waitForTimeout(2000);
    // Set up before the end is asked for, so the event cannot be missed; the last batches of data
    // have arrived by then.
    const done = new Promise((r) => cdp.once('Tracing.tracingComplete', r));
    await cdp.send('Tracing.end');
    await done;
    // Process and thread id together, as a thread id alone may occur in several processes.
    const main = events.filter((e) => e.name === 'thread_name' && /CrRendererMain/.test(e.args.name)).map((e) => e.pid + ':' + e.tid);
    const sums = new Map<string, [number, number]>();
    // Only `X` events carry a duration, in microseconds; thread time is preferred to elapsed time.
    // An event inside another counts in both, so the sums overlap and do not add up to the two
    // seconds.
    for (const e of events) if (e.ph === 'X' && main.includes(e.pid + ':' + e.tid)) { const x = sums.get(e.name) ?? [0, 0]; x[0] += (e.tdur ?? e.dur) / 1000; x[1]++; sums.set(e.name, x); }
    console.log([...sums].sort((a, b) => b[1][0] - a[1][0]).slice(0, 45).map(([k, v]) => `${v[0].toFixed(0)} ms ${v[1]}x ${k}`).join('\n'));
    writeFileSync('/tmp/k/term/trace.json', JSON.stringify(events));
    const samples: number[][] = [];
    for (let i = 0; i < 40; i++) {
      // The key is made inside the page, so the way from the test to the browser is not in the
      // figure. Gives two times from the same start: when the byte count changed, and after the
      // following frame.
      samples.push(await app.run(`new Promise((done) => {
        const card = 0; const start = performance.now();
        const x = () => __kest.terminal('${id}').stats.received; const before = x();
        const look = () => { if (x() === before) return setTimeout(look, 0); const got = performance.now() - start; requestAnimationFrame(() => setTimeout(() => done([got, performance.now() - start]))); };
        document.activeElement.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', code: 'KeyA', keyCode: 65, bubbles: true, cancelable: true })); look();
      })`));
    }
    // Of 40 sorted values, index 20 stands for the median and index 38 for the 95th percentile.
    for (const k of [0, 1]) { const s = samples.map((x) => x[k]!).sort((a, b) => a - b); console.log(['received', 'drawn'][k], 'p50', s[20], 'p95', s[38]); }
  } finally { await app.stop(); }
}, 60000);
