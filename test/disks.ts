// The files of this computer, and of a server: here that is this computer too, reached as a server is, by scripts.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import type { Disk } from '../src/engine/files/disk.ts';
import { HostDisk } from '../src/engine/files/host-disk.ts';
import { LocalDisk } from '../src/engine/files/local-disk.ts';
import { LocalPrograms } from '../src/engine/programs.ts';

const environment = (home: string): Record<string, string> => ({ PATH: process.env.PATH!, HOME: home });

export const localDisk = (home: string): Disk =>
  new LocalDisk(new LocalPrograms(environment(home)), join(home, 'drops'), home);

/** `programs` come before the system's own. */
export function serverDisk(home: string, programs = ''): Disk {
  const env = { ...environment(home), PATH: `${programs}:${process.env.PATH}` };
  const start = ([program, ...args]: readonly string[]) => Promise.resolve(spawn(program!, args, { env, cwd: '/' }));
  return new HostDisk({ start }, home);
}

export const MACHINES: readonly (readonly [string, (home: string) => Disk])[] = [
  ['this computer', localDisk],
  ['a server', serverDisk],
];
