/*
 * Checks how a Conversation gathers neighbouring steps into groups and hands out a long history in
 * parts. Each test fills a fresh Conversation through put, then reads back a group, asked for by
 * the id of its first member, or the parts from before. The order of the put calls decides what is
 * grouped, so moving a line changes what is tested.
 */
import { expect, test } from 'vitest';
import type { ChatItem } from '../../shared/chat.ts';
import { Conversation } from './conversation.ts';

const tool = (id: string, name: string, input: object, more: Partial<ChatItem> = {}): ChatItem =>
  ({ kind: 'tool', id, tool: { name, input, status: 'done' }, ...more }) as ChatItem;
const text = (id: string): ChatItem => ({ kind: 'text', id, html: id, source: id, text: id });
const nobody = new Set<string>();
const markup = (source: string): string => `<${source}>`;

test('steps in a row become one group, from the second on; a word of the agent ends it', () => {
  const conversation = new Conversation();
  expect(conversation.put(tool('a', 'Read', { file_path: '/x/menu.ts' }))).toEqual(['a']);
  expect(conversation.put({ kind: 'thinking', id: 'b', html: '' })).toEqual(['b']);
  // The second tool makes the group, so put now names the two earlier items as well, whose
  // membership has changed with it.
  expect(conversation.put(tool('c', 'Bash', { command: 'make' }))).toEqual(['a', 'b', 'c']);
  conversation.put({
    ...tool('d', 'Edit', { file_path: '/x/a.ts' }),
    tool: { name: 'Edit', input: {}, status: 'running' },
  } as ChatItem);
  conversation.put(text('e'));
  conversation.put(tool('f', 'Read', {}));
  const group = conversation.groupOf('a', new Set(['d']))!;
  const did = [
    { kind: 'read', count: 1, subject: 'menu.ts' },
    { kind: 'run', count: 1 },
  ];
  // The running edit appears as live and is not yet counted in did; thinking is a member but no
  // deed. The group is waiting because its member d is in the set passed in.
  expect(group).toMatchObject({ members: ['a', 'b', 'c', 'd'], did, live: { kind: 'edit' }, waiting: true });
  expect(conversation.get('f')?.group).toBeUndefined();
});

test('looking for a tool is no step of its own', () => {
  const conversation = new Conversation();
  conversation.put(tool('a', 'ToolSearch', { query: 'select:WebFetch' }));
  conversation.put(tool('b', 'Read', { file_path: '/x/menu.ts' }));
  expect(conversation.get('b')?.group).toBeUndefined();
  conversation.put(tool('c', 'Read', { file_path: '/x/menu.ts' }));
  // Two reads of one file count once, though the title has a line for each. The search is a member
  // without a count.
  const did = [{ kind: 'read', count: 1, subject: 'menu.ts' }];
  expect(conversation.groupOf('a', nobody)).toMatchObject({ members: ['a', 'b', 'c'], did, title: 'menu.ts\nmenu.ts' });
});

test('a refused step was not done, and neither it nor a failed one changed any line', () => {
  const conversation = new Conversation();
  const result = { type: 'create', structuredPatch: [] };
  for (const status of ['done', 'denied', 'error'] as const) {
    const input = { file_path: `/x/${status}.ts`, content: 'one\ntwo\n' };
    conversation.put({ kind: 'tool', id: status, tool: { name: 'Write', input, status, result } });
  }
  // Three writes, of which the denied one is left out: the done and the failed make 2. Only the
  // done one adds its two lines.
  const did = [{ kind: 'write', count: 2 }];
  expect(conversation.groupOf('done', nobody)).toMatchObject({ did, failed: 1, denied: 1, added: 2, removed: 0 });
});

test('a long conversation goes out in parts that meet, each with the cards that its steps need', () => {
  const conversation = new Conversation();
  conversation.put(tool('agente', 'Task', { description: 'x' }));
  for (let step = 0; step < 450; step++) conversation.put({ ...text(`t${step}`), parent: 'agente' });
  const seen: string[] = [];
  // Goes from the end to the start: each part's earlier is the bound of the next, and 0 ends the
  // loop.
  for (let before = conversation.length; before > 0;) {
    const part = conversation.before(before, nobody, markup);
    expect(part.items[0]?.id).toBe('agente');
    // The card of the parent comes along at the head of each part. Where its position lies before
    // the part's own range it is only carried, so it is not counted.
    seen.unshift(...part.items.flatMap(({ id, pos }) => (pos! >= part.earlier ? id : [])));
    before = part.earlier;
  }
  // Equality over the full list shows that the parts neither overlap nor leave a gap.
  expect(seen).toEqual(['agente', ...Array.from({ length: 450 }, (_, step) => `t${step}`)]);
});
