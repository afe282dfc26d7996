/*
 * Runs the three readers over texts with stray spaces and line breaks; a bare "!" reads as an
 * empty command, while "não!" reads as null.
 */
import { expect, test } from 'vitest';
import { shellCommand, sideQuestion, wholeCommand } from './written.ts';

test.each([
  [shellCommand, '  ! ls\n-l ', 'ls\n-l'],
  [shellCommand, '!', ''],
  [shellCommand, 'não!', null],
  [sideQuestion, ' /btw  por quê?\nhein ', 'por quê?\nhein'],
  [sideQuestion, '/btw', ''],
  [sideQuestion, '/btwhat is it', ''],
  [wholeCommand, ' /compact ', 'compact'],
  [wholeCommand, '/compact agora', null],
  [wholeCommand, '/', null],
])('%o reads %j as %j', (read, text, asked) => expect(read(text)).toBe(asked));
