// Messages to many chats, which the person has agreed to. They go out one by one, with pauses as a person makes them, until
// all have been tried or somebody stops them.
import { randomUUID } from 'node:crypto';
import type { SendingJob } from '../../shared/messenger.ts';
import type { Events } from '../method.ts';
import type { Letter } from './batch.ts';

export interface Errand {
  readonly workspace: string;
  /** The card of the web page. */
  readonly node: string;
  readonly asker: string;
  readonly letters: readonly Letter[];
  /** Resolves when the next letter may go, fails when no more may. `first`: it follows no other. */
  turn(signal: AbortSignal, first: boolean): Promise<void>;
  /** Fails when it did not go out. */
  send(letter: Letter, signal: AbortSignal): Promise<void>;
}

interface Running {
  job: SendingJob;
  readonly stop: AbortController;
}

export class SendingJobs {
  private readonly events: Events;
  private readonly running = new Map<string, Running>();

  constructor(events: Events) {
    this.events = events;
  }

  get all(): SendingJob[] {
    return [...this.running.values()].map(({ job }) => job);
  }

  cancel(id: string): void {
    this.running.get(id)?.stop.abort();
  }

  /** Resolves when it has ended. */
  async run({ letters, turn, send, ...about }: Errand): Promise<void> {
    const id = randomUUID();
    const total = letters.length;
    const one: Running = {
      job: { id, ...about, total, sent: 0, failed: 0, state: 'running' },
      stop: new AbortController(),
    };
    const tell = (news: Partial<SendingJob>): void => {
      one.job = { ...one.job, ...news };
      this.events.send('whatsapp.job', one.job);
    };
    const { signal } = one.stop;
    this.running.set(id, one);
    tell({});
    try {
      for (const [index, letter] of letters.entries()) {
        await turn(signal, index === 0);
        const went = await send(letter, signal).then(
          () => true,
          () => false,
        );
        tell(went ? { sent: one.job.sent + 1 } : { failed: one.job.failed + 1 });
      }
      tell({ state: 'done' });
    } catch {
      tell({ state: 'stopped' });
    } finally {
      this.running.delete(id);
    }
  }
}
