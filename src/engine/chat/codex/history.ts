// A conversation as Codex tells it again when it is taken up.
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import { Conversation } from '../conversation.ts';
import { records, text } from '../loose.ts';
import { AGENT, under, type Speaker } from '../speaker.ts';
import { codexItem, commandsIn } from './items.ts';
import type { Rpc } from './rpc.ts';
import { CodexSubagents } from './subagents.ts';

/**
 * Walks the thread depth first: the thread of a started subagent is fetched and replayed to its
 * end before the next item of the parent is looked at.
 */
export async function conversationOf(thread: Fields, rpc: Rpc): Promise<Conversation> {
  const conversation = new Conversation();
  const subagents = new CodexSubagents(conversation);

  /** With what each subagent did, below its row. */
  const replay = async ({ id, turns }: Fields, speaker: Speaker): Promise<void> => {
    for (const turn of records(turns)) {
      for (const item of records(turn.items)) {
        if (item.type === 'subAgentActivity') subagents.heard(item, speaker);
        // The row must exist by now: heard has just put it under this item's id, and the nested
        // replay passes the same id on as its speaker.
        if (item.type === 'subAgentActivity' && item.kind === 'started') {
          const asked = rpc.ask('thread/read', { threadId: item.agentThreadId, includeTurns: true });
          const told = await asked.catch(() => ({}) as Fields); // its row stands without them
          await replay(fieldsOf(told.thread), text(item.id));
        }
        if (speaker === AGENT) for (const ran of commandsIn(item)) conversation.put(ran);
        const known = codexItem(item);
        // In a subagent's thread, user items are skipped, so only the main thread shows messages
        // of the person.
        if (known && (speaker === AGENT || known.kind !== 'user')) conversation.put({ ...known, ...under(speaker) });
        // Each text replaces the one before, so the last is the report when a later "completed"
        // ends the subagent.
        if (known?.kind === 'text') subagents.said(id, known.source);
      }
      const failure = text(fieldsOf(turn.error).message);
      if (failure && speaker === AGENT && turn.status === 'failed')
        conversation.put({ kind: 'notice', id: `${text(turn.id)}:error`, level: 'error', text: failure });
    }
  };

  await replay(thread, AGENT);
  return conversation;
}
