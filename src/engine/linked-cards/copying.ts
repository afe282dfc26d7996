// Copies files between the agent's machine and those of the cards that it reaches. Nothing is ever copied over something else.
import { randomUUID } from 'node:crypto';
import type { Target } from '../../shared/target.ts';
import { Copies, pathFrom, type Disks } from '../files/index.ts';
import type { Events } from '../method.ts';

/** One end of a copy. */
export interface End {
  readonly target: Target;
  /** Where `path` begins, unless it is a whole one. */
  readonly folder: string;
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
    const [here, there] = [await this.disks.of(from.target), await this.disks.of(to.target)];
    const [path, goal] = [pathFrom(here, from.folder, from.path), pathFrom(there, to.folder, to.path)];
    const { isFolder } = await here.source(path);
    const found = await there.source(goal).catch(() => null); // it may not be there yet
    const isInto = found?.isFolder === true || /[\\/]$/.test(to.path);
    const folder = isInto ? goal : there.paths.dirname(goal);
    const name = isInto ? here.paths.basename(path) : there.paths.basename(goal);
    const transfer = randomUUID();
    const stop = (): void => this.copies.cancel(transfer);
    signal.throwIfAborted();
    signal.addEventListener('abort', stop, { once: true });
    const item = { target: from.target, path, isFolder };
    const into = { target: to.target, path: folder };
    await this.copies
      .copy({ item, into, name, replace: false, transfer })
      .finally(() => signal.removeEventListener('abort', stop));
    return there.paths.join(folder, name);
  }
}
