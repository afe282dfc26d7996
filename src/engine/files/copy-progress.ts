/*
 * Adds up the bytes of one copy and sends the sum with the expected total, in at most one event
 * per 120 ms.
 */
import type { Events } from '../method.ts';

/** The window draws a bar of it. */
const TELL_MS = 120;

export class CopyProgress {
  private readonly transfer: string | null;
  private readonly events: Events;
  private bytes = 0;
  private total = 0;
  private timer: NodeJS.Timeout | null = null;
  private isOver = false;

  constructor(transfer: string | null, events: Events) {
    this.transfer = transfer;
    this.events = events;
  }

  add(bytes: number): void {
    this.bytes += bytes;
    this.tellSoon();
  }

  expect(total: number): void {
    this.total = total;
    this.tellSoon();
  }

  end(): void {
    // The weighing is not awaited and may call `expect` after this; the flag keeps it from
    // starting another timer.
    this.isOver = true;
    if (this.timer) clearTimeout(this.timer);
  }

  private tellSoon(): void {
    if (this.transfer === null || this.isOver) return;
    // Calls during the wait share one event, which reads the sums when it fires.
    this.timer ??= setTimeout(() => {
      this.timer = null;
      this.events.send('files.progress', { transfer: this.transfer, bytes: this.bytes, total: this.total });
    }, TELL_MS);
  }
}
