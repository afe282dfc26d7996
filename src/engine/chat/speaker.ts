/**
 * Who speaks in a conversation: the agent itself (null), or one of its subagents, named by the item under which its steps
 * stand. Only the agent itself begins and ends turns; requests outlive them, since a subagent may ask later.
 */
export type Speaker = string | null;

export const AGENT: Speaker = null;

/** Where a speaker's items stand. */
export const under = (speaker: Speaker): { parent?: string } => (speaker === AGENT ? {} : { parent: speaker });
