/*
 * Runs `keepDesktopEntry` in a temporary folder that holds both the person's and the shared data
 * folder, then looks at the file or the returned flag. Calls within a test build on each other:
 * the entry that one leaves is what the next one finds.
 */
import assert from 'node:assert/strict';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'vitest';
import { keepDesktopEntry } from './desktop-entry.ts';

const template = '[Desktop Entry]\nName=Kestrun\nExec=kestrun\nIcon=kestrun\nTerminal=false\n';
let folder: string;
let entry: string;

beforeEach(() => {
  folder = mkdtempSync('/tmp/kest-entry-');
  entry = join(folder, 'own/applications/kestrun.desktop');
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Called without words it passes a null command, as a copy with an entry for everybody does.
 */
const keep = (...command: string[]) => {
  const env = { XDG_DATA_HOME: join(folder, 'own'), XDG_DATA_DIRS: join(folder, 'shared') };
  const copy = { template, command: command.length > 0 ? command : null, icon: '/a/icon.png' };
  return keepDesktopEntry(copy, env, '/nowhere');
};

test('it tells how the copy that ran last is started, whatever its path holds', () => {
  const own = (): string[] => {
    const lines = readFileSync(entry, 'utf8').split('\n');
    return lines.filter((line) => /^(Exec|TryExec|Icon)=/.test(line));
  };
  keep('/old/node', '/old/start.mjs');
  assert.deepEqual(own(), ['Exec="/old/node" "/old/start.mjs"', 'TryExec=/old/node', 'Icon=/a/icon.png']);
  // some desktops would look for "/opt/my", and hide the entry
  keep('/opt/my node', '/home/ana/50% "$off"/start.mjs');
  // A quote or dollar sign gets a backslash, which is then doubled, and `%` becomes `%%`. The
  // space in the program's path drops `TryExec`.
  const command = String.raw`Exec="/opt/my node" "/home/ana/50%% \\"\\$off\\"/start.mjs"`;
  assert.deepEqual(own(), [command, 'Icon=/a/icon.png']);
});

test('it makes room for the entry of a package, and leaves one alone that the person has written', () => {
  assert.equal(keep('/a/node'), true);
  mkdirSync(join(folder, 'shared/applications'), { recursive: true });
  writeFileSync(join(folder, 'shared/applications/kestrun.desktop'), template);
  // The shared entry makes the first call delete the person's own and answer false; the second
  // answers true because its command is null.
  assert.deepEqual([keep('/a/node'), keep(), existsSync(entry)], [false, true, false]);
  writeFileSync(entry, 'mine');
  assert.deepEqual([keep('/a/node'), keep(), readFileSync(entry, 'utf8')], [false, true, 'mine']);
});
