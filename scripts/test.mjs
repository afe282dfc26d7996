// `npm test`: every check. Arguments are handed on to vitest, which then runs alone.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { prepare, root } from './setup.mjs';

prepare('tests');

const failed = [];

async function run(name, command, args) {
  const began = performance.now();
  const [status] = await once(spawn(command, args, { stdio: 'inherit', cwd: root }), 'exit');
  console.log(`${status === 0 ? 'ok' : 'FAILED'}: ${name} (${((performance.now() - began) / 1000).toFixed(1)} s)`);
  return status === 0;
}

async function check(name, command, args) {
  if (!(await run(name, command, args))) failed.push(name);
}

const bin = (name) => `node_modules/.bin/${name}`;
const only = process.argv.slice(2);
const { build } = await import('./build.mjs');
await build();

const steps = [
  ['translations', process.execPath, ['scripts/check-texts.mjs']],
  ['lint and layers', bin('oxlint'), ['--deny-warnings']],
  ['types, shared', bin('tsc'), ['-p', 'src/shared']],
  ['types, Node', bin('tsc'), ['-p', 'tsconfig.node.json']],
  ['types, pages', bin('tsc'), ['-p', 'tsconfig.page.json']],
  ['types, page tests', bin('tsc'), ['-p', 'tsconfig.pagetests.json']],
];
const sources = '{src,chat,viewer,draw,scripts,test,bench}/**/*.{ts,mjs,css,html,json}';
/** It takes longer than the other checks together, and only one processor: the first tests begin beside it. */
const formatting =
  only.length === 0 && check('formatting', bin('prettier'), ['--check', '--log-level', 'warn', sources]);
if (only.length === 0) await Promise.all(steps.map((step) => check(...step)));

const folder = mkdtempSync(join(tmpdir(), 'kest-test-'));
process.env.TMPDIR = folder; // browsers that a test kills leave files behind
process.env.KEST_FAILED = join(folder, 'failed.json');
const TRIES = process.env.CI ? 3 : 1;
const tryAgain = [];

/** In a run that nobody watches, files that failed on a busy machine get another chance: alone, and from the start. */
async function tests(args) {
  let files = [];
  for (let tries = 1; tries <= TRIES; tries++) {
    rmSync(process.env.KEST_FAILED, { force: true });
    const reporters = ['--reporter=default', '--reporter=./scripts/failed-files.mjs'];
    const name = ['tests', ...args, ...files].join(' ');
    if (await run(name, bin('vitest'), ['run', ...reporters, ...args, ...files])) return;
    // No list: something went wrong outside of any file, and all of them run again.
    files = existsSync(process.env.KEST_FAILED) ? JSON.parse(readFileSync(process.env.KEST_FAILED, 'utf8')) : [];
    if (tries < TRIES) tryAgain.push(...(files.length > 0 ? files : [name]));
  }
  failed.push(['tests', ...args].join(' '));
}

// One kind after the other: tests that measure times would suffer from the others. Each window is a whole browser.
const all = [
  ['--project', 'node'],
  ['--project', 'page'],
  ['--project', 'window', '--minWorkers=1', '--maxWorkers=4'],
];
for (const kind of only.length > 0 ? [only] : all) await tests(kind);
await formatting;
await rm(folder, { recursive: true, force: true, maxRetries: 12, retryDelay: 100 });
if (tryAgain.length > 0) console.log(`\nNeeded another try:\n${tryAgain.join('\n')}`);
if (failed.length > 0) {
  console.error(`\nFailed: ${failed.join(', ')}`);
  process.exit(1);
}
