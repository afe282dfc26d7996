// What agents ask of cards whose content lives in the window. The window gets each request as an event, and answers it once.
import { randomUUID } from 'node:crypto';
import { EngineError } from '../shared/protocol.ts';
import type { Said } from '../shared/said.ts';
import type { Events } from './method.ts';

export interface WindowCallsOptions {
  readonly events: Events;
  /** The event's name. */
  readonly event: string;
  /** What the cards are called. */
  readonly subject: string;
  /** In milliseconds. */
  readonly patience: number;
}

export interface WindowCall {
  readonly workspace: string;
  readonly node: string;
  readonly op: string;
  readonly args: object;
  /** How a drawing looks. */
  readonly look?: string;
  /** The agent may do it on the messenger's page too. */
  readonly cleared?: boolean;
}

interface Waiting {
  answer(value: unknown): void;
  fail(error: Error): void;
}

export class WindowCalls {
  private readonly options: WindowCallsOptions;
  /** The engine has one client at a time, so no second window can want them. */
  private isHosted = false;
  private readonly waiting = new Map<string, Waiting>();

  constructor(options: WindowCallsOptions) {
    this.options = options;
  }

  /** Somebody answers. */
  get isThere(): boolean {
    return this.isHosted;
  }

  host(): void {
    this.isHosted = true;
  }

  clientGone(): void {
    this.isHosted = false;
    for (const { fail } of [...this.waiting.values()]) fail(new Error('the window of Kestrun was closed'));
  }

  /** An answer that comes too late is for nobody. */
  reply(id: string, answer: unknown, problem?: string | Said): void {
    const call = this.waiting.get(id);
    if (problem === undefined) call?.answer(answer);
    else call?.fail(new EngineError('failed', problem));
  }

  async ask(call: WindowCall, signal: AbortSignal): Promise<unknown> {
    const { events, event, subject, patience } = this.options;
    if (!this.isHosted) {
      throw new Error(`${subject} work only while the window of Kestrun is open: ask the person to open it`);
    }
    signal.throwIfAborted();
    const id = randomUUID();
    const answered = new Promise<unknown>((answer, fail) => this.waiting.set(id, { answer, fail }));
    const giveUp = (why: string) => (): void => this.waiting.get(id)?.fail(new Error(why));
    const stopped = giveUp('stopped');
    const timer = setTimeout(giveUp(`no answer within ${patience / 1000} seconds`), patience);
    signal.addEventListener('abort', stopped);
    events.send(event, { id, ...call });
    try {
      return await answered;
    } finally {
      clearTimeout(timer);
      signal.removeEventListener('abort', stopped);
      this.waiting.delete(id);
    }
  }
}
