// Another build of the program was started while this copy runs, for instance after an update of its sources. It waits, and
// takes this copy's place when the person agrees in the window.
import type { Successor } from '../shell/index.ts';
import type { Quit } from './quit.ts';

export interface NewBuildHost {
  readonly quit: Pick<Quit, 'mayQuit' | 'now'>;
  /** Asks the person in the window, or takes the question back. */
  offer(waits: boolean): void;
}

export class NewBuild {
  private readonly host: NewBuildHost;
  private next: Successor | null = null;

  constructor(host: NewBuildHost) {
    this.host = host;
  }

  /** The latest one counts. */
  started(next: Successor): void {
    const before = this.next;
    this.next = next;
    before?.leave();
    next.onGone = () => {
      if (this.next !== next) return;
      this.next = null;
      this.host.offer(false);
    };
    this.host.offer(true);
  }

  async answer(agreed: boolean): Promise<void> {
    const { next } = this;
    if (!next) return;
    if (agreed && (await this.host.quit.mayQuit())) {
      next.follow();
      return this.host.quit.now();
    }
    this.next = null;
    next.leave();
  }
}
