// What the engine and the main process tell the person, in the window's language.
import { failureText } from '../../shared/failure-text.ts';
import type { EngineReply, ErrorRecord } from '../../shared/protocol.ts';
import { report } from '../../shared/report.ts';
import { inWords, type Said } from '../../shared/said.ts';
import { ProtocolError } from '../../shared/validate.ts';
import { t } from './i18n.ts';

export const saidText = (said: Said): string => inWords(said, t);

/** The same failure, in the window's language. */
export const readableError = (error: ErrorRecord): ErrorRecord => ({ ...error, msg: failureText(error, t) });

/** The same answer, its refusal in the window's language. */
export const readable = (reply: EngineReply): EngineReply =>
  'err' in reply ? { err: readableError(reply.err) } : reply;

/** Why something did not work. What the system or another program has said stays in its words. */
export function reasonText(error: unknown): string {
  if (error instanceof ProtocolError) return failureText({ code: 'unreadable', msg: error.message }, t);
  return error instanceof Error ? error.message : String(error);
}

/** What the engine answered, as `parse` reads it. An answer that does not read is a failure like any other. */
export function parsed<T>(reply: EngineReply, parse: (answer: unknown) => T): EngineReply<T> {
  if ('err' in reply) return reply;
  try {
    return { ok: parse(reply.ok) };
  } catch (error) {
    if (!(error instanceof ProtocolError)) throw error;
    report(error);
    return { err: { code: 'unreadable', msg: reasonText(error) } };
  }
}

/** Why a change did not come about. */
export function changeFailure({ code, msg }: ErrorRecord): string {
  if (code === 'lost') return t('Sem conexão com o motor: a mudança foi desfeita.');
  return code === 'timeout' || code === 'unreadable' ? msg : t('O motor recusou a mudança: %@', msg);
}

/** For what the person has written or drawn, which is not lost. */
export const fullText = (): string =>
  t('O disco está cheio. O que você fez aqui será guardado assim que houver espaço.');
