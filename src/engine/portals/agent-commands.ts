// What an agent's command asks of a page, and how the page's answer is printed.
//
// The window answers these operations with:
//   open, back, forward, reload   { url, title } of the page that came
//   text                          text
//   eval                          the value, as JSON can hold it
//   click, type, key, scroll      nothing
//   answer                        nothing; any other fails at once while the page asks something
//   shot                          { png }, in base64
//   tabs                          [{ tab, url, title }]
//   cookies                       [{ name, value, domain, path }]
//   network                       [{ status, method, url }], the latest last
//   console                       [text], the latest last
import { fieldsOf, type Fields } from '../../shared/validate.ts';
import { plainPage } from '../messenger/strangers.ts';

interface Command {
  /** What stands behind the name in the help. */
  readonly usage: string;
  readonly help: string;
  /** Makes the operation's arguments of the words; null when they do not fit. */
  readonly args: (words: readonly string[]) => object | null;
  readonly print: (answer: unknown) => string;
}

const MOST_LINES = 50;

const none = (words: readonly string[]): object | null => (words.length === 0 ? {} : null);

const text =
  (name: string) =>
  (words: readonly string[]): object | null =>
    words.length > 0 ? { [name]: words.join(' ') } : null;

const numbers = (words: readonly string[]): number[] | null =>
  words.length > 0 && words.every((word) => /^-?\d+(\.\d+)?$/.test(word)) ? words.map(Number) : null;

export const limit = (words: readonly string[]): { limit: number } | null => {
  const [most = MOST_LINES] = numbers(words) ?? [];
  return words.length === 0 || (words.length === 1 && numbers(words) && most >= 1) ? { limit: most } : null;
};

const where = (words: readonly string[]): object | null => {
  const [x, y, more] = numbers(words) ?? [];
  return x !== undefined && y !== undefined && more === undefined ? { x, y } : text('selector')(words);
};

const distance = (words: readonly string[]): object | null => {
  const [first, second, more] = numbers(words) ?? [];
  if (first === undefined || more !== undefined) return null;
  return second === undefined ? { dx: 0, dy: first } : { dx: first, dy: second };
};

const done = (): string => 'ok';
const plain = (value: unknown): string => (typeof value === 'string' ? value : (JSON.stringify(value, null, 1) ?? ''));
const words = (record: Fields, ...fields: readonly string[]): string =>
  fields.flatMap((field) => (record[field] == null || record[field] === '' ? [] : plain(record[field]))).join('  ');

const page = (answer: unknown): string => words(fieldsOf(answer), 'title', 'url') || done();

const lines =
  (line: (record: Fields) => string, empty: string) =>
  (answer: unknown): string => {
    if (!Array.isArray(answer)) return plain(answer);
    return answer.map((item) => (typeof item === 'string' ? item : line(fieldsOf(item)))).join('\n') || empty;
  };

const tabs = lines((tab) => words(tab, 'tab', 'title', 'url'), 'no page');
const cookies = lines(({ name, value, ...where }) => {
  return `${plain(name)}=${plain(value)}  ${words(where, 'domain', 'path')}`;
}, 'no cookies');
const requests = lines((request) => words(request, 'status', 'method', 'url'), 'no requests');
const entries = lines((entry) => words(entry, 'level', 'text'), 'no lines');

export const COMMANDS: Readonly<Record<string, Command>> = {
  open: { usage: 'ADDRESS', help: 'goes to a web page', args: text('url'), print: page },
  back: { usage: '', help: 'goes back', args: none, print: page },
  forward: { usage: '', help: 'goes forward again', args: none, print: page },
  reload: { usage: '', help: 'loads the page again', args: none, print: page },
  text: { usage: '', help: 'prints the text of the page', args: none, print: (page) => plainPage(plain(page)) },
  shot: { usage: '', help: 'takes a picture of the page, and prints the path of its file', args: none, print: plain },
  click: { usage: 'SELECTOR | X Y', help: 'clicks an element, or a point of the page', args: where, print: done },
  type: { usage: 'TEXT', help: 'types into the field that has the focus', args: text('text'), print: done },
  key: { usage: 'KEY', help: 'presses a key: Enter, Tab, Escape, Control+A', args: text('key'), print: done },
  answer: {
    usage: 'yes|no|TEXT',
    help: 'answers what the page asks before it goes on',
    args: text('text'),
    print: done,
  },
  scroll: { usage: '[DX] DY', help: 'scrolls by so many pixels', args: distance, print: done },
  eval: { usage: 'CODE', help: 'runs JavaScript in the page, and prints its value', args: text('code'), print: plain },
  tabs: { usage: '', help: 'the page and the pop-ups that it has opened', args: none, print: tabs },
  cookies: { usage: '', help: 'the cookies of the page', args: none, print: cookies },
  network: { usage: '[COUNT]', help: 'the latest requests of the page', args: limit, print: requests },
  console: { usage: '[COUNT]', help: 'the latest lines of its console', args: limit, print: entries },
};
