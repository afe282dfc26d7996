// `npm run test:agents`: the window with the real coding agents; only their model is a stand-in. Arguments go to vitest.
import { spawnSync } from 'node:child_process';
import { prepare, root } from '../../scripts/setup.mjs';
import { installAgents } from './install.mjs';

prepare('tests');
const folder = installAgents();
if (!folder) {
  console.log('The coding agents could not be installed here, so nothing was tried with them.');
  process.exit(0);
}
const { build } = await import('../../scripts/build.mjs');
await build();
// a run that nobody watches gives a test that failed on a busy machine another chance
const again = process.env.CI ? ['--retry=2'] : [];
const args = ['run', '--config', 'vitest.agents.config.ts', ...again, ...process.argv.slice(2)];
const env = { ...process.env, KEST_AGENTS: folder };
process.exitCode = spawnSync('node_modules/.bin/vitest', args, { stdio: 'inherit', cwd: root, env }).status ?? 1;
