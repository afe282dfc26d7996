// One running copy for each user-data folder. It listens on a socket in that folder, which other accounts cannot reach; on
// Windows on a pipe named after it. A socket's file stays when its process is killed, and nobody answers there then.
import { createHash } from 'node:crypto';
import { mkdirSync, openSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

/** How long a second start waits for the first copy to hear it. */
const PATIENCE = 1000;
/** Two starts may find the same left-over file at once: this long the slower one can still take the other's away. */
const SETTLING = 100;
/** The system takes no longer path for a socket. */
const LONGEST = 100;

function instancePath(folder: string, platform: string): string {
  if (platform === 'win32') {
    return `\\\\.\\pipe\\kestrun-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`;
  }
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const isLong = Buffer.byteLength(folder) > LONGEST - '/instance.sock'.length;
  return join(isLong ? `/proc/self/fd/${openSync(folder, 'r')}` : folder, 'instance.sock');
}

/** Whether another copy has heard of this start. */
function tellFirst(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const first = connect(path);
    const done = (heard: boolean): void => {
      first.destroy();
      resolve(heard);
    };
    first.setTimeout(PATIENCE, () => done(true)); // it is busy
    first.on('close', () => done(true)).on('error', () => done(false));
    first.resume();
  });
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
 * Tells whether this process is the first for the folder. If not, the first one hears of this start, and this process
 * has nothing left to do.
 */
export async function claimInstance(
  folder: string,
  startedAgain: () => void,
  platform: string = process.platform,
): Promise<boolean> {
  const path = instancePath(folder, platform);
  const removes = platform !== 'win32';
  for (let removed = false; ;) {
    const server = createServer((second) => {
      second.on('error', () => {}).end();
      startedAgain();
    });
    server.unref();
    if (await listen(server, path)) {
      if (!removed || (await stays(path))) break;
    } else if ((await tellFirst(path)) || !removes) {
      return false;
    } else {
      rmSync(path, { force: true });
      removed = true;
    }
  }
  if (removes) process.once('exit', () => rmSync(path, { force: true }));
  return true;
}

async function stays(path: string): Promise<boolean> {
  const inode = (): number | undefined => statSync(path, { throwIfNoEntry: false })?.ino;
  const own = inode();
  await pause(SETTLING);
  return own !== undefined && inode() === own;
}
