import { sentenceText } from '../../shared/engine-sentences.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { t } from './i18n.ts';

/** What the engine said, in the window's language. */
export const engineText = (message: string): string => sentenceText(message, t);

/** The same answer, its refusal in the window's language. */
export const readable = (reply: EngineReply): EngineReply =>
  'err' in reply ? { err: { ...reply.err, msg: engineText(reply.err.msg) } } : reply;
