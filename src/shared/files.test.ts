/*
 * Checks how data from the engine is read: what is tolerated, what is refused, and what a git
 * report then says of files and folders. The first table holds values that are read with odd parts
 * replaced or left out, the second those that must throw with the path of the bad field. The last
 * test follows one report from parsing through the questions asked of it.
 */
import { expect, test } from 'vitest';
import { parseEntry, parseFilesList, parseFileWritten, parseVersionNow, parseViewerContent } from './files.ts';
import { changeLetter, fileChange, folderChange, openConflicts, parseCommitRows, parseGitReport } from './git.ts';

/**
 * Both the expected result of a sparse entry, with size 0 and `modified` null filled in, and a
 * valid input for the refusals.
 */
const entry = { name: 'a', path: '/a', kind: 'file', size: 0, modified: null };

/**
 * An unusable `open` version is dropped without failing the list, since `parseVersionNow` answers
 * null where `parseVersion` throws.
 */
const read: [parse: (value: unknown) => unknown, value: unknown, record: unknown][] = [
  [parseEntry, { name: 'a', path: '/a', kind: 'socket', hidden: false }, entry],
  [parseFilesList, {}, { folders: {} }],
  [parseFilesList, { folders: { x: null }, git: null, open: { version: 'x' } }, { folders: { x: null }, git: null }],
  [parseVersionNow, { missing: 'yes', version: '3:4', size: '3' }, { version: '3:4' }],
  [parseVersionNow, { version: '3:4:5' }, null],
  [
    parseViewerContent,
    { kind: 'new', encoding: 'utf16', bom: 1, eol: 'cr', image: 'DATA:IMAGE/png;BASE64,x' },
    { kind: 'error', size: 0, image: 'DATA:IMAGE/png;BASE64,x' },
  ],
];

test.each(read)('%o reads %j', (parse, value, record) => {
  expect(parse(value)).toEqual(record);
});

/**
 * An absent size is read as 0, but an explicit null is refused.
 */
const refused: [parse: (value: unknown) => unknown, value: unknown, reason: string][] = [
  [
    parseFilesList,
    { folders: { '/home/ana': { resolved: '/home/ana', entries: [entry, { ...entry, name: 4 }] } } },
    'result.folders./home/ana.entries[1].name: esperava texto',
  ],
  [parseViewerContent, { kind: 'image', image: 'data:text/html;base64,x' }, 'result.image: imagem fora de data URL'],
  [parseViewerContent, { kind: 'text', size: null }, 'result.size: esperava um número'],
  [parseFileWritten, { version: 'a:1', size: 1 }, 'result.version: versão fora de tamanho:crc'],
  [parseCommitRows, { counts: { a: [1] } }, 'result.counts.a[1]: esperava um número'],
  [parseGitReport, { top: '/', status: { ahead: null } }, 'git.status.ahead: esperava um número'],
];

test.each(refused)('%o refuses %j', (parse, value, reason) => {
  // The call is wrapped so that `expect` can catch the error; a string given to `toThrow` need
  // only be part of the message.
  expect(() => parse(value)).toThrow(reason);
});

test('a report tells what every file and folder shows', () => {
  // `a` holds a modified file deeper down and a conflicted one directly, and the conflict must
  // win.
  const changes = {
    'a/b/c.txt': 'modified',
    'a/d.txt': 'conflicted',
    'new/': 'untracked',
    'x/e': 'conflicted',
    k: 'odd',
  };
  const ignored = { ignoredFiles: ['x.log'], ignoredFolders: ['build'] };
  const report = parseGitReport({ top: '/r', marked: ['x/e'], status: { changes, ...ignored } });
  const { status } = report;
  expect({ ...status.folders }).toEqual({ 'a/b': 'modified', a: 'conflicted', x: 'conflicted' });
  // Ignored files match by whole path, so `logs/x.log` is not covered by `x.log`. `constructor`
  // guards against taking an inherited object property for a change.
  expect(['build/out/x.o', 'x.log', 'logs/x.log', 'constructor'].map((path) => fileChange(status, path))).toEqual([
    ...['ignored', 'ignored'],
    ...[null, null],
  ]);
  expect(folderChange(status, 'a')).toBe('conflicted');
  expect(changeLetter(fileChange(status, 'k')!)).toBe('M');
  // `a/d.txt` is conflicted too, but is not among the `marked` paths.
  expect(openConflicts(report)).toEqual(['x/e']);
});
