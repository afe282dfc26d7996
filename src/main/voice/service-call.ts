// A single question to the speech service, and what its refusals mean.
import { fieldsOf } from '../../shared/validate.ts';
import type { ServiceFailure } from '../../shared/voice/live.ts';
import type { GeminiError } from '../../shared/voice/polish.ts';
import { TIMED_OUT } from './live-session.ts';

/** Of an answer that is not in the service's own form. */
const SHOWN_BYTES = 300;

/** Carries what went wrong to whoever asked. */
export class CallFailed extends Error {
  readonly failure: GeminiError;

  constructor(failure: GeminiError) {
    super('message' in failure ? failure.message : failure.kind);
    this.failure = failure;
  }
}

export function failureOf(error: unknown): GeminiError {
  if (error instanceof CallFailed) return error.failure;
  return { kind: 'network', message: error instanceof Error ? error.message : String(error) };
}

export function jsonOf(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

export function apiError(status: number, body: Buffer): ServiceFailure {
  const error = fieldsOf(fieldsOf(jsonOf(body.toString())).error);
  const message = typeof error.message === 'string' ? error.message : body.subarray(0, SHOWN_BYTES).toString();
  const state = typeof error.status === 'string' ? error.status.toUpperCase() : '';
  const refused = status === 401 || state === 'UNAUTHENTICATED' || (status === 403 && state === 'PERMISSION_DENIED');
  if (refused || /api[ _]key/i.test(message)) return { kind: 'invalidKey', message };
  if (status === 429 || state === 'RESOURCE_EXHAUSTED') return { kind: 'quota', message };
  return { kind: 'rejected', message };
}

/** The limit holds for the whole exchange, with the reading of the answer. Anything but a success is a `CallFailed`. */
export async function call(address: string, request: RequestInit, limit: number): Promise<string> {
  let status: number;
  let body: Buffer;
  try {
    const answer = await fetch(address, { ...request, signal: AbortSignal.timeout(limit) });
    status = answer.status;
    body = Buffer.from(await answer.arrayBuffer());
  } catch (error) {
    const { name, message, cause } = error as Error;
    const why = cause instanceof Error && cause.message ? cause.message : message; // the client hides it one level down
    throw new CallFailed({ kind: 'network', message: name === 'TimeoutError' ? TIMED_OUT : why });
  }
  if (status < 200 || status > 299) throw new CallFailed(apiError(status, body));
  return body.toString();
}
