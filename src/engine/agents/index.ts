export { Accounts } from './accounts.ts';
export { AgentStarts } from './agent-starts.ts';
export { CardConversations } from './card-conversations.ts';
export { Conversations } from './conversations.ts';
