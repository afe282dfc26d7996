// `npm test`: every check. Arguments are handed on to vitest, which then runs alone.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { prepare, root } from './setup.mjs';

prepare('tests');

const failed = [];

async function check(name, command, args) {
  const began = performance.now();
  const [status] = await once(spawn(command, args, { stdio: 'inherit', cwd: root }), 'exit');
  console.log(`${status === 0 ? 'ok' : 'FAILED'}: ${name} (${((performance.now() - began) / 1000).toFixed(1)} s)`);
  if (status !== 0) failed.push(name);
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
// One kind after the other: tests that measure times would suffer from the others. Each window is a whole browser. A run that
// nobody watches gives a test that failed on a busy machine another chance, and names it at the end.
const folder = mkdtempSync(join(tmpdir(), 'kest-test-'));
process.env.TMPDIR = folder; // browsers that a test kills leave files behind
process.env.KEST_RETRIED = join(folder, 'retried');
const again = process.env.CI ? ['--retry=2', '--reporter=default', '--reporter=./scripts/retried.mjs'] : [];
const all = [
  ['--project', 'node'],
  ['--project', 'page'],
  ['--project', 'window', '--minWorkers=1', '--maxWorkers=4'],
];
for (const run of only.length > 0 ? [only] : all) {
  await check(['tests', ...run].join(' '), bin('vitest'), ['run', ...again, ...run]);
}
await formatting;
const retried = existsSync(process.env.KEST_RETRIED) ? readFileSync(process.env.KEST_RETRIED, 'utf8') : '';
rmSync(folder, { recursive: true, force: true, maxRetries: 12, retryDelay: 100 });
if (retried) console.log(`\nNeeded another try:\n${retried}`);
if (failed.length > 0) {
  console.error(`\nFailed: ${failed.join(', ')}`);
  process.exit(1);
}
