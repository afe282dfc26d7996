import { createHash } from 'node:crypto';
import { isPipeName } from '../shared/engine-place.ts';

/** What is dialled. Windows has no socket files to dial, so a file's path stands for a pipe named after it there. */
export function engineEndpoint(socketPath: string, platform: string): string {
  if (platform !== 'win32' || isPipeName(socketPath)) return socketPath;
  const hash = createHash('sha256').update(socketPath).digest('hex').slice(0, 16);
  return `\\\\.\\pipe\\kestrun-desktop-${hash}`;
}
