// How many sessions run on each machine. They are counted again after whatever may have changed their number; a server
// is never connected for it.
import { setTimeout as pause } from 'node:timers/promises';
import { report } from '../../shared/report.ts';
import type { SessionCount } from '../../shared/machine-records.ts';
import { machineKey } from '../../shared/target.ts';
import type { StateEvent } from '../state-event.ts';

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
  private readonly event: StateEvent;
  private readonly last = new Map<string, number>();
  private timer: NodeJS.Timeout | undefined;

  constructor(places: () => readonly CountedPlace[], event: StateEvent) {
    this.places = places;
    this.event = event;
  }

  /** `again`: a client that has just come knows no counts yet. */
  refresh(again = false): void {
    if (again) this.event.forget();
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
        const key = machineKey(target);
        const silence = pause(PATIENCE_MS, null, { ref: false });
        const count = await Promise.race([place.count().catch(() => null), silence]);
        if (count !== null) this.last.set(key, count);
        return { target, count: count ?? this.last.get(key) ?? 0, ...(!tmux && { tmux }) };
      }),
    );
    this.event.tell({ targets });
  }
}
