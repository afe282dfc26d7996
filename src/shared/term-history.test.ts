import { expect, test } from 'vitest';
import { colorsAfter, historyFeed } from './term-history.ts';

const hide = '\x1b[?25l';
const reset = '\x1b[0m';
const red = '\x1b[31m';

const feeds: [what: string, captured: string, fed: string][] = [
  [
    'a colour runs on into the next line',
    `one ${red}two\nthree\n`,
    `${hide}one ${red}two${reset}\r\n${red}three${reset}`,
  ],
  ['an empty line keeps its place', 'one\n\nthree', `${hide}one${reset}\r\n${reset}\r\nthree${reset}`],
  ['nothing captured', '', hide + reset],
  ['a single line break', '\n', hide + reset],
];

for (const [what, captured, fed] of feeds) {
  test(`feed: ${what}`, () => expect(historyFeed(captured)).toBe(fed));
}

const colors: [what: string, line: string, active: string[]][] = [
  ['other control sequences do not count', '\x1b[1mbold\x1b[31mred\x1b[K', ['\x1b[1m', red]],
  ['a reset with more leaves only itself', '\x1b[1mbold\x1b[31mred\x1b[K\x1b[0;32m', ['\x1b[0;32m']],
  ['a reset empties the list', `${red}x\x1b[m`, []],
  ['true colour with colons stays whole', '\x1b[38:2::1:2:3m', ['\x1b[38:2::1:2:3m']],
];

for (const [what, line, active] of colors) {
  test(`colours: ${what}`, () => expect(colorsAfter(line, [])).toEqual(active));
}

test('only the newest 32 colour sequences stay', () => {
  const many = Array.from({ length: 40 }, (_, index) => `\x1b[38;5;${index}m`);
  expect(colorsAfter(many.join('x'), [])).toEqual(many.slice(8));
});
