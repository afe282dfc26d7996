import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { transformSync } from 'esbuild';
import { test } from 'vitest';

test('the log goes on quietly when the terminal that shows it has gone', () => {
  const folder = mkdtempSync('/tmp/kl-');
  const { code } = transformSync(readFileSync(new URL('log.ts', import.meta.url)), { loader: 'ts', format: 'cjs' });
  const program = `${code}
    const log = module.exports.openLog(${JSON.stringify(folder)});
    process.on('uncaughtException', (error) => log(error.message));
    let lines = 0;
    setInterval(() => ++lines > 30 ? process.exit() : log('line'), 10);`;
  execFileSync('sh', ['-c', '"$0" -e "$1" | head -n 1', process.execPath, program]);
  const lines = readFileSync(join(folder, 'main.log'), 'utf8').trim().split('\n');
  assert.ok(lines.length > 2);
  assert.deepEqual([...new Set(lines.map((line) => line.split(' ')[1]))], ['line']);
  rmSync(folder, { recursive: true });
});
