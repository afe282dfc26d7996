// One running copy for each user-data folder. The name under which it listens belongs to the running process and is free
// again the moment it ends, however it ends.
import { createHash } from 'node:crypto';
import { connect, createServer } from 'node:net';

/** How long a second start waits for the first copy to hear it. */
const PATIENCE = 1000;

function instanceName(folder: string, platform: string): string {
  const id = createHash('sha256').update(folder).digest('hex').slice(0, 32);
  return platform === 'win32' ? `\\\\.\\pipe\\kestrun-${id}` : `\0kestrun-${id}`;
}

/**
 * Tells whether this process is the first for the folder. If not, the first one hears of this start and its arguments, and
 * this process has nothing left to do.
 */
export function claimInstance(
  folder: string,
  startedAgain: (args: readonly string[]) => void,
  platform: string = process.platform,
  args: readonly string[] = process.argv.slice(2),
): Promise<boolean> {
  const path = instanceName(folder, platform);
  return new Promise((resolve, reject) => {
    const server = createServer((second) => {
      let told = '';
      second.setEncoding('utf8').setTimeout(PATIENCE, () => second.end());
      second
        .on('error', () => {})
        .on('data', (part: string) => {
          told += part;
          if (!told.endsWith('\n')) return;
          second.end();
          startedAgain(told.trimEnd().split('\0'));
        });
    });
    server.unref();
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code !== 'EADDRINUSE') return reject(error);
      const first = connect(path);
      const done = (): void => {
        first.destroy();
        resolve(false);
      };
      first.setTimeout(PATIENCE, done);
      first.on('close', done).on('error', done).resume();
      first.write(`${args.join('\0')}\n`);
    });
    server.listen(path, () => resolve(true));
  });
}
