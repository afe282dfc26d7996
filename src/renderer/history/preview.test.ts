/*
 * Checks `previewLine` with screens given as lists of lines, top to bottom, each with the one line
 * that must come out, or null when nothing on the screen counts as words.
 */
import { expect, test } from 'vitest';
import { previewLine } from './preview.ts';

/**
 * 210 characters, over the limit of 180, so the first 179 and the ellipsis come out.
 */
const long = 'palavra'.repeat(30);
/**
 * Long enough to pass for the rule above an input field, which takes at least 20 strokes.
 */
const rule = '─'.repeat(80);

test.each([
  ['the last line that says something', ['first words', 'npm   test passed', '$ ', ''], 'npm test passed'],
  [
    'no hints of agents',
    ['Pronto para começar', '⏸ manual mode on · ? for shortcuts', '⏵⏵ accept edits (shift+tab)'],
    'Pronto para começar',
  ],
  [
    'the answer of an agent, not how long it took',
    ['● I have thought about it.', '', '✻ Baked for 3s · done 10:53 PM', rule, '❯ ', rule, '  auto mode on'],
    '● I have thought about it.',
  ],
  [
    'not the field of an agent, nor its model',
    [
      '• Everything works again.',
      '  Worked for <1s • 01:32',
      rule,
      '› Ask the agent to do anything',
      rule,
      '  Model default · ~/work',
    ],
    '• Everything works again.',
  ],
  ['not the sign of an agent', ['npm test passed', '▝▜██████▀  Opus 5.6 · API Usage Billing'], 'npm test passed'],
  ['no lines of the engine', ['Deploy feito', '[Kestrun] A sessão anterior terminou'], 'Deploy feito'],
  ['frames and prompts say nothing', ['╭────── a ──────╮', '│ >             │', 'ana@mac ~ $ ls'], null],
  ['what is too long is cut', [long], `${long.slice(0, 179)}…`],
])('%s', (_, lines, preview) => {
  expect(previewLine(lines)).toBe(preview);
});
