// What the engine notes for itself while others work. A full disk does not hold them up: a note that cannot be written waits for
// room, and of each name only the latest.
import { report } from '../shared/report.ts';

const AGAIN_MS = 3000;

export class LateWrites {
  private readonly waiting = new Map<string, () => void>();
  private timer: NodeJS.Timeout | undefined;

  put(name: string, write: () => void): void {
    this.waiting.delete(name); // it comes after what was noted before
    this.waiting.set(name, write);
    this.write();
  }

  /** All that waits, as far as there is room. */
  write(): void {
    const hasFailed = this.timer !== undefined;
    clearTimeout(this.timer);
    this.timer = undefined;
    try {
      for (const [name, write] of this.waiting) {
        write();
        this.waiting.delete(name);
      }
    } catch (error) {
      if (!hasFailed) report(error); // the log may lie on the same disk
      this.timer = setTimeout(() => this.write(), AGAIN_MS).unref();
    }
  }
}
