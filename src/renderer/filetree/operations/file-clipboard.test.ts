/*
 * Runs FileClipboard through a table of cases: refs are copied, a fake system clipboard holds the
 * given files and text, and the paste must yield the listed refs. What the copy wrote arrives 5 ms
 * late, so current has to wait for it before it compares.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { LOCAL } from '../../../shared/target.ts';
import { FileClipboard, type Written } from './file-clipboard.ts';

const host = { kind: 'host', alias: 'api' } as const;
/**
 * A folder here, while the fake system reports isFolder false for every path: getting true back
 * proves that the kept refs were returned and not the system's list.
 */
const local = [{ target: LOCAL, path: '/a', isFolder: true }];
const remote = [{ target: host, path: '/srv/a', isFolder: false }];
const other = { target: LOCAL, path: '/b', isFolder: false };

/**
 * In the third row '/b' stands twice against one written '/b': each path is known, so the
 * differing count alone makes the files foreign.
 */
const cases: [
  what: string,
  copied: typeof local | typeof remote,
  Written,
  files: string[],
  text: string,
  pasted: object[],
][] = [
  ['copied files come back as they were', local, { files: ['/a'] }, ['/a'], '', local],
  ['files that another program copied', local, { files: ['/a'] }, ['/b'], '', [other]],
  ['the copied files and one more', local, { files: ['/b'] }, ['/b', '/b'], '', [other, other]],
  ['files of a server, while their text is there', remote, { text: '/srv/a' }, [], '/srv/a', remote],
  ['nothing once another text was copied', remote, { text: '/srv/a' }, [], 'x', []],
  ['nothing when nothing could be written', local, null, [], '', []],
];

test.each(cases)('%s', async (_, copied, written, files, text, pasted) => {
  const clipboard = new FileClipboard();
  void clipboard.copy(copied, pause(5, written)); // whoever pastes at once does not wait for it
  const system = {
    files: async () => files.map((path) => ({ path, isFolder: false })),
    text: async () => text,
  };
  expect(await clipboard.current(system)).toEqual(pasted);
});
