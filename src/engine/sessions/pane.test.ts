/*
 * Checks that faint text becomes as many blanks, so that columns stay in place, while the 2 inside
 * a colour such as 48;2;50;50;50 hides nothing.
 */
import { expect, test } from 'vitest';
import { withoutFaint } from './pane.ts';

test.each([
  [
    'the hint behind its lit first letter',
    '\x1b[38;5;248m❯ \x1b[7m\x1b[39mP\x1b[0;2m\x1b[39mress up\x1b[0m|',
    '❯ P       |',
  ],
  ['no text in a colour whose parts look like it', '\x1b[48;2;50;50;50m› \x1b[38;2;255;255;255mhalf', '› half'],
  ['what goes on in the next line', 'a\x1b[2mb\nc\x1b[22md', 'a \n d'],
])('of a drawn screen it leaves out %s', (_, drawn, written) => {
  expect(withoutFaint(drawn)).toBe(written);
});
