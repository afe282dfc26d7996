/*
 * Puts a script named `ssh-agent` first on the path, which shows a socket, takes it away and only
 * then becomes the real agent, and checks that `openKeyAgent` still ends with the key loaded.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { openKeyAgent } from './key-agent.ts';

const folder = mkdtempSync('/tmp/kk-');
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** On a busy computer the agent takes its time between the two. */
const SLOW = (agent: string) => `#!/bin/sh
touch "$3"
sleep 0.3
rm "$3"
exec ${agent} "$@"
`;

test('an agent whose socket is there before it listens is waited for', async () => {
  execFileSync('ssh-keygen', ['-q', '-t', 'ed25519', '-N', '', '-f', join(folder, 'key')]);
  // Looked up before the path changes: afterwards the name would find the script, which would then
  // run itself without end.
  const agent = execFileSync('sh', ['-c', 'command -v ssh-agent'], { encoding: 'utf8' }).trim();
  // `openKeyAgent` passes `-D -a name`, so `$3` in the script is the socket.
  writeFileSync(join(folder, 'ssh-agent'), SLOW(agent), { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const { close, name } = await openKeyAgent(folder, readFileSync(join(folder, 'key'), 'utf8'), process.env);
  const keys = execFileSync('ssh-add', ['-L'], { env: { ...process.env, SSH_AUTH_SOCK: join(folder, name) } });
  expect(keys.toString()).toContain(readFileSync(join(folder, 'key.pub'), 'utf8').split(' ')[1]);
  close();
});
