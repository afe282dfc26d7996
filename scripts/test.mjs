// `npm test`: every check. Arguments are handed on to vitest, which then runs alone.
import { spawnSync } from 'node:child_process';
import { prepare, root } from './setup.mjs';

prepare('tests');

function check(name, command, args) {
  const began = performance.now();
  const { status } = spawnSync(command, args, { stdio: 'inherit', cwd: root });
  console.log(`${status === 0 ? 'ok' : 'FAILED'}: ${name} (${((performance.now() - began) / 1000).toFixed(1)} s)`);
  return status === 0;
}

const bin = (name) => `node_modules/.bin/${name}`;
const only = process.argv.slice(2);
const { build } = await import('./build.mjs');
await build();

const steps = [
  ['translations', process.execPath, ['scripts/check-texts.mjs']],
  ['lint and layers', bin('oxlint'), ['--deny-warnings']],
  [
    'formatting',
    bin('prettier'),
    ['--check', '--log-level', 'warn', '{src,chat,viewer,draw,scripts,test,bench}/**/*.{ts,mjs,css,html,json}'],
  ],
  ['types, shared', bin('tsc'), ['-p', 'src/shared']],
  ['types, Node', bin('tsc'), ['-p', 'tsconfig.node.json']],
  ['types, pages', bin('tsc'), ['-p', 'tsconfig.page.json']],
  ['types, page tests', bin('tsc'), ['-p', 'tsconfig.pagetests.json']],
];
const failed = only.length > 0 ? [] : steps.filter((step) => !check(...step)).map(([name]) => name);
// One kind after the other: tests that measure times would suffer from the others. A run that nobody watches gives a test
// that failed on a busy machine another chance.
const again = process.env.CI ? ['--retry=2'] : [];
const runs = only.length > 0 ? [only] : ['node', 'page', 'window'].map((project) => ['--project', project]);
for (const run of runs) {
  const name = ['tests', ...run].join(' ');
  if (!check(name, bin('vitest'), ['run', ...again, ...run])) failed.push(name);
}
if (failed.length > 0) {
  console.error(`\nFailed: ${failed.join(', ')}`);
  process.exit(1);
}
