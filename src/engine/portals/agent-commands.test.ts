/*
 * Checks the command table from both ends, without a page: words become arguments, or null when
 * they do not fit, and answers become printed text.
 */
import { assert, test } from 'vitest';
import { COMMANDS } from './agent-commands.ts';

/**
 * For `click`, exactly two numbers make a point and other words a selector; a lone number for
 * `scroll` is vertical.
 */
const asked: [command: string, words: string[], args: object | null][] = [
  ['click', ['10', '20.5'], { x: 10, y: 20.5 }],
  ['click', ['li', '>', 'a'], { selector: 'li > a' }],
  ['click', [], null],
  ['scroll', ['-300'], { dx: 0, dy: -300 }],
  ['scroll', ['10', '20'], { dx: 10, dy: 20 }],
  ['scroll', ['down'], null],
  ['network', [], { limit: 50 }],
  ['console', ['5'], { limit: 5 }],
  ['console', ['0'], null],
  ['text', ['body'], null],
];

test.each(asked)('%s %j asks for %j', (command, words, args) => {
  assert.deepEqual(COMMANDS[command]!.args(words), args);
});

/**
 * Empty or absent fields are left out, but 0 is not: the tab's number stays while its empty title
 * goes. A cookie's value skips that filter, hence `id=`.
 */
const answered: [command: string, answer: unknown, printed: string][] = [
  ['open', { url: 'http://a/', title: 'A' }, 'A  http://a/'],
  ['reload', {}, 'ok'],
  ['eval', undefined, ''],
  ['eval', { a: 1 }, '{\n "a": 1\n}'],
  ['tabs', [{ tab: 0, url: 'http://a/', title: '' }], '0  http://a/'],
  ['cookies', [{ name: 'id', value: '', domain: 'a', path: '/' }], 'id=  a  /'],
  ['console', ['um', 'dois'], 'um\ndois'],
  ['console', [], 'no lines'],
];

test.each(answered)('what %s answers with %j is printed as %j', (command, answer, printed) => {
  assert.equal(COMMANDS[command]!.print(answer), printed);
});
