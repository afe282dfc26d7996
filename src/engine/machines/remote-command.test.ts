/*
 * Has each listed shell that this computer has run a line from `remoteCommand`, and compares the
 * printed words with those given.
 */
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { remoteCommand } from './remote-command.ts';

const SHELLS = ['/bin/sh', '/bin/bash', '/bin/zsh', '/usr/bin/fish', '/bin/tcsh'].filter((shell) => existsSync(shell));

const words = [
  "it's",
  '\\n\\\\',
  '$HOME `id` $(id)',
  '!x !!',
  'a"b',
  '',
  '*',
  '~',
  '{a,b}',
  'é\\',
  ';',
  '-n',
  '(x)',
  'a\nb',
];

test.each(SHELLS)('every argument passes %s as it is', (shell) => {
  const command = remoteCommand(['printf', '%s|', ...words], shell);
  // The bar after each word makes an empty one count too.
  expect(spawnSync(shell, ['-c', command], { encoding: 'utf8' }).stdout).toBe(words.map((word) => `${word}|`).join(''));
});
