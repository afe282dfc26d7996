/** Lets so many in at once; the others wait in their order. */
export class Gate {
  private free: number;
  private readonly waiting: (() => void)[] = [];

  constructor(places: number) {
    this.free = places;
  }

  /** Resolves to what is called on leaving. */
  async enter(): Promise<() => void> {
    if (this.free > 0) this.free--;
    else await new Promise<void>((resolve) => this.waiting.push(resolve));
    let inside = true;
    return () => {
      if (!inside) return;
      inside = false;
      const next = this.waiting.shift();
      if (next) next();
      else this.free++;
    };
  }

  async pass<T>(run: () => Promise<T>): Promise<T> {
    const leave = await this.enter();
    try {
      return await run();
    } finally {
      leave();
    }
  }
}

/** One at a time for each key. */
export class Turns {
  private readonly gates = new Map<string, { gate: Gate; users: number }>();

  async take<T>(key: string, run: () => Promise<T>): Promise<T> {
    const turn = this.gates.get(key) ?? { gate: new Gate(1), users: 0 };
    this.gates.set(key, turn);
    turn.users++;
    try {
      return await turn.gate.pass(run);
    } finally {
      if (--turn.users === 0) this.gates.delete(key);
    }
  }
}
