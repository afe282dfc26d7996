// Where other programs of ours on this computer reach one that belongs to a folder of data.
import { createHash } from 'node:crypto';
import { join } from 'node:path';

export function ownEndpoint(folder: string, name: string): string {
  if (process.platform !== 'win32') return join(folder, `${name}.sock`);
  return `\\\\.\\pipe\\kestrun-${name}-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
}
