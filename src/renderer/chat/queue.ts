import type { ChatPageCall } from '../../shared/chat.ts';

/** A newer call makes these waiting ones worthless: a reset carries everything that came before it. */
const REPLACES: ReadonlyMap<string, readonly string[]> = new Map([
  ['reset', ['reset', 'update']],
  ['connection', ['connection']],
  ['switchPending', ['switchPending']],
]);

/** Holds the calls of a chat page until it is ready; from then on they go out at once. */
export class CallQueue {
  isReady = false;
  delivered = 0;
  dropped = 0;
  private waiting: ChatPageCall[] = [];
  private readonly deliver: (call: ChatPageCall) => void;

  constructor(deliver: (call: ChatPageCall) => void) {
    this.deliver = deliver;
  }

  get pending(): readonly ChatPageCall[] {
    return this.waiting;
  }

  push(call: ChatPageCall): void {
    if (this.isReady) {
      this.send(call);
      return;
    }
    const replaced = REPLACES.get(call.fn) ?? [];
    const rest = this.waiting.filter(({ fn }) => !replaced.includes(fn));
    this.dropped += this.waiting.length - rest.length;
    this.waiting = [...rest, call];
  }

  /** For good: a page that loads again gets everything anew. */
  markReady(): void {
    this.isReady = true;
    const calls = this.waiting;
    this.waiting = [];
    for (const call of calls) this.send(call);
  }

  private send(call: ChatPageCall): void {
    this.delivered++;
    this.deliver(call);
  }
}
