import type { TerminalLens } from './lens.ts';
import { fromMiddle } from '../cards/opening.ts';

const DRAWN_PER_FRAME = 3;
const SLICE_MS = 4;

/**
 * Changing the lens draws the whole terminal again, so only a few do it in one frame, the middle of the window first. Most
 * terminals look the same afterwards, and as many of them go with the others as a slice of the frame allows.
 */
export class LensQueue {
  private readonly pending = new Map<TerminalLens, number>();
  /** The waiting ones, the next one last; none since others joined them. */
  private order: TerminalLens[] | null = null;
  private scheduled = false;

  add(terminal: TerminalLens, zoom: number): void {
    this.pending.set(terminal, zoom);
    this.order = null;
    this.schedule();
  }

  remove(terminal: TerminalLens): void {
    this.pending.delete(terminal);
  }

  private schedule(): void {
    if (this.scheduled || this.pending.size === 0) return;
    this.scheduled = true;
    requestAnimationFrame(() => this.tick());
  }

  private tick(): void {
    this.scheduled = false;
    const order = (this.order ??= this.farthestFirst());
    const end = performance.now() + SLICE_MS;
    for (let drawn = 0; drawn < DRAWN_PER_FRAME && performance.now() < end;) {
      const terminal = order.pop();
      if (!terminal) break;
      const zoom = this.pending.get(terminal);
      if (zoom === undefined) continue;
      this.pending.delete(terminal);
      if (terminal.lensNow(zoom)) drawn++;
    }
    this.schedule();
  }

  private farthestFirst(): TerminalLens[] {
    const far = new Map([...this.pending.keys()].map((terminal) => [terminal, fromMiddle(terminal.pane.el)]));
    return [...far].sort(([, one], [, other]) => other - one).map(([terminal]) => terminal);
  }
}

export const lensQueue = new LensQueue();
