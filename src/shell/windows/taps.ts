// Starts and ends the thread that hears taps of the right Alt key.
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { hearNoMore, KEYBOARD } from './raw-input.ts';

export class Taps {
  private readonly tapped: () => void;
  private worker: Worker | null = null;

  constructor(tapped: () => void) {
    this.tapped = tapped;
  }

  /** Settles once they are heard. */
  watch(): Promise<void> {
    this.stop();
    const worker = new Worker(join(__dirname, 'windows-taps.cjs'));
    this.worker = worker;
    return new Promise((resolve, reject) => {
      worker.on('error', reject);
      worker.once('message', () => {
        resolve();
        worker.on('message', () => this.tapped());
      });
    });
  }

  /** At once, though the thread ends a little later. */
  stop(): void {
    if (!this.worker) return;
    hearNoMore(KEYBOARD);
    void this.worker.terminate();
    this.worker = null;
  }
}
