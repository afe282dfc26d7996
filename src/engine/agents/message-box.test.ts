import { expect, test } from 'vitest';
import { isBegun } from './message-box.ts';

const EDGE = '─'.repeat(40);

/** `|` is the cursor. */
function look(...box: string[]) {
  const rows = ['❯ an older message', '● Its answer.', EDGE, ...box, EDGE, '  ? for shortcuts'];
  const y = rows.findIndex((row) => row.includes('|'));
  return { rows: rows.map((row) => row.replace('|', '')), x: rows[y]!.indexOf('|'), y };
}

test.each([
  [false, look('❯ |')],
  [false, look('❯ |Try "how do I log an error?"')],
  [false, look('› |Ask Codex to do anything')],
  [true, look('❯ half an idea|')],
  [true, look('› half an idea|')],
  [true, look('❯ one line', '', '  and |another')],
  [true, look('! git sta|')],
  [true, look('! |')],
  [false, look('  Thinking…|')],
  [false, look('❯ make', 'done', '╭──────╮', '│ > |  │', '╰──────╯')], // what a command has printed, over another box
])('a message is begun: %s', (isIt, screen) => {
  expect(isBegun(screen)).toBe(isIt);
});
