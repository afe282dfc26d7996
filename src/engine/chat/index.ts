export { chatAgent } from './chat-agents.ts';
export { Chats } from './chats.ts';
