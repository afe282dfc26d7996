/*
 * Plays a lost connection by hand: an outbox whose agent rests hands over a message, fails it, and
 * then looks for it twice in a growing record.
 */
import { expect, test } from 'vitest';
import type { ChatUnread } from '../../shared/chat-messages.ts';
import { Conversation } from './conversation.ts';
import { Outbox } from './outbox.ts';
import { PageState } from './page-state.ts';

const said = (id: string, text: string) => ({ kind: 'user', id, text, received: true }) as const;

test('a message that the record of an agent shows is not offered again, whatever its id there', () => {
  const page = new PageState(String, () => {});
  let kept: readonly ChatUnread[] = [];
  const outbox = new Outbox(page, {
    agent: () => 'resting',
    give: () => {},
    interrupt: () => {},
    keep: (unread) => (kept = unread),
  });
  page.put(said('first', 'ok'));
  outbox.add('ok', [], false);
  // The page has one received message, so the failed one gets place 1.
  outbox.fail();
  const record = new Conversation();
  record.put(said('1', 'ok'));
  outbox.found(record, false);
  expect(kept).toHaveLength(1); // the record has only the one before it
  record.put(said('2', 'ok'));
  // Two read messages are more than place 1, and the newest says "ok" too, so it counts as read.
  outbox.found(record, false);
  expect(kept).toEqual([]);
  expect([...page.conversation.backwards()].map(({ id }) => id)).toEqual(['first']);
});
