// What the engine and the main process tell the person, in the window's language.
import { failureText } from '../../shared/failure-text.ts';
import type { EngineReply, ErrorRecord } from '../../shared/protocol.ts';
import { inWords, type Said } from '../../shared/said.ts';
import { t } from './i18n.ts';

export const saidText = (said: Said): string => inWords(said, t);

/** The same failure, in the window's language. */
export const readableError = (error: ErrorRecord): ErrorRecord => ({ ...error, msg: failureText(error, t) });

/** The same answer, its refusal in the window's language. */
export const readable = (reply: EngineReply): EngineReply =>
  'err' in reply ? { err: readableError(reply.err) } : reply;

/** Why a change did not come about. */
export function changeFailure({ code, msg }: ErrorRecord): string {
  if (code === 'lost') return t('Sem conexão com o motor: a mudança foi desfeita.');
  return code === 'timeout' ? msg : t('O motor recusou a mudança: %@', msg);
}
