// One running copy for each user-data folder. The name under which it listens belongs to the running process and is free
// again the moment it ends, however it ends. A start of another build does not end at once: it waits until the first copy
// makes way, and takes its place.
//
//   second start → its build   first copy → "wait"   … the person agrees …   first copy → "follow", and ends
import { createHash } from 'node:crypto';
import { connect, createServer, type Socket } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';

/** How long a second start waits for the first copy to hear it. */
const PATIENCE = 1000;
/** The first copy has ended, and its name is free in a moment. */
const RETRY = 50;

function instanceName(folder: string, platform: string): string {
  const id = createHash('sha256').update(folder).digest('hex').slice(0, 32);
  return platform === 'win32' ? `\\\\.\\pipe\\kestrun-${id}` : `\0kestrun-${id}`;
}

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
  /** Somebody has started the same build again. */
  startedAgain(): void;
  replaced(by: Successor): void;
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
  const path = instanceName(folder, platform);
  while (!(await listens(path, host))) {
    if (!(await mayFollow(path, host))) return false;
    await pause(RETRY);
  }
  return true;
}

function listens(path: string, host: InstanceHost): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer((second) => {
      second.on('error', () => {});
      second.setTimeout(PATIENCE, () => second.destroy());
      second.once('data', (build) => {
        second.setTimeout(0);
        if (String(build) !== host.build) return host.replaced(new Successor(second));
        second.end();
        host.startedAgain();
      });
    });
    server.unref();
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    });
    server.listen(path, () => resolve(true));
  });
}

function mayFollow(path: string, { build, waiting }: InstanceHost): Promise<boolean> {
  return new Promise((resolve) => {
    const first = connect(path, () => first.write(build));
    let follows = false;
    first.setTimeout(PATIENCE, () => first.destroy());
    first.on('data', (said) => {
      first.setTimeout(0);
      if (String(said).includes('follow')) follows = true;
      else waiting();
    });
    first.on('error', () => {}).on('close', () => resolve(follows));
  });
}
