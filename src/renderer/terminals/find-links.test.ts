/*
 * Checks how links are found in a line of terminal output, and how the found text or a file
 * address becomes a path. Tables hold the cases, and each row runs as its own test.
 */
import { expect, test } from 'vitest';
import { fileURLPath, findLinks, linkPath } from './find-links.ts';

/**
 * Links are listed in the order they appear, each as its kind and text. A bare name counts only
 * with a line number: `main.go:42` is a link, `main.go` is not.
 */
const lines: [line: string, links: string[]][] = [
  ['See https://example.com/a?b=1.', ['url https://example.com/a?b=1']],
  ['(HTTP://example.com)', ['url HTTP://example.com']],
  ['https:// is too short', []],
  ['https://example.com/src/main.go:12 is one link', ['url https://example.com/src/main.go:12']],
  ['main.go:42 main.go README.md', ['path main.go:42']],
  ['at src/main.go:12:5, in 2024/01/02.log', ['path src/main.go:12:5', 'path 2024/01/02.log']],
  ['/var/log/ and // and /', ['path /var/log']],
  ['~/notes.txt ./run.sh ../up', ['path ~/notes.txt', 'path ./run.sh', 'path ../up']],
  ['C:\\Users\\ana\\a.txt', ['path C:\\Users\\ana\\a.txt']],
  ['file:///home/ana/x.txt', []],
  ['ssh://host/a', []],
  ['see /etc/hosts then https://example.com/', ['path /etc/hosts', 'url https://example.com/']],
];

for (const [line, links] of lines) {
  test(`links in: ${line}`, () => {
    const found = findLinks(line);
    expect(found.map(({ kind, text }) => `${kind} ${text}`)).toEqual(links);
    for (const { start, end, text } of found) expect(line.slice(start, end)).toBe(text);
  });
}

/**
 * Line and column are dropped, and `..` stays unresolved. A relative path without a folder gives
 * undefined, while `~` needs none.
 */
const paths: [text: string, folder: string | null, windows: boolean, path: string | undefined][] = [
  ['src/main.go:12:5', '/home/user/proj', false, '/home/user/proj/src/main.go'],
  ['src/main.go:12:5', null, false, undefined],
  ['~/notes.txt', null, false, '~/notes.txt'],
  ['./a/b.txt', 'C:\\proj\\', true, 'C:\\proj\\a\\b.txt'],
  ['../up.txt', '/home/user', false, '/home/user/../up.txt'],
];

for (const [text, folder, windows, path] of paths) {
  test(`${text} seen from ${folder}`, () => expect(linkPath(text, folder, windows)).toBe(path));
}

test('file addresses become paths', () => {
  expect(fileURLPath('file:///home/ana/a%20b.txt', false)).toBe('/home/ana/a b.txt');
  expect(fileURLPath('FILE:///C:/My%20Files/a.txt', true)).toBe('C:\\My Files\\a.txt');
  // The escapes are a UTF-8 sequence cut short, which must give undefined instead of throwing.
  expect(fileURLPath('file:///%E0%A4', false)).toBeUndefined();
  expect(fileURLPath('https://example.com', false)).toBeUndefined();
});
