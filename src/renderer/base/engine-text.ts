import { sentenceText } from '../../shared/engine-sentences.ts';
import type { EngineReply, ErrorRecord, Said } from '../../shared/protocol.ts';
import { t } from './i18n.ts';

/** What the engine said, in the window's language. */
export const engineText = (message: string): string => sentenceText(message, t);

export const saidText = ({ text, values }: Said): string => t(text, ...values);

/** The same failure, in the window's language. */
export const readableError = (error: ErrorRecord): ErrorRecord => ({
  ...error,
  msg: error.said ? saidText(error.said) : engineText(error.msg),
});

/** The same answer, its refusal in the window's language. */
export const readable = (reply: EngineReply): EngineReply =>
  'err' in reply ? { err: readableError(reply.err) } : reply;
