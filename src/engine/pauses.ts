import { setImmediate as turn } from 'node:timers/promises';

/** No key that somebody types in a terminal should wait longer. */
const LONGEST_MS = 8;

/** For work on long lists: called between its pieces, `pause` lets others have their turn when that is due. */
export class Pauses {
  private last = performance.now();

  async pause(): Promise<void> {
    if (performance.now() - this.last < LONGEST_MS) return;
    await turn();
    this.last = performance.now();
  }
}
