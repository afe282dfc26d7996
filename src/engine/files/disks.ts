// The machines whose files the engine reaches, and the paths that a person means there.
import type { Target } from '../../shared/target.ts';
import type { RemoteMachine } from '../machines/index.ts';
import type { Disk } from './disk.ts';
import { HostDisk } from './host-disk.ts';
import { refused } from './problems.ts';

export class Disks {
  readonly local: Disk;
  private readonly host: (alias: string) => RemoteMachine;

  /** `host` throws for a server that is not in the list. */
  constructor(local: Disk, host: (alias: string) => RemoteMachine) {
    this.local = local;
    this.host = host;
  }

  /** Connects to a server first. */
  async of(target: Target): Promise<Disk> {
    if (target.kind === 'local') return this.local;
    const machine = this.host(target.alias);
    return new HostDisk(machine, (await machine.reach()).home);
  }
}

/** `~` stands for the home folder; null for a path that begins nowhere. */
export function absolutePath({ home, paths, isWindows }: Disk, path: string): string | null {
  if (path.includes('\0')) return null;
  const isHome = path === '~' || path.startsWith('~/') || (isWindows && path.startsWith('~\\'));
  const full = isHome ? paths.join(home, path.slice(1)) : path;
  return paths.isAbsolute(full) ? paths.resolve(full) : null;
}

export function mustBeAbsolute(disk: Disk, path: string): string {
  const full = absolutePath(disk, path);
  if (full === null) throw refused('%@ não é um caminho inteiro.', path);
  return full;
}

/** The same for a path that begins in `folder`, unless it is a whole one. */
export const pathFrom = (disk: Disk, folder: string, path: string): string =>
  absolutePath(disk, path) ?? mustBeAbsolute(disk, disk.paths.join(folder, path));
