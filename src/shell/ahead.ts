// The browser takes longest of all at a start. So a start begins with it, by the command that the last one has left, before the
// rest of this program is even read. `startBrowser` takes it over, if the window is to open in the same way.
import { spawn, type ChildProcess, type SpawnOptions } from 'node:child_process';
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../shared/report.ts';
import { fieldsOf } from '../shared/validate.ts';

export type Command = readonly [program: string, ...args: string[]];

/** The script that begins and the one that takes over are bundled apart, and have only this in common. */
const place = globalThis as { kestBegun?: ChildProcess };

const fileIn = (profile: string): string => join(profile, 'kestrun-start');

const isRunning = (pid: unknown): boolean => {
  try {
    return process.kill(pid as number, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
};

/** The next start may begin like this one. None does while this process runs. */
export function leaveCommand(profile: string, { spawnargs: command }: ChildProcess): void {
  const left = JSON.stringify({ owner: process.pid, command });
  attempt(() => writeFileSync(fileIn(profile), left, { mode: 0o600 }));
}

/** Null while the program runs that has left it. */
function readCommand(file: string): Command | null {
  const { owner, command } = fieldsOf(JSON.parse(readFileSync(file, 'utf8')));
  return isRunning(owner) ? null : (command as Command);
}

/** Of several starts at once only one gets it. */
function takeCommand(profile: string): Command | null {
  const file = fileIn(profile);
  const taken = `${file}.${process.pid}`;
  try {
    if (!readCommand(file)) return null;
    renameSync(file, taken);
    const command = readCommand(taken);
    rmSync(taken);
    return command;
  } catch {
    return null; // the first start of all, or another one was faster
  }
}

export const spawnBrowser = ([program, ...args]: Command): ChildProcess => {
  const options: SpawnOptions = {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // Ctrl+C in a terminal ends this process, which then closes the window in order. If this process is killed, the pipe
    // breaks and the browser ends by itself.
    detached: process.platform !== 'win32',
    env: { ...process.env, LANG: process.env.LANG || 'C.UTF-8' }, // without one it loses file names with accents
  };
  return spawn(program, args, options);
};

export function begin(profile: string, prepare: () => void): void {
  const command = takeCommand(profile);
  if (!command) return;
  prepare();
  place.kestBegun = spawnBrowser(command).on('error', () => {}); // without a process it is not taken over
}

export function endBegun(): void {
  place.kestBegun?.kill('SIGKILL'); // it has shown nothing yet
  delete place.kestBegun;
}

/** Null: the window has to start its own. */
export function takeBegun(command: Command): ChildProcess | null {
  const begun = place.kestBegun;
  const isSame = begun?.spawnargs.join('\0') === command.join('\0');
  if (!begun?.pid || begun.exitCode !== null || !isSame) {
    endBegun();
    return null;
  }
  delete place.kestBegun;
  return begun;
}
