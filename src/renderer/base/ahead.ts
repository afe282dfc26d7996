// What the start asks the engine is known before the window is built: so the questions go out first, and the answers come
// meanwhile. Each is used once. When the engine tells something before that, it is asked again, since it may answer
// otherwise by then.
import type { EngineReply } from '../../shared/protocol.ts';
import { native } from './native.ts';

const answers = new Map<string, Promise<EngineReply>>();
const questionOf = (method: string, params: unknown): string => method + JSON.stringify(params);

export function askAhead(questions: readonly (readonly [method: string, params: unknown])[]): void {
  const { onEvent, onStatus, request } = native();
  for (const [method, params] of questions) answers.set(questionOf(method, params), request(method, params));
  for (const hear of [onEvent, onStatus]) hear(() => answers.clear());
}

/** Null when it was not asked ahead. */
export function answeredAhead(method: string, params: unknown): Promise<EngineReply> | null {
  if (answers.size === 0) return null;
  const question = questionOf(method, params);
  const answer = answers.get(question);
  answers.delete(question);
  // The engine may not have been there yet.
  return answer?.then((reply) => ('ok' in reply ? reply : native().request(method, params))) ?? null;
}
