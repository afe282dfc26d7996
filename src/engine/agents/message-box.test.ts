/*
 * Draws small terminal screens as text and checks what the box's reader makes of them. `look`
 * turns the marks in a drawing into the cursor's place and two versions of the rows, with and
 * without hints. The first table asks whether a message is begun, the second which text comes out
 * of the screen and the typed keys together.
 */
import { expect, test } from 'vitest';
import { isBegun, messageIn } from './message-box.ts';

const EDGE = '─'.repeat(40);

/** `|` is the cursor, and a hint stands in angles. */
function look(...box: string[]) {
  const rows = ['❯ an older message', '● Its answer.', EDGE, ...box, EDGE, '  ? for shortcuts'];
  const y = rows.findIndex((row) => row.includes('|'));
  // A hint's first letter stands before the angle and stays here, as the cursor lights it up: `❯
  // |T<ry …>` leaves `❯ T`, with the cursor at 2 and nothing behind it.
  const written = rows.map((row) => row.replace(/\||<.*>/g, ''));
  return { rows: rows.map((row) => row.replace(/[|<>]/g, '')), written, x: rows[y]!.indexOf('|'), y };
}

test.each([
  [false, look('❯ |')],
  [false, look('❯ |T<ry "how do I log an error?">')],
  [false, look('› |<Ask Codex to do anything>')],
  [true, look('❯ half an idea|')],
  [true, look('❯ |half an idea')],
  [true, look('› half an idea|')],
  [true, look('❯ one line', '', '  and |another')],
  [true, look('! git sta|')],
  [true, look('! |')],
  [false, look('  Thinking…|')],
  [false, look('❯ make', 'done', '╭──────╮', '│ > |  │', '╰──────╯')], // what a command has printed, over another box
])('a message is begun: %s', (isIt, screen) => {
  expect(isBegun(screen)).toBe(isIt);
});

// In the second case `halfanidea` is found at 1 in `2halfanidea`, so one key is dropped.
test.each([
  ['what was typed', look('❯ one line that', '  is broken|'), 'one line that is broken', 'one line that is broken'],
  ['not what answered a question before', look('❯ half an idea|'), '2half an idea', 'half an idea'],
  ['a paste as it was', look('❯ see: [Pasted text #1 +9 lines]|'), 'see: a\n\nb', 'see: a\n\nb'],
  [
    'what the screen shows, when the keys do not tell',
    look('❯ half |an idea', '  and more'),
    '',
    'half an idea and more',
  ],
  ['nothing in an empty box', look('❯ |T<ry "how do I log an error?">'), '2', ''],
])('the message in the box is %s', (_, screen, typed, message) => {
  expect(messageIn(screen, typed)).toBe(message);
});
