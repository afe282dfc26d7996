// An emulator, or a note's editor, costs some milliseconds of layout when it opens. Of the cards of a large workspace a few
// open at once, and the rest in short slices between the frames, from the middle of the window outwards.
import { attempt } from '../../shared/report.ts';

export interface OpensLater {
  readonly el: HTMLElement;
  /** Does nothing when it has been opened meanwhile. */
  open(): void;
  /** It will open soon: what it shows then can be on its way. */
  askAhead?(): void;
}

const AT_ONCE = 4;
const SLICE_MS = 8;
/** How long an order holds: the view may move, but to measure all cards for each slice takes longer than to open them. */
const ORDER_MS = 250;

export class OpeningQueue {
  private readonly waiting = new Set<OpensLater>();
  /** The next one last. */
  private order: OpensLater[] = [];
  private orderedAt = 0;
  private started = 0;
  private scheduled = false;
  private held = false;

  /** Nobody waits for the window's first picture, or for the answer to a key, because of what opens in its cards. */
  hold(): void {
    this.held = true;
  }

  get isHeld(): boolean {
    return this.held;
  }

  release(): void {
    this.held = false;
    this.slice();
  }

  add(card: OpensLater): void {
    this.schedule();
    const atOnce = this.started++ < AT_ONCE;
    if (atOnce && !this.held) return card.open();
    this.waiting.add(card);
    if (atOnce) card.askAhead?.();
  }

  remove(card: OpensLater): void {
    this.waiting.delete(card);
  }

  private schedule(): void {
    if (this.scheduled || this.held) return;
    this.scheduled = true;
    setTimeout(() => this.slice());
  }

  private slice(): void {
    this.scheduled = false;
    this.started = 0;
    const now = performance.now();
    if (this.order.length === 0 || now - this.orderedAt > ORDER_MS) {
      const far = new Map([...this.waiting].map((card) => [card, fromMiddle(card.el)]));
      this.order = [...far].sort(([, one], [, other]) => other - one).map(([card]) => card);
      this.orderedAt = now;
    }
    while (this.order.length > 0) {
      const card = this.order.pop()!;
      if (this.waiting.delete(card)) attempt(() => card.open()); // the others still open
      if (performance.now() > now + SLICE_MS) break;
    }
    if (this.waiting.size > 0) this.schedule();
  }
}

/** How far an element stands from the middle of the window. */
export function fromMiddle(el: HTMLElement): number {
  const { x, y, width, height } = el.getBoundingClientRect();
  return Math.hypot(x + width / 2 - innerWidth / 2, y + height / 2 - innerHeight / 2);
}

export const openingQueue = new OpeningQueue();
