// tmux draws for its client even while a program prints far faster than any client can take, and throws most of that away.
// It costs a fifth of the speed at which it reads the program's output. Only while a redraw waits behind output that the
// client has not taken does tmux leave the drawing out altogether.
//
// So in a flood the client is read in short looks. Between them its terminal fills up with a few redraws (asked for with the
// signal of a changed size), and one more waits. Each look brings the newest screen at once. What tells whether the flood
// goes on is the trickle of cursor moves that tmux then sends every millisecond; after a flood there is silence.
//
// Measured with tmux 3.3a, 100 MB of mixed lines: 2.4 s without a client, 3.0 s with one, 2.4 s with one read like this.
import type { Terminal } from './pty.ts';

/** So much within `BURST_MS` is a flood: many times a full screen. */
const BURST = 48 * 1024;
const BURST_MS = 20;

/** The first pauses are short: most floods are the output of one quick command. */
const PAUSES = [30, 60, 120];
const REDRAWS = 12;
const REDRAW_MS = 2;

/** The waiting output and the new screen take the first part of a look, the trickle shows in the rest. */
const CATCH_UP_MS = 4;
const LOOK_MS = 12;
const TRICKLE = 3;

export class FloodGate {
  private readonly client: Terminal;
  private state: 'calm' | 'paused' | 'looking' = 'calm';
  private pauses = 0;
  private since = 0;
  /** Bytes of the burst while calm, pieces of the trickle in a look. */
  private seen = 0;
  private timer: NodeJS.Timeout | undefined;
  private redraws: NodeJS.Timeout | undefined;
  private held = false;

  constructor(client: Terminal) {
    this.client = client;
  }

  output(bytes: number): void {
    const now = performance.now();
    if (this.state === 'looking') {
      if (now - this.since > CATCH_UP_MS) this.seen++;
      return;
    }
    if (now - this.since > BURST_MS) {
      this.since = now;
      this.seen = 0;
    }
    this.seen += bytes;
    if (this.seen > BURST && this.state === 'calm') this.pause();
  }

  /** Somebody types, and wants to see what comes of it. */
  typed(): void {
    if (this.state === 'paused') this.look();
  }

  /** The viewer's own pause. */
  hold(held: boolean): void {
    this.held = held;
    if (held) this.client.pause();
    else if (this.state !== 'paused') this.client.resume();
  }

  close(): void {
    clearTimeout(this.timer);
    clearInterval(this.redraws);
  }

  private pause(): void {
    this.state = 'paused';
    this.client.pause();
    let left = REDRAWS;
    this.redraws = setInterval(() => {
      this.client.kill('SIGWINCH');
      if (--left === 0) clearInterval(this.redraws);
    }, REDRAW_MS);
    this.timer = setTimeout(() => this.look(), PAUSES[Math.min(this.pauses++, PAUSES.length - 1)]);
  }

  private look(): void {
    this.close();
    this.state = 'looking';
    this.since = performance.now();
    this.seen = 0;
    if (!this.held) this.client.resume();
    this.timer = setTimeout(() => {
      if (this.seen >= TRICKLE) return this.pause();
      this.state = 'calm';
      this.pauses = 0;
    }, LOOK_MS);
  }
}
