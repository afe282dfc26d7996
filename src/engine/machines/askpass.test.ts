/*
 * Runs the installed program as ssh would, with the question as its argument, against a real
 * socket.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { afterEach, assert, test } from 'vitest';
import { installAskpass, openAskpass } from './askpass.ts';

const folder = mkdtempSync('/tmp/ka-');
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test('a question is answered as it stands, also one that a server words like an option', async () => {
  installAskpass(folder);
  const asked: string[] = [];
  // `push` returns the new length, so answers are numbered: the second question gets "answer 2".
  const { env, close } = await openAskpass(folder, (question) => `answer ${asked.push(question)}`);
  const ask = (question: string) =>
    new Promise((resolve) => {
      // Without a shell between, `--version` arrives as one untouched argument.
      execFile(env.SSH_ASKPASS!, [question], { env: { ...process.env, ...env } }, (_, stdout) => resolve(stdout));
    });
  assert.equal(await ask('Password: '), 'answer 1\n');
  assert.equal(await ask('--version'), 'answer 2\n');
  assert.deepEqual(asked, ['Password: ', '--version']);
  close();
});
