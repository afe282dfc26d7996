// A page that did not come: the card says why, and loads it once it can come. Whoever starts a server again, or mends the login
// to its machine, finds the page there.
import type { Said } from '../../shared/said.ts';
import type { Failure } from './failure.ts';

const FIRST_LOOK_MS = 1000;
const LONGEST_LOOK_MS = 4000;

export interface MissingPageHost {
  ask(error: string): Promise<Failure>;
  isShown(): boolean;
  say(why: Said): void;
  load(): void;
}

export class MissingPage {
  private readonly host: MissingPageHost;
  /** Rises with whatever ends the waiting. */
  private turn = 0;
  private hasTried = false;
  private goOn: (() => void) | null = null;

  constructor(host: MissingPageHost) {
    this.host = host;
  }

  /** `error`: in the browser's words. */
  async follow(error: string): Promise<void> {
    const turn = ++this.turn;
    const { host } = this;
    for (let wait = FIRST_LOOK_MS; ; wait = Math.min(2 * wait, LONGEST_LOOK_MS)) {
      const { why, comes } = await host.ask(error);
      if (turn !== this.turn) return;
      if (comes && !this.hasTried) {
        this.hasTried = true;
        return host.load();
      }
      host.say(why);
      if (comes !== false) return;
      await new Promise((resolve) => setTimeout(resolve, wait));
      if (!host.isShown()) await new Promise<void>((resolve) => (this.goOn = resolve));
      if (turn !== this.turn) return;
    }
  }

  /** Nobody waits for a page out of view. */
  seen(): void {
    this.goOn?.();
    this.goOn = null;
  }

  /** Another page is on its way. `isOver`: it has come, or the person wants one. */
  end(isOver = true): void {
    this.turn++;
    if (isOver) this.hasTried = false;
  }
}
