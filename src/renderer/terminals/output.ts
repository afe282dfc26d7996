// The road of a terminal's output from its port into the emulator, with flow control:
//
//   port ── add ──▶ queue ── pump ──▶ emulator ──▶ processed
//           └──────────── inflight ────────────┘
//
// `inflight` counts the bytes that the emulator has not processed yet. Above HIGH the engine is asked once to pause the
// channel, below LOW once to go on. Bytes already on their way still arrive and wait in the queue.

import { pacer, type Paced } from './pacer.ts';

export const HIGH = 128 * 1024;
export const LOW = 32 * 1024;

/** The largest piece of a paced write: the emulator gives the page a breath between two. */
export const CHUNK = 32 * 1024;

export interface OutputHost {
  /** Hands bytes to the emulator, which processes them in order and then calls `done`. */
  write(bytes: Uint8Array, done: () => void): void;
  flow(order: 'pause' | 'resume'): void;
  /** The emulator has processed something. */
  processed(): void;
}

/** Escape "c": a full reset that keeps its place in the stream, behind what the emulator has not processed yet. */
const RESET = Uint8Array.of(0x1b, 0x63);

export class TerminalOutput implements Paced {
  inflight = 0;
  paused = false;
  private readonly host: OutputHost;
  private queue: Uint8Array[] = [];
  private allowance = 0;
  private writing = false;
  private priority = false;
  /** Grows with each channel: what an older one wrote no longer counts. */
  private channel = 0;

  constructor(host: OutputHost) {
    this.host = host;
  }

  /** More output waits than anybody could read. */
  get isFlooded(): boolean {
    return this.inflight >= LOW;
  }

  add(bytes: Uint8Array): void {
    this.inflight += bytes.length;
    this.queue.push(bytes);
    this.pump();
    if (this.paused || this.inflight <= HIGH) return;
    this.paused = true;
    this.host.flow('pause');
  }

  /** The terminal with the keyboard is not paced: an echo does not wait for a frame. */
  setPriority(on: boolean): void {
    this.priority = on;
    if (on) this.pump();
  }

  allow(bytes: number): void {
    this.allowance = bytes;
    this.pump(true);
  }

  /** The channel is gone: what was still queued goes with it. */
  drop(): void {
    this.channel++;
    this.queue = [];
    this.inflight = 0;
    this.paused = false;
  }

  /** Clears the emulator for a session that will draw its whole screen again. */
  restart(): void {
    this.drop();
    this.host.write(RESET, () => {});
  }

  /** What is left of an allowance may be spent at any time, but where terminals take turns only in the turn. */
  private pump(itsTurn = !pacer.takesTurns(this)): void {
    if (this.priority) {
      const chunks = this.queue;
      this.queue = [];
      for (const chunk of chunks) this.write(chunk, () => {});
      return;
    }
    const head = this.queue[0];
    if (!head || this.writing) return;
    if (this.allowance <= 0 || !itsTurn) return pacer.want(this);
    const length = Math.min(head.length, CHUNK, this.allowance);
    if (length === head.length) this.queue.shift();
    else this.queue[0] = head.subarray(length);
    this.allowance -= length;
    this.writing = true;
    this.write(head.subarray(0, length), () => {
      this.writing = false;
      this.pump();
    });
  }

  private write(bytes: Uint8Array, then: () => void): void {
    const { channel } = this;
    this.host.write(bytes, () => {
      if (channel === this.channel) this.wrote(bytes.length);
      this.host.processed();
      then();
    });
  }

  private wrote(length: number): void {
    this.inflight -= length;
    if (!this.paused || this.inflight >= LOW) return;
    this.paused = false;
    this.host.flow('resume');
  }
}
