/** A part of the window that holds work which goes with the page. */
export interface WorkKeeper {
  /** Things with unsaved edits. */
  count?(): number;
  /** Lets the person save or discard them, or those of the given cards. False: cancelled, or a save failed. */
  settle?(cards?: readonly string[]): Promise<boolean>;
  /** Saves without a question what can be saved so. */
  flush?(): Promise<void>;
}

const FLUSH_MS = 1500;

/** Everything that must be settled before the page goes. The main process asks the same before it quits. */
export class UnsavedWork {
  private readonly keepers: WorkKeeper[] = [];

  add(keeper: WorkKeeper): void {
    this.keepers.push(keeper);
  }

  count(): number {
    return this.keepers.reduce((sum, keeper) => sum + (keeper.count?.() ?? 0), 0);
  }

  async settle(cards?: readonly string[]): Promise<boolean> {
    for (const keeper of this.keepers) if (keeper.settle && !(await keeper.settle(cards))) return false;
    return true;
  }

  async flush(): Promise<void> {
    await Promise.allSettled(this.keepers.map((keeper) => keeper.flush?.()));
  }

  /** False when the page must stay. */
  async readyToLeave(): Promise<boolean> {
    if (!(await this.settle())) return false;
    await Promise.race([this.flush(), new Promise((late) => setTimeout(late, FLUSH_MS))]);
    return true;
  }

  /** What the main process calls in the page. */
  publish(): void {
    Object.assign(window, {
      __kestUnsaved: () => this.count(),
      __kestSettleUnsaved: () => this.settle(),
      __kestFlushDraws: () => this.flush(),
    });
  }
}
