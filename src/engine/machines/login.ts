// One log-in at a server: the ssh process that then carries the shared connection, until it ends.
import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { EngineError, told } from '../method.ts';
import { quoted } from '../quoted.ts';
import { openAskpass } from './askpass.ts';
import { DESTINATION, wordOnTheWay } from './client-config.ts';
import type { ClientOptions, Facts, Login, Session } from './client.ts';
import { lockedKey, loginFailure, serverName, type KeyPassword } from './failures.ts';
import { openKeyAgent, type KeyAgent } from './key-agent.ts';
import { WIDER_PATH } from './remote-command.ts';

export interface Offer {
  readonly keyType: string;
  readonly fingerprint: string;
}

export interface LoginOptions extends Omit<Login, 'jump'>, Pick<ClientOptions, 'folder' | 'programs'> {}

/** The server's key is not the one that the person trusts. Nothing has been sent to it. */
export class UntrustedKey extends Error {
  readonly offer: Offer;

  constructor(offer: Offer) {
    super('untrusted host key');
    this.offer = offer;
  }
}

/** Some servers take long to look up who comes. A test is waited for by the person, perhaps with a jump before it. */
const PATIENCE = 30_000;
const TEST_PATIENCE = 14_000;
const MOST_PRINTED = 8192;

const QUESTION = /^(\S+) key fingerprint is (SHA256:[\w+/=]+)/m;
const KEY_LOCKED = /^Enter passphrase for /;
/** For a server that has another key than before ssh asks nothing. */
const CHANGED = /^The fingerprint for the (\S+) key sent by the remote host is\s+(SHA256:[\w+/=]+)/m;

/**
 * Runs on the server as long as the connection lasts. It has a terminal because ssh sends small packets at once only on a
 * connection that began with one. The agent's socket gets a name that stays, for sessions that outlive the connection.
 */
const KEEP_OPEN = [
  WIDER_PATH,
  'printf "\\nkestrun:%s:%s:%s\\n" "$SHELL" "$(command -v tmux)" "$HOME"',
  'd=$HOME/.cache/kestrun',
  'test -n "$SSH_AUTH_SOCK" && mkdir -p "$d" && ln -sf "$SSH_AUTH_SOCK" "$d/agent"',
  'exec cat',
].join('; ');

export const KEEP = `exec sh -c ${quoted(KEEP_OPEN)}`;

const REPORT = /^kestrun:([^:\r\n]*):([^:\r\n]*):([^\r\n]+)\r?\n/m;

export const agentSocket = ({ home }: Facts): string => `${home}/.cache/kestrun/agent`;

export async function logIn(options: LoginOptions): Promise<Session> {
  const { server, folder, programs, secrets, trusted } = options;
  let untrusted: Offer | null = null;
  let secret = server.auth === 'password' ? secrets.password : secrets.passphrase;
  let keyPassword: KeyPassword | null = null;
  const askpass = await openAskpass(programs, (question) => {
    const [, keyType, fingerprint] = QUESTION.exec(question) ?? [];
    if (keyType && fingerprint) {
      if (fingerprint === trusted) return 'yes';
      untrusted = { keyType, fingerprint };
      return 'no';
    }
    const answer = secret;
    if (KEY_LOCKED.test(question)) keyPassword ??= answer === null ? 'missing' : 'given';
    secret = null; // asked again, it was wrong
    return answer;
  });
  const env = { ...process.env, SHELL: '/bin/sh', KEST_AGENT: process.env.SSH_AUTH_SOCK ?? '', ...askpass.env };
  const key = server.auth === 'key' && server.keyInVault ? secrets.privateKey : null;
  let agent: KeyAgent | null = null;
  try {
    if (key !== null) agent = await openKeyAgent(folder, key, env);
    return await connected(options, start(options, env, agent?.name));
  } catch (error) {
    if (untrusted) throw new UntrustedKey(untrusted);
    throw error instanceof EngineError ? nearest(error, options, keyPassword) : error;
  } finally {
    agent?.close();
    askpass.close();
  }
}

/** ssh tells what came of the log-in, which is not always where it failed. */
function nearest(failure: EngineError, { server, folder }: LoginOptions, keyPassword: KeyPassword | null): EngineError {
  if (failure.code === 'refused' && server.auth !== 'password' && keyPassword) return lockedKey(server, keyPassword);
  const word = failure.code === 'unreachable' && wordOnTheWay(folder);
  if (!word) return failure;
  return told('unreachable', 'O comando que leva a “%@” (ProxyCommand) falhou: %@', serverName(server), word);
}

function start(
  { server, folder, shared, trusted, signal }: LoginOptions,
  env: NodeJS.ProcessEnv,
  agent: string | undefined,
): ChildProcessWithoutNullStreams {
  if (shared) rmSync(join(folder, 'control'), { force: true }); // left by a process that was killed
  const connection = shared ? ['-o', 'ControlMaster=yes'] : ['-S', 'none'];
  if (trusted === null) rmSync(join(folder, 'known_hosts'), { force: true });
  const identity = agent ? ['-o', `IdentityAgent=${agent}`] : [];
  const user = server.user ? ['-l', server.user] : [];
  const options = ['-tt', '-F', 'config', ...connection, ...identity, ...user];
  return spawn('ssh', [...options, DESTINATION, KEEP], {
    cwd: folder,
    env,
    signal,
    detached: true, // without a terminal to ask on
  });
}

/** `ssh` prints what `KEEP` does. */
export function connected(
  { server, shared }: Pick<Login, 'server' | 'shared'>,
  ssh: ChildProcessWithoutNullStreams,
): Promise<Session> {
  let printed = '';
  let output = '';
  const ended = new Promise<string>((resolve) => {
    ssh.on('error', (error) => resolve(error.message));
    ssh.on('close', () => resolve(printed));
  });
  ssh.stdin.on('error', () => {});
  ssh.stderr.setEncoding('utf8').on('data', (text: string) => (printed = (printed + text).slice(-MOST_PRINTED)));
  return new Promise((resolve, reject) => {
    const close = (): void => void ssh.kill();
    const timer = setTimeout(
      () => {
        close();
        reject(
          told('timeout', '“%@” não respondeu a tempo. Confira a rede e se a máquina está ligada.', serverName(server)),
        );
      },
      shared ? PATIENCE : TEST_PATIENCE,
    );
    const read = (text: string): void => {
      output = (output + text).slice(-MOST_PRINTED);
      const [, shell, tmux, home] = REPORT.exec(output) ?? [];
      if (!home) return;
      clearTimeout(timer);
      ssh.stdout.off('data', read).resume();
      resolve({
        facts: { shell: shell || '/bin/sh', home, tmux: Boolean(tmux) },
        get isOpen() {
          return ssh.exitCode === null && ssh.signalCode === null;
        },
        ended,
        close,
      });
    };
    ssh.stdout.setEncoding('utf8').on('data', read);
    void ended.then((text) => {
      clearTimeout(timer);
      const [, keyType, fingerprint] = CHANGED.exec(text) ?? [];
      reject(keyType && fingerprint ? new UntrustedKey({ keyType, fingerprint }) : loginFailure(server, text));
    });
  });
}
