// One running copy for each user-data folder. It listens on a socket in that folder, which other accounts cannot reach; on
// Windows on a pipe named after it. A socket's file stays when its process is killed, and nobody answers there then. A start
// of another build does not end at once: it waits until the first copy makes way, and takes its place.
//
//   second start → its build and arguments   first copy → "wait"   … the person agrees …   first copy → "follow", and ends
import { createHash } from 'node:crypto';
import { linkSync, mkdirSync, openSync, renameSync, rmSync, statSync, type Stats } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

/** How long a second start waits for the first copy to hear it. */
const PATIENCE = 1000;
/** Nobody answers at a socket that another start is just making. */
const YOUNG = 100;
/** The first copy has ended, and its name is free in a moment. */
const RETRY = 50;
/** The system takes no longer path for a socket. */
const LONGEST = 100;

/** A start of another build, which waits for this copy to end. */
export class Successor {
  /** It waits no longer. */
  onGone: () => void = () => {};
  private readonly socket: Socket;

  constructor(socket: Socket) {
    this.socket = socket;
    socket.unref().on('close', () => this.onGone());
    socket.write('wait');
  }

  /** It takes over as soon as this process has ended. */
  follow(): void {
    this.socket.write('follow');
  }

  leave(): void {
    this.socket.end();
  }
}

export interface InstanceHost {
  /** Names what this copy was built from. */
  readonly build: string;
  /** What this copy was started for; a start without them only wants the window. */
  readonly args: readonly string[];
  /** Somebody has started the same build again, or any build for something else than its window. */
  startedAgain(args: readonly string[]): void;
  replaced(by: Successor): void;
  /** This copy is on its way out: who starts it now gets a new one. */
  isEnding(): boolean;
  /** This copy waits for the first one. */
  waiting(): void;
}

/**
 * Tells whether this process is the first for the folder. If not, the first one hears of this start, and this process
 * has nothing left to do.
 */
export async function claimInstance(
  folder: string,
  host: InstanceHost,
  platform: string = process.platform,
): Promise<boolean> {
  const path = instancePath(folder, platform);
  const leavesFile = platform !== 'win32';
  for (;;) {
    const server = createServer((second) => answer(second, host)).unref();
    if (await listen(server, path)) break;
    const found = leavesFile ? statSync(path, { throwIfNoEntry: false }) : undefined;
    const first = await ask(path, host);
    const stays = first === 'stays' && (await isThere(path)); // else it has ended without a word
    if (stays || (first === 'absent' && !leavesFile)) return false;
    const isLeftOver = first === 'absent' && found && Math.abs(Date.now() - found.mtimeMs) > YOUNG;
    if (isLeftOver) removeLeftOver(path, found);
    else await pause(RETRY);
  }
  if (leavesFile) process.once('exit', () => rmSync(path, { force: true }));
  return true;
}

function instancePath(folder: string, platform: string): string {
  if (platform === 'win32') {
    return `\\\\.\\pipe\\kestrun-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`;
  }
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const isLong = Buffer.byteLength(folder) > LONGEST - '/instance.sock'.length;
  return join(isLong ? `/proc/self/fd/${openSync(folder, 'r')}` : folder, 'instance.sock');
}

/** False: something stands in the way. */
function listen(server: Server, path: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    });
    server.listen(path, () => resolve(true));
  });
}

/**
 * Two starts may find the same left-over file at once, and the faster one already listens under its name. So what was
 * taken away is looked at once more, and given back if it is not the file that was found.
 */
function removeLeftOver(path: string, found: Stats): void {
  const taken = `${path}.${process.pid}`;
  try {
    renameSync(path, taken);
    const { ino, mtimeMs } = statSync(taken); // a new file may get the number of the old one
    if (ino !== found.ino || mtimeMs !== found.mtimeMs) linkSync(taken, path);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code !== 'ENOENT' && code !== 'EEXIST') throw error; // else another start was faster
  }
  rmSync(taken, { force: true });
}

/** What the first copy does with a second start. */
function answer(second: Socket, host: InstanceHost): void {
  second.on('error', () => {});
  second.setEncoding('utf8').setTimeout(PATIENCE, () => second.destroy());
  let told = '';
  second.on('data', (part: string) => {
    told += part;
    if (!told.endsWith('\n')) return;
    second.setTimeout(0).removeAllListeners('data').resume();
    const [build, ...args] = told.trimEnd().split('\0');
    if (args.length === 0 && host.isEnding()) return void second.unref().write('follow');
    if (build !== host.build && args.length === 0) return host.replaced(new Successor(second));
    second.end();
    host.startedAgain(args);
  });
}

/** What the first copy wants: to stay, or that this one follows it. Who is too busy to answer stays. */
function ask(path: string, { build, args, waiting }: InstanceHost): Promise<'stays' | 'follow' | 'absent'> {
  return new Promise((resolve) => {
    let wish: 'stays' | 'follow' | 'absent' = 'absent';
    const first = connect(path, () => {
      wish = 'stays';
      first.write(`${[build, ...args].join('\0')}\n`);
    });
    first.setTimeout(PATIENCE, () => {
      wish = 'stays';
      first.destroy();
    });
    first.on('data', (said) => {
      first.setTimeout(0);
      if (String(said).includes('follow')) wish = 'follow';
      else waiting();
    });
    first.on('error', () => {}).on('close', () => resolve(wish));
  });
}

async function isThere(path: string): Promise<boolean> {
  await pause(RETRY); // of a process that was killed one socket closes after another
  return new Promise((resolve) => {
    const first = connect(path, () => first.destroy());
    first.on('error', () => resolve(false)).on('close', () => resolve(true));
  });
}
