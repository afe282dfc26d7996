import { Disposers } from '../../shared/disposers.ts';
import { listen } from './element.ts';

/** So close to an end of its window a list goes on. */
const EDGE = 40;
/** In each frame, at the very end. */
const FASTEST = 14;

const SIDES = {
  x: { scroll: 'scrollLeft', content: 'scrollWidth', window: 'clientWidth', begin: 'left', end: 'right' },
  y: { scroll: 'scrollTop', content: 'scrollHeight', window: 'clientHeight', begin: 'top', end: 'bottom' },
} as const;

/** Scrolls the list around a row that is dragged, while it is held at an end of what shows of the list. */
export class EdgeScroll {
  private readonly axis: keyof typeof SIDES;
  private readonly list: HTMLElement | null;
  private readonly first: number;
  /** The dragged row itself may make the content longer. */
  private readonly most: number;
  private readonly owned = new Disposers();
  private speed = 0;
  private frame = 0;

  /** `scrolled` runs whenever the list has moved, also by the wheel. */
  constructor(row: HTMLElement, axis: keyof typeof SIDES, scrolled: () => void) {
    const { scroll, content, window } = SIDES[axis];
    this.axis = axis;
    this.list = listAround(row, axis);
    this.first = this.list?.[scroll] ?? 0;
    this.most = this.list ? this.list[content] - this.list[window] : 0;
    if (this.list) this.owned.add(listen(this.list, 'scroll', scrolled));
    this.owned.add(() => cancelAnimationFrame(this.frame));
  }

  /** How far the list has moved since the drag began. */
  get distance(): number {
    return this.list ? this.list[SIDES[this.axis].scroll] - this.first : 0;
  }

  /** The pointer is here, in window pixels. */
  hold(at: number): void {
    if (!this.list) return;
    const { begin, end } = SIDES[this.axis];
    const { [begin]: low, [end]: high } = this.list.getBoundingClientRect();
    const beyond = Math.min(0, at - low - EDGE) + Math.max(0, at - high + EDGE);
    this.speed = Math.max(-1, Math.min(1, beyond / EDGE)) * FASTEST;
    if (this.speed !== 0 && this.frame === 0) this.go();
  }

  dispose(): void {
    this.owned.dispose();
  }

  private go(): void {
    const { list, most, speed } = this;
    const { scroll } = SIDES[this.axis];
    this.frame = 0;
    if (speed === 0) return;
    list![scroll] = Math.min(most, list![scroll] + speed);
    this.frame = requestAnimationFrame(() => this.go());
  }
}

function listAround(row: HTMLElement, axis: keyof typeof SIDES): HTMLElement | null {
  const { content, window } = SIDES[axis];
  for (let el = row.parentElement; el; el = el.parentElement) {
    const overflow = getComputedStyle(el)[axis === 'x' ? 'overflowX' : 'overflowY'];
    if (/auto|scroll/.test(overflow) && el[content] > el[window]) return el;
  }
  return null;
}
