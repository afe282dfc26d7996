/** Lets so many in at once; the others wait in their order. */
export class Gate {
  private free: number;
  private readonly waiting: (() => void)[] = [];

  constructor(places: number) {
    this.free = places;
  }

  /** Resolves to what is called on leaving. The signal ends the waiting, with its own reason. */
  async enter(signal?: AbortSignal): Promise<() => void> {
    signal?.throwIfAborted();
    if (this.free > 0) this.free--;
    else await this.wait(signal);
    let inside = true;
    return () => {
      if (!inside) return;
      inside = false;
      const next = this.waiting.shift();
      if (next) next();
      else this.free++;
    };
  }

  async pass<T>(run: () => Promise<T>, signal?: AbortSignal): Promise<T> {
    const leave = await this.enter(signal);
    try {
      return await run();
    } finally {
      leave();
    }
  }

  private wait(signal?: AbortSignal): Promise<void> {
    return new Promise((resolve, reject) => {
      const enter = (): void => {
        signal?.removeEventListener('abort', giveUp);
        resolve();
      };
      const giveUp = (): void => {
        this.waiting.splice(this.waiting.indexOf(enter), 1);
        reject(signal!.reason as Error);
      };
      this.waiting.push(enter);
      signal?.addEventListener('abort', giveUp, { once: true });
    });
  }
}

/** One at a time for each key. */
export class Turns {
  private readonly gates = new Map<string, { gate: Gate; users: number }>();

  async take<T>(key: string, run: () => Promise<T>, signal?: AbortSignal): Promise<T> {
    const turn = this.gates.get(key) ?? { gate: new Gate(1), users: 0 };
    this.gates.set(key, turn);
    turn.users++;
    try {
      return await turn.gate.pass(run, signal);
    } finally {
      if (--turn.users === 0) this.gates.delete(key);
    }
  }
}
