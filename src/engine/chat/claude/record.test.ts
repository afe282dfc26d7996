/*
 * Writes conversations as JSON lines into a temporary folder, has `readRecord` read them back and
 * compares the items that come out. The first two tests run once for each way of reaching the
 * files, and gather items in a plain list whose `edit` does nothing. The last two use a real
 * `Conversation`, because what they check arises when a later message edits an item put earlier.
 * All tests share the folder, so each uses file names of its own.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { ChatItem } from '../../../shared/chat.ts';
import { LocalMachine } from '../../terminals/machine.ts';
import { Conversation } from '../conversation.ts';
import { readRecord } from './record.ts';

const folder = mkdtempSync('/tmp/kr-');
afterAll(() => rmSync(folder, { recursive: true }));

const machine = new LocalMachine({ PATH: process.env.PATH ?? '' });
/**
 * The second machine poses as Windows and has no PATH, so the same expectations are checked where
 * no shell hands over the files.
 */
const ways = [
  ['by a shell', machine],
  ['without one', Object.assign(new LocalMachine({}), { isWindows: true })],
] as const;

test.each(ways)('a conversation is read with the steps of its subagents, %s', async (_, there) => {
  const write = (name: string, ...lines: object[]): void =>
    writeFileSync(join(folder, name), lines.map((line) => `${JSON.stringify(line)}\n`).join(''));
  const says = (uuid: string, ...content: object[]) => ({ type: 'assistant', uuid, message: { id: uuid, content } });
  const uses = { type: 'tool_use', id: 'call', name: 'Task', input: { description: 'Olhe' } };
  mkdirSync(join(folder, 'c/subagents'), { recursive: true });
  write('c.jsonl', says('1', uses), says('2', { type: 'text', text: 'Pronto' }));
  // The `toolUseId` equals the id of the Task call above, which is what ties the subagent's lines
  // in the other file to that step.
  write('c/subagents/agent-a.meta.json', { toolUseId: 'call' });
  write('c/subagents/agent-a.jsonl', says('3', { type: 'text', text: 'Vi' }));
  const items: ChatItem[] = [];
  await readRecord(there, join(folder, 'c.jsonl'), { put: (item) => void items.push(item), edit: () => {} });
  // 'Vi' comes from the subagent's file, yet must stand directly after the call that began it and
  // before the main conversation goes on.
  expect(items.map((item) => (item.kind === 'text' ? item.source : item.kind))).toEqual(['tool', 'Vi', 'Pronto']);
  // A conversation without a file yields no items and no error; a single `put` would fail the
  // test.
  await readRecord(there, join(folder, 'none.jsonl'), { put: () => expect.fail(), edit: () => {} });
});

test.each(ways)('what does not fit of a long conversation is told where it would stand, %s', async (_, there) => {
  const path = join(folder, 'long.jsonl');
  const answer = (source: string) => ({ type: 'assistant', message: { content: [{ type: 'text', text: source }] } });
  // 26 answers of a million letters each make a file of more than 26 MB, too long to be read
  // whole.
  const lines = Array.from({ length: 26 }, (_line, at) =>
    JSON.stringify({ ...answer('a'.repeat(1e6)), uuid: `${at}` }),
  );
  writeFileSync(path, lines.join('\n'));
  const items: ChatItem[] = [];
  await readRecord(there, path, { put: (item) => void items.push(item), edit: () => {} });
  // The notice stands first, where the part left out would have been, and carries the path of the
  // file.
  expect(items[0]).toMatchObject({ kind: 'notice', said: { values: [path] } });
  expect(items.slice(1).every(({ kind }) => kind === 'text')).toBe(true);
});

test('of the commands that the person ran before a message none gets lost', async () => {
  const told = ['<bash-input>a</bash-input>', '<bash-stdout>1</bash-stdout><bash-stderr></bash-stderr>'];
  // The replacements turn the first command and its output into a second pair, `b` printing 2, so
  // one message holds the person's words and two commands.
  const words = ['oi', ...told, ...told.map((text) => text.replace('>a<', '>b<').replace('>1<', '>2<'))];
  const message = { role: 'user', content: words.map((text) => ({ type: 'text', text })) };
  writeFileSync(join(folder, 'ran.jsonl'), `${JSON.stringify({ type: 'user', uuid: 'u', message })}\n`);
  const conversation = new Conversation();
  await readRecord(machine, join(folder, 'ran.jsonl'), conversation);
  const found = [...conversation.backwards()].map((item) =>
    item.kind === 'tool' ? [item.tool.input.command, item.tool.result] : item.kind === 'user' && item.text,
  );
  // Read backwards, the newest item comes first: the commands are put before the words of the same
  // message, so 'oi' is the last item. Each output must sit with its own command, 2 with `b` and 1
  // with `a`.
  expect(found).toEqual(['oi', ['b', { stdout: '2', stderr: '' }], ['a', { stdout: '1', stderr: '' }]]);
});

test('a command did not run when the way to the person broke while the agent asked', async () => {
  const uses = { type: 'tool_use', id: 'call', name: 'Bash', input: { command: './deploy.sh' } };
  const content = [
    { type: 'tool_result', tool_use_id: 'call', is_error: true, content: 'Tool permission stream closed' },
  ];
  // The result is marked as an error, as it would be for a command that ran and failed;
  // `toolDenialUnanswered` stands beside the message, not inside it.
  const lines = [
    { type: 'assistant', uuid: 'a', message: { id: 'a', content: [uses] } },
    { type: 'user', uuid: 'u', toolDenialUnanswered: 'stream-closed', message: { role: 'user', content } },
  ];
  writeFileSync(join(folder, 'broke.jsonl'), lines.map((line) => `${JSON.stringify(line)}\n`).join(''));
  const conversation = new Conversation();
  await readRecord(machine, join(folder, 'broke.jsonl'), conversation);
  // Denied and not error, since the person must not be led to think that the script ran.
  expect([...conversation.backwards()]).toMatchObject([{ kind: 'tool', tool: { status: 'denied' } }]);
});
