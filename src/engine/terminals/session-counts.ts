// How many sessions run on each machine. They are counted again after whatever may have changed their number; a server
// is never connected for it.
import { report } from '../../shared/report.ts';
import type { SessionCount } from '../../shared/machine-records.ts';

/** Several cards that open or end together are one change. */
const SETTLE_MS = 300;

/** A server that does not answer keeps its last number, and holds up no other's. */
const PATIENCE_MS = 3000;

/** A machine whose sessions can be counted now. */
export interface CountedPlace {
  readonly target: SessionCount['target'];
  readonly tmux: boolean;
  count(): Promise<number>;
}

export class SessionCounts {
  private readonly places: () => readonly CountedPlace[];
  private readonly send: (targets: readonly SessionCount[]) => void;
  private readonly last = new Map<string, number>();
  private sent = '';
  private timer: NodeJS.Timeout | undefined;

  constructor(places: () => readonly CountedPlace[], send: (targets: readonly SessionCount[]) => void) {
    this.places = places;
    this.send = send;
  }

  /** `again`: a client that has just come knows no counts yet. */
  refresh(again = false): void {
    if (again) this.sent = '';
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      this.tell().catch(report);
    }, SETTLE_MS).unref();
  }

  dispose(): void {
    clearTimeout(this.timer);
  }

  private async tell(): Promise<void> {
    const targets = await Promise.all(
      this.places().map(async ({ target, tmux, ...place }): Promise<SessionCount> => {
        const key = JSON.stringify(target);
        const silence = new Promise<null>((resolve) => setTimeout(resolve, PATIENCE_MS, null).unref());
        const count = await Promise.race([place.count().catch(() => null), silence]);
        if (count !== null) this.last.set(key, count);
        return { target, count: count ?? this.last.get(key) ?? 0, ...(!tmux && { tmux }) };
      }),
    );
    const text = JSON.stringify(targets);
    if (text === this.sent) return;
    this.sent = text;
    this.send(targets);
  }
}
