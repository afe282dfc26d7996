// What the terminals are measured with, and how fast it is read by what they are built on: the pty library, and tmux.
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { createWriteStream } from 'node:fs';
import { finished } from 'node:stream/promises';
import { promisify } from 'node:util';
import { spawn } from '@lydell/node-pty';

export const MB = 100;

const run = promisify(execFile);

/** What a day's terminals print: log lines for the most part, errors with their stack, coloured lines of test runs. */
export async function writeMixedLines(file: string): Promise<void> {
  const words = 'request served cache miss user timeout connection retry worker ação índice não flush shard'.split(' ');
  let seed = 1;
  const random = (below: number): number => (seed = (seed * 48_271) % 2_147_483_647) % below;
  const text = (): string => Array.from({ length: 4 + random(14) }, () => words[random(words.length)]).join(' ');
  const log = (): string => `2026-01-02T03:04:05.${100 + random(900)} INFO  [worker-${random(16)}] ${text()}\n`;
  const error = (): string =>
    `\x1b[31mERROR\x1b[0m ${text()}\n    at run (/srv/app/src/shard.ts:${random(900)}:${random(80)})\n`;
  const passed = (): string =>
    `\x1b[32m✓\x1b[0m \x1b[1m${text()}\x1b[0m \x1b[38;5;${random(256)}m(${random(900)} ms)\x1b[0m\n`;
  const kinds = [log, log, log, error, passed];
  const out = createWriteStream(file);
  for (let written = 0; written < MB * 1e6;) {
    const block = Buffer.from(Array.from({ length: 5000 }, () => kinds[random(kinds.length)]!()).join(''));
    written += block.length;
    if (!out.write(block)) await once(out, 'drain');
  }
  out.end();
  await finished(out);
}

function libraryAlone(file: string): Promise<number> {
  return new Promise((resolve) => {
    const start = performance.now();
    const pty = spawn('cat', [file], { cols: 120, rows: 40 });
    pty.onData(() => {});
    pty.onExit(() => resolve(performance.now() - start));
  });
}

/** In a pane that nobody looks at. `cat` has ended when tmux has read all but the last few KB. */
async function detachedPane(file: string): Promise<number> {
  const tmux = ['-L', `kest-bench-${process.pid}`, '-f', '/dev/null'];
  const start = performance.now();
  const shell = `cat '${file}'; tmux ${tmux.join(' ')} wait-for -S done`;
  await run('tmux', [...tmux, 'new-session', '-d', '-x', '120', '-y', '40', shell, ';', 'wait-for', 'done']);
  return performance.now() - start;
}

/** What no terminal can beat that is built so: how it is called, and how long it takes to read the file. */
export const FLOORS = {
  tmux: { name: 'a detached tmux pane', read: detachedPane },
  own: { name: 'the pty library alone', read: libraryAlone },
} as const;
