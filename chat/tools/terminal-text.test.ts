/*
 * Checks how printed text is read into styled lines: a table of small inputs with the exact lines
 * expected, and one large input that tests the limit on skipped cells.
 */
import { expect, test } from 'vitest';
import { terminalLines } from './terminal-text.ts';

const ESC = '\x1b';

/** Lines with their styled pieces as `[look text]`. */
const read = (text: string): string[] =>
  terminalLines(text).map((line) => line.map(([piece, look]) => (look ? `[${look} ${piece}]` : piece)).join(''));

/**
 * The first text is the test's title. In the case of the line above, moving up keeps column 3 and
 * the erase empties that row, so three blanks are filled in before "uno". The broken sequence has
 * 63 digits, more than the pattern takes, so only its two opening characters are dropped.
 */
const CASES: [what: string, printed: string, lines: string[]][] = [
  ['nothing is one empty line', '', ['']],
  ['a carriage return writes over the line', 'abc\rX', ['Xbc']],
  ['a line end of two characters is one', 'a\r\nb', ['a', 'b']],
  ['backspaces go back', '50%\b\b\b75%', ['75%']],
  ['empty lines at the end go, those between stay', 'a\n\nb\n\n', ['a', '', 'b']],
  ['an empty rendition resets the look', `${ESC}[1mX${ESC}[mY`, ['[ansi-bold X]Y']],
  ['bright colours are their plain ones', `${ESC}[91ma${ESC}[38;5;9mb`, ['[ansi-1 ab]']],
  ['colours beyond the sixteen are none', `${ESC}[38;5;196ma${ESC}[38;2;255;0;0mb`, ['ab']],
  ['a background eats its own numbers', `${ESC}[48;5;1mx`, ['x']],
  ['looks stand before the colour', `${ESC}[1;32mok`, ['[ansi-bold ansi-2 ok]']],
  ['a line above is written anew', `one\ntwo${ESC}[1A${ESC}[2Kuno`, ['   uno', 'two']],
  ['the rest of a line is erased', `abcdef${ESC}[3D${ESC}[K`, ['abc']],
  ['its beginning too', `abcdef${ESC}[3D${ESC}[1K`, ['    ef']],
  ['a title prints nothing', `${ESC}]0;title\x07a`, ['a']],
  ['a link prints its text', `${ESC}]8;;https://a.b${ESC}\\docs${ESC}]8;;${ESC}\\`, ['docs']],
  ['a title without an end hides the rest', `a${ESC}]0;b`, ['a']],
  ['modes and screens change nothing', `${ESC}[?25l${ESC}[2Ja${ESC}(Bb`, ['ab']],
  ['a broken sequence prints what follows it', `${ESC}[${'1'.repeat(63)}m`, [`${'1'.repeat(63)}m`]],
  ['skipped lines are empty', `${ESC}[3Bx`, ['', '', '', 'x']],
  ['other control characters vanish', 'a\0\x07\x7f\tb', ['a\tb']],
];

test.each(CASES)('%s', (_, printed, lines) => expect(read(printed)).toEqual(lines));

test('no output opens more than a page can hold, however many moves it has', () => {
  // The first round uses 1999 skipped lines and 2000 columns of the 4000 allowed, the second uses
  // the last one. After that each x lands right behind the one before, on the bottom line: 2003
  // lines and 5000 characters in all.
  const lines = terminalLines(`${ESC}[2000B${ESC}[2000Cx`.repeat(3000));
  expect(lines.length + lines.flat(2).join('').length).toBeLessThan(30_000);
  // The limit may take away blanks but no text: every x must survive, none written over another.
  expect(lines.flat(2).join('').replace(/ +/g, '')).toBe('x'.repeat(3000));
});
