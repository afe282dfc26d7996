import type { Terminal } from '@xterm/xterm';

const CHECK_MS = 100;
/** A program draws its screen anew when it is attached or gets another size, also a shell that rests at its prompt. */
const REDRAW_MS = 1000;

/**
 * When the terminal last showed something. Bytes alone tell nothing: a window title or a redraw of the same screen
 * changes nothing that a person sees, so the screens themselves are compared.
 */
export class TerminalActivity {
  private readonly term: Terminal;
  private bytesAt = -Infinity;
  private lastOutputAt = -Infinity;
  private redrawnUntil = -Infinity;
  private print = '';
  private pending: ReturnType<typeof setTimeout> | undefined;
  private disposed = false;

  constructor(term: Terminal) {
    this.term = term;
  }

  received(): void {
    this.bytesAt = performance.now();
  }

  /** What comes next is our doing. */
  redraws(): void {
    this.redrawnUntil = performance.now() + REDRAW_MS;
  }

  /** The terminal may still work off what it had when its card closed. */
  processed(): void {
    if (this.disposed) return;
    this.pending ??= setTimeout(() => this.check(), CHECK_MS);
  }

  private check(): void {
    clearTimeout(this.pending);
    this.pending = undefined;
    const { active } = this.term.buffer;
    const lines = Array.from(
      { length: this.term.rows },
      (_, row) => active.getLine(active.baseY + row)?.translateToString(true) ?? '',
    );
    const print = [`${active.type} ${active.baseY}`, ...lines].join('\n');
    if (print === this.print) return;
    this.print = print;
    if (this.isNews) this.lastOutputAt = this.bytesAt;
  }

  /** The last bytes were not asked for by us. */
  private get isNews(): boolean {
    return this.bytesAt > this.redrawnUntil;
  }

  /** `inflight` bytes have arrived and are not on the screen yet. */
  quietMs(inflight: number): number {
    if (inflight > 0 && this.isNews) return performance.now() - this.bytesAt;
    if (this.pending !== undefined) this.check();
    return performance.now() - this.lastOutputAt;
  }

  dispose(): void {
    this.disposed = true;
    clearTimeout(this.pending);
  }
}
