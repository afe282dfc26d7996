export { chatAgent } from './chat-agents.ts';
export { Chats } from './chats.ts';
export { KeptChats } from './kept-chats.ts';
export { LeftAgents } from './left-agents.ts';
