/** One entry of a list, measured along the list's axis. */
export interface ReorderItem {
  id: string;
  /** Its leading edge in window pixels. */
  start: number;
  length: number;
}

const middle = ({ start, length }: ReorderItem) => start + length / 2;

/** Places while one entry of a list is dragged. A slot counts the other entries that stand before it. */
export class ReorderMath {
  readonly items: readonly ReorderItem[];

  constructor(items: readonly ReorderItem[]) {
    this.items = items;
  }

  slot(dragged: string, offset: number): number {
    const item = this.items.find(({ id }) => id === dragged);
    if (!item) return 0;
    const moved = middle(item) + offset;
    return this.others(dragged).filter((other) => middle(other) < moved).length;
  }

  /** How far another entry moves to open the slot. */
  shift(id: string, dragged: string, slot: number): number {
    const from = this.indexOf(dragged);
    const index = this.indexOf(id);
    if (from < 0 || index < 0 || index === from) return 0;
    const { length } = this.items[from]!;
    if (index > from) return index - 1 < slot ? -length : 0;
    return index >= slot ? length : 0;
  }

  /** The entry before which the dragged one now stands; none at the end. */
  before(dragged: string, slot: number): string | undefined {
    return this.others(dragged)[slot]?.id;
  }

  /** The entry after which the dragged one now stands; none at the start. */
  after(dragged: string, slot: number): string | undefined {
    return this.others(dragged)[slot - 1]?.id;
  }

  isOwnPlace(dragged: string, slot: number): boolean {
    return this.indexOf(dragged) === slot;
  }

  private indexOf(id: string): number {
    return this.items.findIndex((item) => item.id === id);
  }

  private others(dragged: string): ReorderItem[] {
    return this.items.filter(({ id }) => id !== dragged);
  }
}
