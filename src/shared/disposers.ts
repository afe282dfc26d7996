import { attempt } from './report.ts';

export type Disposer = () => void;

/** Things that must be let go together, newest first: later ones lean on earlier ones. */
export class Disposers {
  private readonly owned = new Set<Disposer>();
  private closed = false;

  add(dispose: Disposer): void {
    if (this.closed)
      dispose(); // a late answer may start something after its owner has gone
    else this.owned.add(dispose);
  }

  dispose(): void {
    this.closed = true;
    const newestFirst = [...this.owned].reverse();
    this.owned.clear();
    for (const dispose of newestFirst) attempt(dispose);
  }
}
