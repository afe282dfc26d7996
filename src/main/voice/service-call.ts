// A single question to the speech service, and what its refusals mean.
import { request as plainRequest } from 'node:http';
import { request as secureRequest } from 'node:https';
import { buffer } from 'node:stream/consumers';
import { reasonOf } from '../../shared/protocol.ts';
import { say } from '../../shared/said.ts';
import { fieldsOf } from '../../shared/validate.ts';
import type { ServiceFailure } from '../../shared/voice/live.ts';
import type { GeminiError } from '../../shared/voice/polish.ts';
import { wayTo } from '../way.ts';

export const TIMED_OUT = say('A solicitação expirou.');

/** Of an answer that is not in the service's own form. */
const SHOWN_BYTES = 300;

/** Carries what went wrong to whoever asked. */
export class CallFailed extends Error {
  readonly failure: GeminiError;

  constructor(failure: GeminiError) {
    // The Error's own message is just the kind, such as 'quota'; the details are in `failure`.
    super(failure.kind);
    this.failure = failure;
  }
}

/**
 * An error that no CallFailed carries counts as a network failure, so callers can sort by kind
 * whatever was thrown.
 */
export function failureOf(error: unknown): GeminiError {
  if (error instanceof CallFailed) return error.failure;
  return { kind: 'network', message: reasonOf(error) };
}

export function jsonOf(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // The same value as for the JSON text "null", so callers cannot tell the two apart; they read
    // fields from it and find none.
    return null;
  }
}

export function apiError(status: number, body: Buffer): ServiceFailure {
  const error = fieldsOf(fieldsOf(jsonOf(body.toString())).error);
  // The cut is made in bytes before decoding, so it can split a character, which then ends the
  // text as U+FFFD.
  const message = typeof error.message === 'string' ? error.message : body.subarray(0, SHOWN_BYTES).toString();
  const state = typeof error.status === 'string' ? error.status.toUpperCase() : '';
  // A 403 on its own is not proof of a bad key; it needs the matching state as well.
  const refused = status === 401 || state === 'UNAUTHENTICATED' || (status === 403 && state === 'PERMISSION_DENIED');
  // Some refusals of a key come as a plain 400 and show it only in the message, such as "API key
  // expired".
  if (refused || /api[ _]key/i.test(message)) return { kind: 'invalidKey', message };
  if (status === 429 || state === 'RESOURCE_EXHAUSTED') return { kind: 'quota', message };
  return { kind: 'rejected', message };
}

export interface Question {
  method?: 'POST';
  headers: Readonly<Record<string, string>>;
  body?: string;
}

/** The limit holds for the whole exchange, with the reading of the answer. Anything but a success is a `CallFailed`. */
export async function call(address: string, question: Question, limit: number): Promise<string> {
  const signal = AbortSignal.timeout(limit);
  const { status, body } = await exchange(address, question, signal).catch((error: Error) => {
    // A timeout arrives as an error like any other, and only the signal tells it from, say, a
    // refused connection.
    throw new CallFailed({ kind: 'network', message: signal.aborted ? TIMED_OUT : reasonOf(error) });
  });
  // Node's request does not follow redirects, so a 3xx ends here as a failure too.
  if (status < 200 || status > 299) throw new CallFailed(apiError(status, body));
  return body.toString();
}

function exchange(address: string, { body, ...options }: Question, signal: AbortSignal) {
  return new Promise<{ status: number; body: Buffer }>((resolve, reject) => {
    const request = address.startsWith('https:') ? secureRequest : plainRequest;
    // The options from wayTo are spread after those of the question and win where both set the
    // same field. Without a method, Node asks with GET.
    const asked = request(address, { ...options, ...wayTo(address), signal }, (answer) => {
      // A missing status becomes 0, which `call` treats as a failure.
      buffer(answer).then((whole) => resolve({ status: answer.statusCode ?? 0, body: whole }), reject);
    });
    asked.on('error', reject);
    // Needed even without a body, as Node does not finish a request until it is ended.
    asked.end(body);
  });
}
