export { Chats } from './chats.ts';
