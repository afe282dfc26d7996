// JSON-RPC as Codex's server speaks it: one message on each line, in both directions.
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { someText } from '../loose.ts';
import { OpenQuestions } from '../open-questions.ts';

/**
 * The time limit handed over with each question that ask opens.
 */
const PATIENCE_MS = 60_000;

export interface RpcEvents {
  told(method: string, params: Fields): void;
  asked(id: string | number, method: string, params: Fields): void;
}

export class Rpc {
  private readonly send: (record: unknown) => void;
  private readonly events: RpcEvents;
  private readonly open = new OpenQuestions();
  private last = 0;

  constructor(send: (record: unknown) => void, events: RpcEvents) {
    this.send = send;
    this.events = events;
  }

  /** Fails when the agent refuses or does not answer. */
  ask(method: string, params: Fields = {}): Promise<Fields> {
    // Ids count up from 1 within this connection; the reply carries the same id, by which heard
    // finds the promise to settle.
    const id = ++this.last;
    this.send({ id, method, params });
    return this.open.open(id, PATIENCE_MS);
  }

  tell(method: string): void {
    this.send({ method });
  }

  /**
   * Must carry the id that came with asked, since the server matches replies by it.
   */
  answer(id: string | number, result: Fields): void {
    this.send({ id, result });
  }

  refuse(id: string | number): void {
    // JSON-RPC's code for a method that is not found.
    this.send({ id, error: { code: -32601, message: 'not supported' } });
  }

  heard({ id, method, params, result, error }: Fields): void {
    // No method means a reply to ask. A method with an id is a request that waits for answer or
    // refuse; a method alone is a notice. The id is tested by type, so 0 counts as one.
    if (typeof method !== 'string') {
      if (error === undefined) this.open.answer(id, fieldsOf(result));
      else this.open.fail(id, someText(fieldsOf(error).message));
    } else if (typeof id === 'string' || typeof id === 'number') this.events.asked(id, method, fieldsOf(params));
    else this.events.told(method, fieldsOf(params));
  }

  close(): void {
    this.open.close();
  }
}
