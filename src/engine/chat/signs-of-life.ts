// A page that hears nothing of a working agent for a minute takes it for silent, and offers to start it again. Models think for
// longer than that without a word. So the agent is asked something now and then, and whatever comes of it is a sign of life.
import type { PageState } from './page-state.ts';

const ASK_MS = 20_000;
const TELL_MS = 10_000;

export class SignsOfLife {
  private readonly page: PageState;
  private readonly timer: NodeJS.Timeout;
  private last = 0;

  /** `ask`: anything that an agent answers at once, whatever it does. */
  constructor(page: PageState, ask: () => Promise<unknown>) {
    this.page = page;
    this.timer = setInterval(() => {
      if (page.status.busy) ask().catch(() => {}); // that there was none is told by the silence
    }, ASK_MS).unref();
  }

  /** It has said something. */
  heard(): void {
    const { busy, compacting } = this.page.status;
    const now = performance.now();
    if (!busy || now - this.last < TELL_MS) return;
    this.last = now;
    this.page.report(compacting ? { compacting: { ...compacting, beats: compacting.beats + 1 } } : {});
  }

  /** It has ended. */
  stop(): void {
    clearInterval(this.timer);
  }
}
