// On Windows each version has a folder of its own beside the others, so the installer can run while this one does.
import { execFile, spawn, type SpawnOptions } from 'node:child_process';
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { isNewer } from './feed.ts';

const PROGRAM = 'Kestrun.exe';
const SILENTLY = '/S';
/** They outlive this process. */
const APART: SpawnOptions = { detached: true, stdio: 'ignore' };

/** Answers the program of the new version. `current`: the folder of this one. */
export function installBeside(current: string, file: string, version: string): Promise<string> {
  const program = join(dirname(current), version, PROGRAM);
  return new Promise((resolve, reject) => {
    execFile(file, [SILENTLY], (error) => {
      if (error) reject(error);
      else if (existsSync(program)) resolve(program);
      else reject(new Error(`${program}: ENOENT`));
    });
  });
}

/** Nobody waits for it. */
export function installApart(file: string): void {
  spawn(file, [SILENTLY], APART).unref();
}

/** Only one copy may run, so the next one waits for the end of this, which also closes the pipe between them. */
export function startBesideAfterwards(program: string): void {
  const start = `require('child_process').spawn(process.execPath, process.argv.slice(1), ${JSON.stringify(APART)}).unref()`;
  const wait = `process.stdin.resume().on('close', () => ${start})`;
  const cwd = dirname(program); // no folder can be removed that a program is in
  spawn(program, ['-e', wait, join(cwd, 'dist/main.cjs')], {
    ...APART,
    cwd,
    stdio: ['pipe', 'ignore', 'ignore'],
  }).unref();
}

/** Those from which nothing runs any more: a running program cannot be removed. */
export function dropOlderVersions(current: string): void {
  const versions = dirname(current);
  for (const version of readdirSync(versions)) {
    if (!isNewer(basename(current), version)) continue;
    try {
      rmSync(join(versions, version, PROGRAM), { force: true });
      rmSync(join(versions, version), { recursive: true });
    } catch {
      // at another start
    }
  }
}
