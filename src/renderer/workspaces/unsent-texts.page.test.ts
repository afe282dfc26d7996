/*
 * Plays two pages in turn: one instance keeps the text being written on its board, and a second
 * one without boards sends what was kept into a fresh store.
 */
import { expect, test, vi } from 'vitest';
import type { Intent } from '../../shared/intents.ts';
import type { WorkspaceStore } from './store.ts';
import { UnsentTexts } from './unsent-texts.ts';

const storeWith = (text: string) => {
  const intent = vi.fn();
  const view = { nodes: [{ id: 'a', text: { text } }] };
  return { id: 'w', view, unsent: [], intent } as unknown as WorkspaceStore & { intent: typeof intent };
};

const ends: [what: string, text: string, sent: string[]][] = [
  ['in the middle of a text goes on with it', 'antes', ['ant']],
  ['right after a text was finished leaves that as it is', 'antes e depois', []],
];

test.each(ends)('a window that was killed %s', async (_what, text, sent) => {
  const writing = { kind: 'setText', node: 'a', text: 'ant' } as Intent;
  // Kept as 'ant' over 'antes'. A node that reads 'antes e depois' by then no longer matches, so
  // nothing is sent.
  await new UnsentTexts({ boards: new Map([['w', { store: storeWith('antes'), writing }]]) }).keep();
  const store = storeWith(text);
  await new UnsentTexts({ boards: new Map() }).send(store);
  expect(store.intent.mock.calls.map(([intent]) => (intent as { text: string }).text)).toEqual(sent);
});
