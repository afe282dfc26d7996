// Why ssh could not log in, from what it printed. `refused` waits for the person; `unreachable` and `timeout` are tried
// again by themselves.
import type { HostKey } from '../../shared/machine-records.ts';
import { EngineError } from '../method.ts';
import type { SecretKind } from './secrets.ts';
import type { ServerSettings } from './server-book.ts';

export const serverName = ({ name, alias }: Pick<ServerSettings, 'name' | 'alias'>): string => name || alias;

type Told = (server: ServerSettings, name: string) => string;

const LOGIN: Readonly<Record<string, Told>> = {
  password: ({ user }, name) => `“${name}” não aceitou a senha de ${user}.`,
  key: ({ user }, name) => `“${name}” não aceitou a chave de ${user}.`,
  system: ({ user }, name) => `“${name}” não aceitou nenhuma chave deste computador para ${user}.`,
};

/** The person has not yet trusted the key that this server shows, or one on the way to it. */
export class HostKeyQuestion extends EngineError {
  readonly hostKey: HostKey;

  constructor(hostKey: HostKey) {
    const what = hostKey.known === undefined ? 'ainda não foi confirmada' : 'mudou e nada foi enviado';
    super('refused', `A chave de “${hostKey.name}” ${what}.`);
    this.hostKey = hostKey;
  }
}

const KINDS: readonly [pattern: RegExp, code: string, told: Told][] = [
  [/^spawn ssh ENOENT/, 'refused', () => 'O programa ssh não está instalado neste computador.'],
  [
    /Permission denied|Too many authentication failures/,
    'refused',
    (server, name) => LOGIN[server.auth]!(server, name),
  ],
  [/Could not resolve hostname/, 'unreachable', ({ host }) => `O endereço ${host} não foi encontrado.`],
  [/Connection refused/, 'unreachable', ({ host, port }) => `${host} recusou a conexão na porta ${port}.`],
  [/timed out|[Tt]imeout/, 'timeout', (_, name) => `“${name}” não respondeu a tempo.`],
  [
    /No route to host|unreachable|Connection (closed|reset)|Broken pipe/,
    'unreachable',
    (_, name) => `Não deu para chegar a “${name}”.`,
  ],
];

const MISSING: Readonly<Record<SecretKind, string>> = {
  password: 'a senha',
  privateKey: 'a chave privada',
  passphrase: 'a senha da chave',
};

export const missingSecret = (server: ServerSettings, kind: SecretKind): EngineError =>
  new EngineError(
    'refused',
    `Não achei ${MISSING[kind]} de “${serverName(server)}” no cofre deste computador. Edite o servidor para guardá-la de novo.`,
  );

export function loginFailure(server: ServerSettings, printed: string): EngineError {
  const name = serverName(server);
  for (const [pattern, code, told] of KINDS)
    if (pattern.test(printed)) return new EngineError(code, told(server, name));
  const last = printed.trim().split('\n').at(-1);
  return new EngineError('failed', `Não deu para conectar a “${name}”${last ? `: ${last}` : '.'}`);
}
