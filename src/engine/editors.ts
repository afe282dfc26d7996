// How a code editor reaches the servers: by the person's own ssh, which finds them as `kestrun-ALIAS` in a file of the
// engine. Their entries lead to the connection that the terminals share, so nobody has to log in again; without it the
// editor logs in by itself. No secret is in that file.
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join, posix } from 'node:path';
import type { Server } from '../shared/machine-records.ts';
import { parseTarget, type Target } from '../shared/target.ts';
import { str, strings } from '../shared/validate.ts';
import { fullPath } from './full-path.ts';
import { method, noParams, params, type EngineArea } from './method.ts';

type EditorServer = Pick<Server, 'id' | 'alias' | 'host' | 'port' | 'user' | 'auth' | 'keyInVault' | 'jumpServerID'>;

/** What is needed of the servers. */
export interface EditorMachines {
  readonly book: { readonly servers: readonly EditorServer[] };
  /** Holds the server's shared connection (`control`), its key (`known_hosts`) and the person's (`identity`). */
  folderOf(alias: string): string;
  host(alias: string): { connect(): Promise<{ home: string }> };
}

export interface EditorOptions {
  /** The engine's folder of data. */
  folder: string;
  /** The person's home folder. */
  home: string;
  machines: EditorMachines;
}

const hostName = (alias: string) => `kestrun-${alias}`;

/** ssh reads a path with blanks in quotes, and takes a percent sign for the beginning of a variable. */
const value = (text: string) => `"${text.replaceAll('%', '%%')}"`;

function editorEntry(server: EditorServer, folder: string, jump: string | undefined): string {
  const { alias, host, port, user, auth, keyInVault } = server;
  const lines = [
    `HostName ${value(host)}`,
    `Port ${port}`,
    ...(user ? [`User "${user}"`] : []), // a “#” would begin a comment, and the person's whole file be refused
    `ControlPath ${value(join(folder, 'control'))}`,
    'ControlMaster no',
    'HostKeyAlias kestrun',
    `UserKnownHostsFile ${value(join(folder, 'known_hosts'))}`,
    ...(auth === 'key' && !keyInVault ? [`IdentityFile ${value(join(folder, 'identity'))}`, 'IdentitiesOnly yes'] : []),
    ...(jump === undefined ? [] : [`ProxyJump ${hostName(jump)}`]),
  ];
  return [`Host ${hostName(alias)}`, ...lines.map((line) => `  ${line}`), ''].join('\n');
}

/** Written beside its place first: ssh never meets half a file. */
function replaceFile(path: string, text: string, mode = 0o600): void {
  const next = `${path}.kestrun-new`;
  writeFileSync(next, text, { mode });
  renameSync(next, path);
}

/** The person's own ssh configuration, and the line in it that names the engine's file. */
class PersonalConfig {
  readonly includeLine: string;
  private readonly folder: string;
  private readonly included: string;

  constructor(home: string, included: string) {
    this.folder = join(home, '.ssh');
    this.included = included;
    this.includeLine = `Include "${included}"`;
  }

  get includes(): boolean {
    return this.text.split('\n').some((line) => /^\s*include\b/i.test(line) && line.includes(this.included));
  }

  /** At the top: further down the line would belong to the hosts above it. */
  include(): void {
    if (this.includes) return;
    const { path, text } = this;
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const there = existsSync(path);
    if (there) copyFileSync(path, join(this.folder, 'config.kestrun-backup'));
    replaceFile(path, `${this.includeLine}\n\n${text}`, there ? statSync(path).mode & 0o777 : 0o600);
  }

  /** Some keep the file elsewhere and only a link to it here. */
  private get path(): string {
    const path = join(this.folder, 'config');
    return existsSync(path) ? realpathSync(path) : path;
  }

  private get text(): string {
    return existsSync(this.path) ? readFileSync(this.path, 'utf8') : '';
  }
}

export function editorArea({ folder, home, machines }: EditorOptions): EngineArea {
  const file = join(folder, 'editor-servers.conf');
  const personal = new PersonalConfig(home, file);

  const writeServers = (): void => {
    const { servers } = machines.book;
    const entries = servers.map((server) => {
      const jump = servers.find(({ id }) => id === server.jumpServerID);
      return editorEntry(server, machines.folderOf(server.alias), jump?.alias);
    });
    replaceFile(file, entries.join('\n'));
  };

  const absolute = async (target: Target, paths: readonly string[]): Promise<string[]> => {
    if (paths.every((path) => posix.isAbsolute(path))) return [...paths];
    const root = target.kind === 'local' ? home : (await machines.host(target.alias).connect()).home;
    return paths.map((path) => fullPath(path, root));
  };

  return {
    features: ['editors'],
    methods: {
      'editor.ssh': method(params({ alias: str }), async ({ alias }) => {
        await machines.host(alias).connect();
        writeServers();
        return { included: personal.includes, includeLine: personal.includeLine, host: hostName(alias) };
      }),
      'editor.include': method(noParams, () => personal.include()),
      'files.resolve': method(params({ target: parseTarget, paths: strings }), async ({ target, paths }) => ({
        paths: await absolute(target, paths),
      })),
    },
  };
}
