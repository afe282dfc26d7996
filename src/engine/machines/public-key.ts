import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runProgram } from '../run-program.ts';
import { openAskpass } from './askpass.ts';
import { openKeyAgent } from './key-agent.ts';
import { publicHalf } from './ssh-library.ts';

/** The line for `authorized_keys` that belongs to a private key; null when the key cannot be opened. */
export async function publicKey(programs: string, key: string, passphrase: string | null): Promise<string | null> {
  if (process.platform === 'win32') return publicHalf(key, passphrase);
  const folder = mkdtempSync(join(tmpdir(), 'kestrun-'));
  let answer = passphrase;
  const askpass = await openAskpass(programs, () => {
    const once = answer;
    answer = null;
    return once;
  });
  try {
    const agent = await openKeyAgent(folder, key, { ...process.env, ...askpass.env });
    const env = { ...process.env, SSH_AUTH_SOCK: agent.name };
    const { code, stdout } = await runProgram(['ssh-add', '-L'], { cwd: folder, env }).finally(() => agent.close());
    return code === 0 ? stdout.split('\n')[0]! : null;
  } catch {
    return null; // the log-in tells what is wrong with it
  } finally {
    askpass.close();
    rmSync(folder, { recursive: true, force: true });
  }
}
