/*
 * Runs a copy of the start script in a scratch folder, next to a setup that does nothing and a
 * build that writes a one-line program. Each case first leaves dist/ahead.cjs missing, empty or
 * cut off. The word "opened" comes from the program that this build writes, so seeing exactly that
 * shows that the build ran and its result was started.
 */
import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

const script = new URL('../scripts/start.mjs', import.meta.url).pathname;

const BUILD = `
import { writeFileSync } from 'node:fs';
export async function build({ begins }) {
  begins();
  writeFileSync(new URL('../dist/main.cjs', import.meta.url), "console.log('opened')");
}`;

// A full disk leaves files empty, or ends them in the middle.
test.each([null, '', 'const half = {'])('a start builds anew what a build that was cut off has left: %j', (left) => {
  const folder = mkdtempSync('/tmp/kest-start-');
  for (const name of ['scripts', 'dist']) mkdirSync(join(folder, name));
  cpSync(script, join(folder, 'scripts/start.mjs'));
  writeFileSync(join(folder, 'scripts/setup.mjs'), 'export const prepare = () => {};');
  writeFileSync(join(folder, 'scripts/build.mjs'), BUILD);
  if (left !== null) writeFileSync(join(folder, 'dist/ahead.cjs'), left);
  const { stdout } = spawnSync(process.execPath, [join(folder, 'scripts/start.mjs')], { encoding: 'utf8' });
  rmSync(folder, { recursive: true });
  expect(stdout).toBe('opened\n');
});
