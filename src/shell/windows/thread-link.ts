// The main process's end of the thread that has Windows' own functions.
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { Calls, ThreadData, ThreadEvents } from './thread.ts';

/** How long the end of the program may wait for the tray's icon to go. */
const FAREWELL = 300;

type Answer = { id: number; answer?: unknown; error?: Error };
type News = { event: keyof ThreadEvents; values: number[] };

/**
 * Each question carries a number, and its answer comes back under the same one, so answers may
 * arrive in any order. Messages without a number are events.
 */
export class Thread {
  readonly events: Partial<ThreadEvents> = {};
  private readonly worker: Worker;
  private readonly waiting = new Map<number, (answer: Answer) => void>();
  private last = 0;
  /**
   * Once set, it is final: later questions are rejected at once, and the exit does not wait.
   */
  private fault: Error | null = null;

  constructor(data: Omit<ThreadData, 'left'>) {
    const left = new Int32Array(new SharedArrayBuffer(4));
    this.worker = new Worker(join(__dirname, 'windows-desktop.cjs'), { workerData: { ...data, left } });
    // The thread alone does not keep the process running.
    this.worker.unref();
    this.worker.on('message', (message: Answer | News) => {
      if ('id' in message) this.waiting.get(message.id)?.(message);
      else (this.events[message.event] as ((...values: number[]) => void) | undefined)?.(...message.values);
    });
    this.worker.on('error', (error) => {
      this.fault = error;
      // Nobody will answer these any more. Without this their promises would stay open for ever.
      for (const [id, answer] of this.waiting) answer({ id, error });
    });
    process.once('exit', () => {
      if (this.fault) return;
      // Numbers of questions start at 1, so the answer to 0 finds nobody waiting.
      this.worker.postMessage({ id: 0, name: 'leave', values: [] });
      // Nothing asynchronous runs during exit, so this blocks until the thread stores 1, or for
      // 300 ms at most. If the 1 is already there, it returns at once.
      Atomics.wait(left, 0, 0, FAREWELL);
    });
  }

  ask<Name extends keyof Calls>(
    name: Name,
    ...values: Parameters<Calls[Name]>
  ): Promise<Awaited<ReturnType<Calls[Name]>>> {
    const id = ++this.last;
    return new Promise((resolve, reject) => {
      if (this.fault) return reject(this.fault);
      this.waiting.set(id, ({ answer, error }) => {
        this.waiting.delete(id);
        if (error) reject(error);
        else resolve(answer as Awaited<ReturnType<Calls[Name]>>);
      });
      this.worker.postMessage({ id, name, values });
    });
  }
}
