// The ssh configuration of one server. Each server has a folder of its own, in which ssh is started: sockets and files
// then have short names, and no path comes to stand in the configuration.
//
//   config        this configuration      known_hosts   the server's key, once the person has trusted it
//   control       the shared connection   identity      a link to the person's key file
//   agent-…       an agent that holds a key from the vault while ssh logs in
//   way           what the person's own command on the way to the server has said
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { fullPath } from '../full-path.ts';
import { quoted } from '../quoted.ts';
import type { ServerSettings } from './server-book.ts';

/** Stands for the server in every command line. */
export const DESTINATION = 'kestrun';

/** What ssh reads beside a key: its public half and its certificate. */
const BESIDE = ['', '.pub', '-cert.pub'];

const METHODS: Readonly<Record<string, string>> = {
  password: 'password,keyboard-interactive',
  key: 'publickey',
  system: 'publickey',
};

function identityFile({ auth, keyInVault, keyPath }: ServerSettings): string | null {
  if (auth !== 'key' || keyInVault || !keyPath) return null;
  return fullPath(keyPath, homedir());
}

/** The key file that the person chose, when it is not there. */
export function missingKeyFile(server: ServerSettings): string | null {
  const identity = identityFile(server);
  return identity === null || existsSync(identity) ? null : server.keyPath;
}

/** `jump` is the alias of the server through which this one is reached; it is connected already. */
export function writeClientFolder(folder: string, server: ServerSettings, jump: string | null): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  rmSync(join(folder, 'way'), { force: true });
  const identity = identityFile(server);
  for (const end of BESIDE) {
    const link = join(folder, `identity${end}`);
    if (!identity || !existsSync(identity + end)) rmSync(link, { force: true });
    else replace(link, (next) => symlinkSync(identity + end, next));
  }
  const lines = clientConfig(server, jump);
  replace(join(folder, 'config'), (next) => writeFileSync(next, `${lines.join('\n')}\n`, { mode: 0o600 }));
}

/** Commands on an open connection read these files at any time, and must find them whole. */
function replace(path: string, write: (next: string) => void): void {
  const next = `${path}.new`;
  rmSync(next, { force: true });
  write(next);
  renameSync(next, path);
}

/** A connection outlives an engine that was killed, and nobody would use it again. */
export function endLeftConnection(folder: string): void {
  if (!existsSync(join(folder, 'control'))) return;
  spawnSync('ssh', ['-F', 'config', '-O', 'exit', DESTINATION], { cwd: folder, stdio: 'ignore', timeout: 1000 });
}

function clientConfig(server: ServerSettings, jump: string | null): string[] {
  const own = server.proxyCommand === undefined ? [] : [`ProxyCommand ${asking(server.proxyCommand)}`];
  return [
    `HostName ${server.host.replaceAll('%', '%%')}`,
    `Port ${server.port}`,
    `HostKeyAlias ${DESTINATION}`,
    'UserKnownHostsFile known_hosts',
    'GlobalKnownHostsFile /dev/null',
    'StrictHostKeyChecking ask',
    'CheckHostIP no',
    'UpdateHostKeys no',
    'VerifyHostKeyDNS no',
    'FingerprintHash sha256',
    `PreferredAuthentications ${METHODS[server.auth]}`,
    'NumberOfPasswordPrompts 1',
    ...keys(server),
    `ForwardAgent ${server.forwardAgent && process.env.SSH_AUTH_SOCK ? '$KEST_AGENT' : 'no'}`,
    'ControlPath control',
    'ConnectTimeout 12',
    'ServerAliveInterval 5',
    'ServerAliveCountMax 3',
    'TCPKeepAlive no', // the server asks for itself, and a short cut of the network is no reason to give up
    'EscapeChar none',
    'SendEnv LANG LC_*',
    ...variables(server.environment),
    ...(jump === null ? own : [`ProxyCommand ssh ${throughJump(jump, server).join(' ')}`]),
  ];
}

/**
 * What another machine on the way asks is for the person: they gave the server's password for the server alone. Nor is what
 * it says ssh's own word about the server.
 */
const asking = (command: string): string =>
  `env -u SSH_ASKPASS -u SSH_ASKPASS_REQUIRE sh -c ${quoted(`exec ${command}`)} 2>way`;

/** The last line that the person's own command has said. */
export function wordOnTheWay(folder: string): string | undefined {
  const said = join(folder, 'way');
  return existsSync(said) ? readFileSync(said, 'utf8').trim().split('\n').at(-1) : undefined;
}

/** Only over the connection that is open: without it ssh would open one of its own, and ask for passwords again. */
const ONLY_SHARED = ['-o', 'ControlMaster=no', '-o', 'ProxyCommand=false', '-o', 'LogLevel=ERROR'];

/** The options of every command on a connected server. */
export const SHARED = ['-F', 'config', ...ONLY_SHARED];

/** A proxy command runs in the person's shell otherwise, whichever that is. */
export const clientEnvironment = (): Record<string, string> => {
  const entries = Object.entries(process.env).filter((entry): entry is [string, string] => entry[1] !== undefined);
  return {
    ...Object.fromEntries(entries),
    SHELL: '/bin/sh',
    KEST_AGENT: process.env.SSH_AUTH_SOCK ?? '',
    TERM: 'xterm-256color',
  };
};

function throughJump(jump: string, { host, port }: ServerSettings): string[] {
  const place = ['-F', `../${jump}/config`, '-S', `../${jump}/control`];
  return [...place, ...ONLY_SHARED, '-W', `'[${host.replaceAll('%', '%%')}]:${port}'`, DESTINATION];
}

function keys({ auth, keyInVault }: ServerSettings): string[] {
  if (auth !== 'key') return [];
  return keyInVault ? ['IdentityFile none'] : ['IdentityFile identity', 'IdentitiesOnly yes'];
}

/** They are set in the terminals too, since few servers take them this way. Older versions of ssh know no escapes. */
function variables(environment: readonly string[]): string[] {
  const plain = environment.filter((line) => !/["\\]/.test(line));
  return plain.length > 0 ? [`SetEnv ${plain.map((line) => `"${line}"`).join(' ')}`] : [];
}
