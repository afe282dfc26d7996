/*
 * Runs tables of command lines and pasted texts through the parser and compares short results. The
 * cases mark the border between a line that is recognised and one that differs from it by a single
 * quote, blank or shell character.
 */
import { expect, test } from 'vitest';
import { parseAgentLine, pastedConversation, words } from './agent-command.ts';

/**
 * `seen` is the agent followed by `new`, `last` or the conversation's id; undefined means no agent
 * line.
 */
const lines: [line: string, seen: string | undefined][] = [
  ['claude', 'claude new'],
  ['  claude\t', 'claude new'],
  ['claude -c', 'claude last'],
  ['claude -c --verbose', undefined],
  ['claude --resume abc', 'claude abc'],
  ['claude --resume=abc', 'claude abc'],
  ['claude -r abc', 'claude abc'],
  ['claude -r=abc', undefined],
  ["claude --resume 'abc'", 'claude abc'],
  ['claude --resume "a$b"', undefined],
  ["claude --resume 'a$b'", undefined],
  ['claude --resume -abc', undefined],
  [`claude --resume ${'a'.repeat(200)}`, `claude ${'a'.repeat(200)}`],
  [`claude --resume ${'a'.repeat(201)}`, undefined],
  ['claude ""', undefined],
  ['claude; ls', undefined],
  ['claude | cat', undefined],
  ['claude #x', undefined],
  ['claude\nls', undefined],
  ['/usr/local/bin/claude', undefined],
  ['CLAUDE', undefined],
  ['constructor', undefined],
  ['codex resume --last', 'codex last'],
  ["codex 'resume --last'", undefined],
  ['codex resume abc', 'codex abc'],
  ['codex resume', undefined],
  ['codex --last', undefined],
  ['agent resume', 'cursor last'],
  ['cursor-agent --resume=abc', 'cursor abc'],
  ['cursor-agent resume abc', undefined],
  ['agy --conversation=abc', 'antigravity abc'],
  ['agy --continue', 'antigravity last'],
];

for (const [line, seen] of lines) {
  // Cut to 40 characters, since two cases carry ids of 200 and 201.
  test(`${JSON.stringify(line.slice(0, 40))} is ${seen?.slice(0, 40) ?? 'no agent line'}`, () => {
    const parsed = parseAgentLine(line);
    const start = parsed?.start;
    expect(parsed && `${parsed.agent} ${start?.kind === 'conversation' ? start.id : start?.kind}`).toBe(seen);
  });
}

test('words joins quoted parts and keeps empty ones', () => {
  // A quote does not end a word, so a, 'b c' and "d" join to `ab cd`, while '' alone still counts
  // as a word.
  expect(words(`a'b c'"d" '' e`)).toEqual(['ab cd', '', 'e']);
  expect(words(`an 'open quote`)).toBeUndefined();
  expect(words('  ')).toBeUndefined();
});

/**
 * `claude` would pass as a bare id, but it reads as an agent line first, and a new start names no
 * conversation.
 */
const pasted: [text: string, id: string | undefined][] = [
  ['abc', 'abc'],
  [" 'abc' ", 'abc'],
  ['codex resume abc', 'abc'],
  ['claude', undefined],
  ['two words', undefined],
];

for (const [text, id] of pasted) {
  test(`the conversation in ${JSON.stringify(text)}`, () => expect(pastedConversation(text)).toBe(id));
}
