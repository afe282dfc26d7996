// Why ssh could not log in, from what it or the library in its place has said. `refused` waits for the person; `unreachable` and `timeout` are tried
// again by themselves.
import type { HostKey } from '../../shared/machine-records.ts';
import { say, type Said } from '../../shared/said.ts';
import { EngineError, told } from '../method.ts';
import type { SecretKind } from './secrets.ts';
import type { ServerSettings } from './server-book.ts';

export const serverName = ({ name, alias }: Pick<ServerSettings, 'name' | 'alias'>): string => name || alias;

type Told = (server: ServerSettings, name: string) => Said;

const LOGIN: Readonly<Record<string, Told>> = {
  password: ({ user }, name) => say('“%@” não aceitou a senha de %@.', name, user),
  key: ({ user }, name) => say('“%@” não aceitou a chave de %@.', name, user),
  system: ({ user }, name) => say('“%@” não aceitou nenhuma chave deste computador para %@.', name, user),
};

/** The person has not yet trusted the key that this server shows, or one on the way to it. */
export class HostKeyQuestion extends EngineError {
  readonly hostKey: HostKey;

  constructor(hostKey: HostKey) {
    const text =
      hostKey.known === undefined
        ? 'A chave de “%@” ainda não foi confirmada.'
        : 'A chave de “%@” mudou e nada foi enviado.';
    super('refused', say(text, hostKey.name));
    this.hostKey = hostKey;
  }
}

const KINDS: readonly [pattern: RegExp, code: string, told: Told][] = [
  [
    /^spawn ssh ENOENT/,
    'refused',
    () => say('O programa ssh não está instalado neste computador. Instale o OpenSSH e conecte de novo.'),
  ],
  [
    /Permission denied|Too many authentication failures|authentication methods failed/,
    'refused',
    (server, name) => LOGIN[server.auth]!(server, name),
  ],
  [
    /Could not resolve hostname|ENOTFOUND|EAI_AGAIN/,
    'unreachable',
    ({ host }) => say('O endereço %@ não foi encontrado. Confira-o em Editar servidor.', host),
  ],
  [
    /Connection refused|ECONNREFUSED/,
    'unreachable',
    ({ host, port }) =>
      say('%@ recusou a conexão na porta %@. Confira a porta e se o servidor SSH está ligado.', host, String(port)),
  ],
  [
    /[Tt]imed out|[Tt]imeout|ETIMEDOUT/,
    'timeout',
    (_, name) => say('“%@” não respondeu a tempo. Confira a rede e se a máquina está ligada.', name),
  ],
  [
    /No route to host|unreachable|E(HOST|NET)UNREACH|ECONNRESET|Connection (closed|reset)|Broken pipe/,
    'unreachable',
    (_, name) => say('Não deu para chegar a “%@”. Confira a rede e se a máquina está ligada.', name),
  ],
];

const MISSING: Readonly<Record<SecretKind, string>> = {
  password: 'Não achei a senha de “%@” no cofre deste computador. Edite o servidor para guardá-la de novo.',
  privateKey: 'Não achei a chave privada de “%@” no cofre deste computador. Edite o servidor para guardá-la de novo.',
  passphrase: 'Não achei a senha da chave de “%@” no cofre deste computador. Edite o servidor para guardá-la de novo.',
};

export const missingSecret = (server: ServerSettings, kind: SecretKind): EngineError =>
  told('refused', MISSING[kind], serverName(server));

/** Why a program did not run over a connection that is there, as ssh and the library say it. */
export function refusedSession(printed: string): EngineError | null {
  if (!/Session open refused|Channel open failure: open failed/.test(printed)) return null;
  return told('refused', 'O servidor não abre mais sessões ao mesmo tempo (MaxSessions). Feche um terminal dele.');
}

/** What there was to answer when ssh asked for the password of the person's key. */
export type KeyPassword = 'missing' | 'given';

/** ssh asks for it once the server has taken the key, so only the key is in the way. */
export function lockedKey(server: ServerSettings, password: KeyPassword): EngineError {
  if (password === 'given')
    return told('refused', 'Não consegui abrir a chave privada: ela está incompleta, ou a senha dela não confere.');
  if (server.auth === 'key') return missingSecret(server, 'passphrase');
  return told('refused', 'A chave para “%@” tem uma senha. Abra-a com ssh-add e conecte de novo.', serverName(server));
}

export function loginFailure(server: ServerSettings, printed: string): EngineError {
  const name = serverName(server);
  for (const [pattern, code, reason] of KINDS) {
    if (pattern.test(printed)) return new EngineError(code, reason(server, name));
  }
  const last = printed.trim().split('\n').at(-1);
  if (!last) return told('failed', 'Não deu para conectar a “%@”.', name);
  return told('failed', 'Não deu para conectar a “%@”: %@', name, last);
}
