// Many terminals may print at once while the person pans and zooms. Each busy one asks the pacer for an allowance, and
// at every animation frame the pacer shares out as many bytes as the last frames left time for. What costs most is that each
// terminal with news is drawn again, so while the view moves only one of them has its turn now and then. Nor does a flood hold
// up what the person writes elsewhere: until the keys rest, the floods take turns too.

import { msSinceKey } from '../base/typing-watch.ts';

export const RATE_MIN = 4 * 1024;
export const RATE_MAX = 160 * 1024;
const SHARE_MIN = 4096;

/** Between two turns: text that moves, or that nobody looks at, is hard to read anyway. */
export const TURN_MS = 90;

/** So long after a key its echo may still come. */
const ECHO_MS = 150;

export interface Paced {
  readonly isFlooded: boolean;
  /** Replaces what was left of the last allowance. */
  allow(bytes: number): void;
}

/** Bytes for each millisecond of frame time: a fifth less after a late frame, 5 % more after one in time. */
export function nextRate(rate: number, frameMs: number): number {
  if (frameMs > 25) return Math.max(RATE_MIN, rate * 0.8);
  if (frameMs < 18) return Math.min(RATE_MAX, rate * 1.05);
  return rate;
}

export class Pacer {
  /** The view moves. */
  moving = false;
  private rate = 48 * 1024;
  private readonly waiting = new Set<Paced>();
  private scheduled = false;
  private last = 0;
  private lastTurn = -TURN_MS;
  private readonly nextFrame: (tick: (now: number) => void) => void;

  constructor(nextFrame: (tick: (now: number) => void) => void = (tick) => void requestAnimationFrame(tick)) {
    this.nextFrame = nextFrame;
  }

  /** What it was allowed counts only in its turn. */
  takesTurns(terminal: Paced): boolean {
    return this.moving || (terminal.isFlooded && msSinceKey() < ECHO_MS);
  }

  want(terminal: Paced): void {
    this.waiting.add(terminal);
    this.schedule();
  }

  private schedule(): void {
    if (this.scheduled) return;
    this.scheduled = true;
    this.nextFrame((now) => this.tick(now));
  }

  private tick(now: number): void {
    this.scheduled = false;
    const frame = this.last === 0 ? 16 : Math.min(50, Math.max(4, now - this.last));
    this.last = now;
    this.rate = nextRate(this.rate, frame);
    const terminals = this.withTurn(now);
    for (const terminal of terminals) this.waiting.delete(terminal);
    if (this.waiting.size > 0) this.schedule();
    const share = Math.max(SHARE_MIN, Math.floor((this.rate * Math.min(frame, 33)) / terminals.length));
    for (const terminal of terminals) terminal.allow(share);
  }

  private withTurn(now: number): Paced[] {
    const waiting = [...this.waiting];
    const next = waiting.find((terminal) => this.takesTurns(terminal));
    if (!next) return waiting;
    const isTurn = now - this.lastTurn >= TURN_MS;
    if (isTurn) this.lastTurn = now;
    return waiting.filter((terminal) => (terminal === next ? isTurn : !this.takesTurns(terminal)));
  }
}

export const pacer = new Pacer();
