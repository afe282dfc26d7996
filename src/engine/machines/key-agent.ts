// A private key from the vault never touches the disk: an agent of our own holds it while ssh logs in.
import { spawn, type ChildProcess } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { told } from '../method.ts';

const PATIENCE = 5000;
/** In seconds, more than any log-in takes: the agent outlives an engine that is killed, but then forgets the key. */
const KEPT = 60;
/** By which `ssh-add` tells that it found no agent. */
const UNREACHED = 2;

export interface KeyAgent {
  /** Its socket, in the folder. */
  readonly name: string;
  close(): void;
}

/** `env` tells how the key's own password is asked for. */
export async function openKeyAgent(folder: string, key: string, env: NodeJS.ProcessEnv): Promise<KeyAgent> {
  const name = `agent-${randomBytes(4).toString('hex')}`;
  const socket = join(folder, name);
  const agent = spawn('ssh-agent', ['-D', '-a', name], { cwd: folder, stdio: 'ignore' });
  const close = (): void => {
    agent.kill();
    rmSync(socket, { force: true });
  };
  try {
    await appears(socket, agent);
    const end = Date.now() + PATIENCE;
    const added = (): Promise<number | null> => add(folder, key, { ...env, SSH_AUTH_SOCK: name });
    let code = await added();
    while (code === UNREACHED && Date.now() < end) code = await added(); // its socket is there before it answers
    if (code !== 0) {
      throw told('refused', 'Não consegui abrir a chave privada: ela está incompleta, ou a senha dela não confere.');
    }
    return { name, close };
  } catch (error) {
    close();
    throw error;
  }
}

async function appears(socket: string, agent: ChildProcess): Promise<void> {
  let failure: Error | null = null;
  agent.on('error', (error) => (failure = error));
  for (const end = Date.now() + PATIENCE; Date.now() < end; await pause(10)) {
    if (failure) throw failure;
    if (existsSync(socket)) return;
  }
  throw told('failed', 'O ssh-agent não começou.');
}

function add(folder: string, key: string, env: NodeJS.ProcessEnv): Promise<number | null> {
  return new Promise((resolve, reject) => {
    const child = spawn('ssh-add', ['-q', '-t', String(KEPT), '-'], {
      cwd: folder,
      env,
      stdio: ['pipe', 'ignore', 'ignore'],
      detached: true, // without a terminal to ask on
    });
    child.on('error', reject);
    child.on('exit', resolve);
    child.stdin.on('error', () => {}); // it has ended; its code tells why
    child.stdin.end(key);
  });
}
