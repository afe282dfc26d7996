// Conversation files as they may lie there: long, cut off, with lines of newer versions.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { LocalMachine } from '../terminals/machine.ts';
import { ClaudeConversations } from './claude-conversations.ts';
import { CodexConversations } from './codex-conversations.ts';
import { LocalFiles } from './local-files.ts';
import { ScriptedFiles, type MachineFiles } from './machine-files.ts';

/**
 * One home for all tests of this file, so what an earlier test wrote still lies there in the later
 * ones.
 */
const home = mkdtempSync('/tmp/kc-');
afterAll(() => rmSync(home, { recursive: true }));

/**
 * Each test runs once per way, and both must give the same answers.
 */
const ways: [way: string, files: MachineFiles][] = [
  ['by scripts', new ScriptedFiles(new LocalMachine({ PATH: process.env.PATH ?? '', HOME: home }))],
  ['without a shell', new LocalFiles()],
];
/**
 * Strings are written as they stand, so that a test can have broken lines; objects become JSON. No
 * line break follows the last line, as in a file that is still being written.
 */
const write = (path: string, lines: (object | string)[]): void => {
  mkdirSync(dirname(join(home, path)), { recursive: true });
  const text = lines.map((line) => (typeof line === 'string' ? line : JSON.stringify(line))).join('\n');
  writeFileSync(join(home, path), text);
};
/**
 * Larger than what the readers take from either end, so that what stands before it is found only
 * from the start and what follows only from the end.
 */
const huge = { type: 'novidade', data: 'x'.repeat(3_000_000) };
const part = (text: string) => ({ type: 'text', text });
const said = (content: unknown, more = {}) => ({ type: 'user', message: { role: 'user', content }, ...more });

test.each(ways)('Claude Code, %s', async (_, files) => {
  // The id is the file's name, the title what the list must show. In `a` the person's title wins
  // although the agent's comes later, and the last line is cut off; in `b` the later of two titles
  // holds; in `c` notes, commands and results of tools are passed over, and the line break becomes
  // a space; `d` and `e` have nothing to show, but are listed.
  const titles: [id: string, title: string, lines: (object | string)[]][] = [
    [
      'a',
      'Dado à mão "x"',
      [
        said('oi'),
        huge,
        { type: 'custom-title', customTitle: 'Dado à mão "x"' },
        { type: 'ai-title', aiTitle: 'Z' },
        '{"type":"us',
      ],
    ],
    [
      'b',
      'Pelo agente',
      [said('oi'), { type: 'ai-title', aiTitle: 'Antes' }, { type: 'ai-title', aiTitle: 'Pelo agente' }],
    ],
    [
      'c',
      'conserte o menu',
      [
        said('Caveat: x'),
        said('<command-name>/x'),
        said([{ type: 'tool_result', content: 'r' }]),
        said([{ type: 'text', text: 'conserte\no menu' }]),
        huge,
      ],
    ],
    ['maestro', 'construa a loja', [said('[Kestrun] You are a Maestro.'), said('construa a loja')]],
    ['idle', 'You are a Maestro.', [said('[Kestrun] You are a Maestro.')]],
    ['recruit', 'pinte a porta', [said('[Kestrun: a message from the agent in the card "[x] Ana"]\n\npinte a porta')]],
    ['d', '', [huge, 'not json']],
    [
      'g',
      '/review o menu',
      [
        said('<command-name>/clear</command-name>\n<command-message>clear</command-message>'),
        said(
          '<command-message>review</command-message>\n<command-name>/review</command-name>\n<command-args>o menu</command-args>',
        ),
      ],
    ],
    ['h', 'por quê?', [said(['<bash-input>ls</bash-input>', '<bash-stdout>"a"</bash-stdout>', 'por quê?'].map(part))]],
    ['e', '', []],
  ];
  // The folder /srv/meu site is written with hyphens for its slashes and its space.
  for (const [id, , lines] of titles) write(`.claude/projects/-srv-meu-site/${id}.jsonl`, lines);
  // The conversation of a helping agent lies in the same folder and must not be listed.
  write('.claude/projects/-srv-meu-site/helper.jsonl', [said('oi', { isSidechain: true })]);
  write('.claude/projects/-srv-outro/f.jsonl', [said('oi', { cwd: '/srv/outro' })]);
  const reader = new ClaudeConversations();
  const root = join(home, '.claude');
  const found = await reader.list(files, root, '/srv/meu site');
  // Compared as objects, so the order does not matter, but one conversation too many, like the
  // helper's, fails.
  expect(Object.fromEntries(found.map(({ id, title }) => [id, title]))).toEqual(
    Object.fromEntries(titles.map(([id, title]) => [id, title])),
  );
  // The answer comes from `cwd` in the file: a hyphen in the folder's name may stand for many
  // characters, so the path cannot be won back from it.
  expect(await reader.folderOf(files, root, 'f')).toBe('/srv/outro');

  // With 255 characters this path is over the limit of 200.
  const name = `/srv/${'é'.repeat(250)}`; // longer names are cut and end with a sum
  // Any ending will do here, since the reader compares only the first 200 characters and the
  // hyphen after them.
  write(`.claude/projects/${name.replace(/[^a-z]/g, '-').slice(0, 200)}-1x2y/g.jsonl`, [said('fundo')]);
  expect((await reader.list(files, root, name.replaceAll('é', 'é'))).map(({ id }) => id)).toEqual(['g']);
});

