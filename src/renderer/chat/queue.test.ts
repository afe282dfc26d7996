/*
 * Pushes calls before and after markReady and checks which of them are delivered, and in what
 * order.
 */
import { expect, test } from 'vitest';
import type { ChatFn } from '../../shared/chat.ts';
import { CallQueue } from './queue.ts';

test('calls wait for the page, and newer ones take the place of those they make worthless', () => {
  const sent: string[] = [];
  const queue = new CallQueue(({ fn, arg }) => sent.push(`${fn} ${String(arg)}`));
  // Each call carries its index: reset 4 drops updates 0 and 2, connection 6 drops connection 1,
  // and both drafts stay because no call replaces a draft.
  const calls: ChatFn[] = ['update', 'connection', 'update', 'draft', 'reset', 'update', 'connection', 'draft'];
  calls.forEach((fn, arg) => queue.push({ fn, arg }));
  expect(sent).toEqual([]);
  queue.markReady();
  queue.push({ fn: 'update', arg: 8 });
  expect(sent).toEqual(['draft 3', 'reset 4', 'update 5', 'connection 6', 'draft 7', 'update 8']);
  expect(queue.dropped).toBe(3);
});
