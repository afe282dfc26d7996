// The browser takes longest of all at a start. So a start begins with it, by the command that the last one has left, before the
// rest of this program is even read. `startBrowser` takes it over, if the window is to open in the same way.
import { spawn, type ChildProcess, type SpawnOptions } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { attempt } from '../shared/report.ts';
import { fieldsOf } from '../shared/validate.ts';

export type Command = readonly [program: string, ...args: string[]];

interface Begun {
  readonly browser: ChildProcess;
  /** The file that tells other starts of it. */
  readonly mark: string;
}

/** The script that begins and the one that takes over are bundled apart, and have only this in common. */
const place = globalThis as { kestBegun?: Begun };

const FILE = 'kestrun-start';
const fileIn = (profile: string): string => join(profile, FILE);

/** A start that was not the first hears so at once. Whoever takes longer has got the number of one that was killed. */
const PATIENCE = 2000;
const STEP = 10;
/** A process may begin one, with all that it starts. */
const HAS_GROUPS = process.platform !== 'win32';
const SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const;

const isRunning = (pid: unknown): boolean => {
  try {
    return process.kill(pid as number, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
};

/** The next start may begin like this one. None does while this process runs. */
export function leaveCommand(profile: string, { spawnargs: command }: ChildProcess): void {
  const left = JSON.stringify({ owner: process.pid, profile, command });
  attempt(() => {
    rmSync(fileIn(profile), { force: true }); // one of another account could not be written
    writeFileSync(fileIn(profile), left, { mode: 0o600 });
  });
}

/** Null while the program runs that has left it, and in a copy of its folder: the browser would open in the other one. */
function readCommand(file: string): Command | null {
  const { owner, profile, command } = fieldsOf(JSON.parse(readFileSync(file, 'utf8')));
  return profile !== dirname(file) || isRunning(owner) ? null : (command as Command);
}

/** Of several starts at once only one gets it. `mark`: what becomes of its file. */
function takeCommand(file: string, mark: string): Command | null {
  try {
    if (!readCommand(file)) return null;
    renameSync(file, mark);
    return readCommand(mark);
  } catch {
    return null; // the first start of all, or another one was faster
  }
}

/**
 * The start that has begun with a browser need not be the first copy. The first one waits here until the other has ended that
 * browser: its own would hand its window over to it.
 */
export async function othersEnded(profile: string): Promise<void> {
  attempt(() => rmSync(fileIn(profile), { force: true })); // whoever starts from now on begins with none
  const marks = existsSync(profile) ? readdirSync(profile).filter((name) => name.startsWith(`${FILE}.`)) : [];
  const until = performance.now() + PATIENCE;
  for (const mark of marks.map((name) => join(profile, name))) {
    const other = Number(mark.split('.').at(-1));
    while (other !== process.pid && existsSync(mark) && isRunning(other) && performance.now() < until)
      await pause(STEP);
    attempt(() => rmSync(mark, { force: true }));
  }
}

export const hasEnded = ({ pid, exitCode, signalCode }: ChildProcess): boolean =>
  pid === undefined || exitCode !== null || signalCode !== null;

export const spawnBrowser = ([program, ...args]: Command): ChildProcess => {
  const options: SpawnOptions = {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // Ctrl+C in a terminal ends this process, which then closes the window in order. If this process is killed, the pipe
    // breaks and the browser ends by itself.
    detached: HAS_GROUPS,
    env: { ...process.env, LANG: process.env.LANG || 'C.UTF-8' }, // without one it loses file names with accents
  };
  return spawn(program, args, options);
};

export function begin(profile: string, prepare: () => void): void {
  const mark = `${fileIn(profile)}.${process.pid}`;
  const command = takeCommand(fileIn(profile), mark);
  if (!command) return rmSync(mark, { force: true });
  prepare();
  const browser = spawnBrowser(command).on('error', () => {}); // without a process it is not taken over
  place.kestBegun = { browser, mark };
  process.once('exit', endBegun);
  for (const signal of SIGNALS) process.on(signal, leave);
}

/** If this process were just killed, the browser would show its bare window before it ends. */
function leave(): void {
  if (place.kestBegun) process.exit();
}

export function endBegun(): void {
  for (const signal of SIGNALS) process.off(signal, leave);
  const begun = place.kestBegun;
  if (!begun) return;
  delete place.kestBegun;
  const { browser, mark } = begun;
  // It has shown nothing yet. Its group too: the command may be a script that has started the browser.
  if (!hasEnded(browser)) attempt(() => process.kill(HAS_GROUPS ? -browser.pid! : browser.pid!, 'SIGKILL'));
  rmSync(mark, { force: true });
}

/** Null: the window has to start its own. */
export function takeBegun(command: Command): ChildProcess | null {
  const browser = place.kestBegun?.browser;
  if (!browser || hasEnded(browser) || browser.spawnargs.join('\0') !== command.join('\0')) {
    endBegun();
    return null;
  }
  delete place.kestBegun;
  return browser;
}
