/*
 * Drives a `PageState` without its timer: `show` collects each payload in `told`, and `flush`
 * sends the changes at once.
 */
import { expect, test } from 'vitest';
import type { ChatPayload, UserItem } from '../../shared/chat.ts';
import { encodeJSON } from '../../shared/frames.ts';
import { PageState } from './page-state.ts';

test('messages with pictures that waited together arrive, however large they are', () => {
  const page = new PageState(String, () => {});
  const told: ChatPayload[] = [];
  page.show((_, payload) => told.push(payload));
  // Five of these make 20,000,000 characters, so `flush` gives each item with pictures an update
  // of its own.
  const images = [{ type: 'image/png', data: 'x'.repeat(4_000_000) }];
  const items = ['a', 'b', 'c', 'd', 'e'].map((id): UserItem => ({ kind: 'user', id, text: id, images }));
  for (const item of items) page.put(item);
  page.flush();
  for (const payload of told) encodeJSON(payload);
  expect(told.flatMap((payload) => payload.items ?? []).map(({ id }) => id)).toEqual(['a', 'b', 'c', 'd', 'e']);
});

test('an answer that is broken off keeps its words, and one without any goes', () => {
  const page = new PageState(String, () => {});
  const told: ChatPayload[] = [];
  page.show((_, payload) => told.push(payload));
  for (const id of ['a', 'b']) page.put({ kind: 'text', id, html: '', source: '', text: '', streaming: true });
  page.write('a', 'Vou');
  // Empties the gathered changes, so the last update holds what `settle` did and nothing from
  // before.
  page.flush();
  // Both texts are put again with `streaming` false. The one without words leaves the
  // conversation, which makes it a removed item.
  page.settle();
  page.flush();
  expect(told.at(-1)).toMatchObject({ removed: ['b'], items: [{ id: 'a', source: 'Vou', streaming: false }] });
});
