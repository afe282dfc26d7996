// Copies files between the agent's machine and those of the cards that it reaches. Nothing is ever copied over something else.
import { randomUUID } from 'node:crypto';
import type { Target } from '../../shared/target.ts';
import { Copies, mustBeAbsolute, type Disks } from '../files/index.ts';
import type { Events } from '../method.ts';

/** One end of a copy. */
export interface End {
  readonly target: Target;
  readonly path: string;
}

export class Copying {
  private readonly disks: Disks;
  private readonly copies: Copies;

  constructor(disks: Disks, events: Events) {
    this.disks = disks;
    this.copies = new Copies(disks, events);
  }

  /** Into a folder, or under a new name. Answers the path of the copy. */
  async copy(from: End, to: End, signal: AbortSignal): Promise<string> {
    const { paths } = await this.disks.of(to.target);
    const item = { ...from, isFolder: await this.isFolder(from) };
    const isInto = to.path.endsWith('/') || (await this.isFolder(to).catch(() => false)); // it may not be there yet
    const folder = isInto ? to.path : paths.dirname(to.path);
    const name = paths.basename(isInto ? from.path : to.path);
    const transfer = randomUUID();
    const stop = (): void => this.copies.cancel(transfer);
    signal.throwIfAborted();
    signal.addEventListener('abort', stop, { once: true });
    const into = { target: to.target, path: folder };
    await this.copies
      .copy({ item, into, name, replace: false, transfer })
      .finally(() => signal.removeEventListener('abort', stop));
    return paths.join(folder, name);
  }

  private async isFolder({ target, path }: End): Promise<boolean> {
    const disk = await this.disks.of(target);
    return (await disk.source(mustBeAbsolute(disk, path))).isFolder;
  }
}
