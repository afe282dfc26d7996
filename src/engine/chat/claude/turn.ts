// The turn of Claude Code: whether it works, and what is over when it ends.
import { randomUUID } from 'node:crypto';
import type { ResultStats } from '../../../shared/chat.ts';
import type { ServiceFault } from '../../../shared/chat-status.ts';
import type { Fields } from '../../../shared/validate.ts';
import type { DriverEvents, TurnEnd } from '../driver.ts';
import type { PageState } from '../page-state.ts';
import { turnCost } from './info.ts';

const STOP_MS = 10_000;

export class ClaudeTurn {
  /** It has been given something, and has not begun with it. */
  given = false;
  /** The person asked for the summary that is being made. */
  ordered = false;
  /** What the agent's last message tells of its service. */
  fault: ServiceFault | undefined;
  private readonly page: PageState;
  private readonly events: DriverEvents;
  private readonly settle: () => void;
  private busy = false;
  /** Asks the agent to stop, from the person's wish until it has ended. */
  private stop: (() => void) | null = null;
  private stopping: NodeJS.Timeout | undefined;

  /** `settle` ends what is open in the conversation. */
  constructor(page: PageState, events: DriverEvents, settle: () => void) {
    this.page = page;
    this.events = events;
    this.settle = settle;
  }

  /** It also wakes by itself, when something in the background has ended. */
  work(): void {
    if (this.busy) return;
    this.busy = true;
    this.given = false;
    this.events.turnBegan();
    this.stop?.(); // what had not begun when it was asked goes on all the same
  }

  /** The person wants it to stop, and it has not ended yet. */
  get isStopping(): boolean {
    return this.stop !== null;
  }

  /** `ask` tells the agent; the time tells whether it has stopped. */
  interrupt(ask: () => void): void {
    if (!(this.busy || this.given) || this.stop) return;
    this.stop = ask;
    ask();
    this.stopping = setTimeout(
      () => this.finish('interrupted', { isError: true, subtype: 'error_during_execution' }),
      STOP_MS,
    );
  }

  /** The agent runs no longer, or is about to end. */
  drop(): void {
    clearTimeout(this.stopping);
  }

  summarizing(isCompacting: boolean): void {
    if (isCompacting) this.work();
    const compacting = { since: Date.now(), beats: 0, automatic: !this.ordered };
    this.page.report({ compacting: isCompacting ? compacting : undefined });
  }

  finished(record: Fields): void {
    if (!this.busy && !this.given) return; // it was given up as silent before
    const { subtype, duration_ms: duration, session_id: session } = record;
    if (typeof session === 'string') this.events.conversation(session);
    const cost = turnCost(record);
    const isError = record.is_error === true;
    const ending = typeof subtype === 'string' ? subtype : 'success';
    this.finish(this.stop ? 'interrupted' : isError ? 'failed' : 'done', {
      isError,
      subtype: isError && ending === 'success' ? 'error' : ending, // so it tells of a service that refused
      ...(isError && this.fault && { fault: this.fault }),
      ...(typeof duration === 'number' && { durationMs: duration }),
      ...(cost !== undefined && { costUSD: cost }),
    });
  }

  private finish(how: TurnEnd, stats: ResultStats): void {
    clearTimeout(this.stopping);
    this.stop = null;
    this.ordered = false;
    this.busy = false;
    this.given = false;
    this.fault = undefined;
    this.settle();
    this.page.report({ compacting: undefined });
    // after "/clear" there is nothing that could have ended
    if (!this.page.isEmpty) this.page.put({ kind: 'result', id: randomUUID(), stats });
    this.events.turnEnded(how);
  }
}