test.each(ways)('Codex, %s', async (_, files) => {
  // Has 36 characters, as the reader takes just that many from the end of the file's name.
  const id = (end: number) => `0199aa00-0000-7000-8000-00000000000${end}`;
  // The long instructions make the first line larger than the piece that is read of it. Folder and
  // source stand before them and must still be found.
  const meta = (end: number, cwd: string, source: unknown = 'cli') => {
    const payload = {
      id: id(end),
      timestamp: '2026-10-01T10:00:00Z',
      cwd,
      source,
      base_instructions: { text: 'x'.repeat(30_000) },
    };
    return { timestamp: '2026-10-01T10:00:01Z', type: 'session_meta', payload };
  };
  const prompt = (message: string) => ({ type: 'event_msg', payload: { type: 'user_message', message } });
  // The item form of a prompt, with its text in a list of parts.
  const item = {
    type: 'event_msg',
    payload: { item: { type: 'UserMessage', content: [{ type: 'text', text: 'novo' }] } },
  };
  const at = (end: number) => `.codex/sessions/2026/10/01/rollout-2026-10-01T10-00-00-${id(end)}.jsonl`;
  // The first three belong in the list. The fourth is by a script, the fifth is of a folder whose
  // name only begins the same, and the sixth has no first line to tell a folder.
  write(at(1), [meta(1, '/srv/site'), prompt('pinte a porta'), huge]);
  write(at(2), [meta(2, '/srv/site'), item]);
  write(at(3), [meta(3, '/srv/site'), prompt('oi')]);
  write(at(4), [meta(4, '/srv/site', 'exec'), prompt('de um script')]);
  write(at(5), [meta(5, '/srv/site2'), prompt('oi')]);
  write(at(6), ['']);
  // Two names for one conversation: the later must hold, and go before its prompt `oi`.
  write('.codex/session_index.jsonl', [
    { id: id(3), thread_name: 'antes' },
    { id: id(3), thread_name: 'Nome dado' },
  ]);
  const found = await new CodexConversations().list(files, join(home, '.codex'), '/srv/site');
  const titles = Object.fromEntries(found.map((one) => [one.id, one.title]));
  expect(titles).toEqual({ [id(1)]: 'pinte a porta', [id(2)]: 'novo', [id(3)]: 'Nome dado' });
});

test.each(ways)('accounts and what is carried between them, %s', async (_, files) => {
  // `LocalFiles` was given no home, unlike the scripts, so the process's own must point to the
  // test's.
  vi.stubEnv('HOME', home);
  const accounts = ['.claude-a', '.claude-b', '.codex-c'].map((name) => join(home, name));
  const [from = '', to = '', codex = ''] = accounts;
  // The second way finds what the first one carried and put back, so each begins with empty
  // places.
  for (const folder of accounts) rmSync(folder, { recursive: true, force: true });
  write('.claude-a/projects/-srv/x.jsonl', [said('oi')]);
  write('.claude-a/projects/-srv/x/subagents/agent-1.jsonl', [said('ajude')]);
  write('.claude-a/.credentials.json', [{}]);
  // An empty file of credentials does not count as logged in, as the second answer below shows.
  write('.claude-b/.credentials.json', []);
  write('.codex-c/auth.json', [{ tokens: { refresh_token: 'r' } }]);
  // A plain file whose name looks like an account's must not be taken for one.
  write('.claude-file', ['x']);
  expect((await files.accounts()).toSorted()).toEqual(accounts);
  expect(await Promise.all(accounts.map((folder) => files.isLoggedIn(folder)))).toEqual([true, false, true]);

  const path = join(from, 'projects/-srv/x.jsonl');
  // Besides the conversation, the folder of the same name beside it must come along, with the
  // helpers' files in it.
  expect(await files.carry(path, to)).toBe(true);
  expect(await files.carry(join(from, 'projects/-srv/none.jsonl'), to)).toBe(false);
  expect(readFileSync(join(to, 'projects/-srv/x/subagents/agent-1.jsonl'), 'utf8')).toContain('ajude');
  const copy = join(to, 'projects/-srv/x.jsonl');
  const outside = join(codex, 'new folder/y.jsonl');
  // `copy` is already there and must keep its content; `outside` is not, and neither is its
  // folder, whose name has a space.
  for (const goal of [copy, outside]) await files.putBack(goal, Buffer.from('inteira'));
  // The 15 is a limit in length: `{"type":"user",` is exactly the first 15 characters of the
  // carried file.
  expect([await files.read(copy, 15), await files.read(outside)]).toEqual(['{"type":"user",', 'inteira']);
  expect(await files.read(join(home, 'none'))).toBeNull();
});
