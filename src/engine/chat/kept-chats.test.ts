/*
 * Fills an in-memory database to its limit, lets the chat's stores write to it, then gives it room
 * and checks that the waiting writes arrive.
 */
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { CardConversations } from '../agents/card-conversations.ts';
import { KeptChats } from './kept-chats.ts';
import { LeftAgents } from './left-agents.ts';

test('a full disk stops no chat, and what was noted meanwhile is kept once there is room', async () => {
  const db = new Database(':memory:');
  const [chats, agents, conversations] = [new KeptChats(db), new LeftAgents(db), new CardConversations(db)];
  // With the limit at the pages already in use, a write that needs one more page fails as on a
  // full disk.
  db.pragma(`max_page_count = ${db.pragma('page_count', { simple: true })}`);
  const unread = [{ text: 'olá'.repeat(5000), images: [] }];
  chats.keepUnread('card', unread);
  const cards = Array.from({ length: 200 }, (_, at) => `${at}-${'x'.repeat(100)}`); // more than one page holds
  for (const card of cards) agents.works(card, true);
  const begun = { agent: 'claude', account: null, conversation: 'x'.repeat(5000) } as const;
  conversations.set('card', begun);
  expect(conversations.get('card')).toEqual(begun);
  // No row yet: the unread messages wait in memory.
  expect(db.prepare('select count(*) from card_sent').pluck().get()).toBe(0);

  db.pragma('max_page_count = 10000');
  chats.write();
  // The new `KeptChats` moves them to `lost` as it is built, so `takeLost` finds them.
  expect(new KeptChats(db).takeLost('card')).toEqual(unread);
  expect(await agents.end(cards.at(-1)!)).toBe(true);
});
