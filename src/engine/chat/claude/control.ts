// The requests that this program and Claude Code make of each other beside the conversation.
import { randomUUID } from 'node:crypto';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { someText } from '../loose.ts';
import { OpenQuestions } from '../open-questions.ts';

const PATIENCE_MS = 30_000;

export class Control {
  private readonly send: (record: unknown) => void;
  private readonly open = new OpenQuestions();

  constructor(send: (record: unknown) => void) {
    this.send = send;
  }

  /** Fails when the agent refuses, does not know the request, or does not answer. */
  ask(subtype: string, fields: Fields = {}, patience = PATIENCE_MS): Promise<Fields> {
    const id = randomUUID();
    this.send({ type: 'control_request', request_id: id, request: { subtype, ...fields } });
    return this.open.open(id, patience);
  }

  heard({ response }: Fields): void {
    const { subtype, request_id: id, response: answer, error } = fieldsOf(response);
    if (subtype === 'success') this.open.answer(id, fieldsOf(answer));
    else this.open.fail(id, someText(error));
  }

  answer(id: string, response: Fields): void {
    this.send({ type: 'control_response', response: { subtype: 'success', request_id: id, response } });
  }

  refuse(id: string, error: string): void {
    this.send({ type: 'control_response', response: { subtype: 'error', request_id: id, error } });
  }

  close(): void {
    this.open.close();
  }
}
