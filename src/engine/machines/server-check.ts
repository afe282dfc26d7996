// What a server's settings may hold. They come to stand in command lines and in an ssh configuration, where a space, a
// quote or a leading dash would begin something else.
import { domainToASCII } from 'node:url';
import { told } from '../method.ts';
import type { ServerSettings } from './server-book.ts';

const HOST = /^[A-Za-z0-9_:][A-Za-z0-9_.:%-]*$/;
const USER = /^[^-\s"'`$%\\;&<>|(){}\p{Cc}][^\s"'`$%;&<>|(){}\p{Cc}]*$/u;
const VARIABLE = /^[A-Za-z_][A-Za-z0-9_]*=/;
const CONTROL = /[^\t\P{Cc}]/u;

const refuse = (text: string): never => {
  throw told('refused', text);
};

/** Names with other letters are looked up in their ASCII form. */
const plainHost = (host: string): string => (/^[\x00-\x7f]*$/.test(host) ? host : domainToASCII(host));

/** The settings in the form in which they are stored. */
export function checkedServer(server: ServerSettings, all: readonly ServerSettings[]): ServerSettings {
  const host = plainHost(server.host.trim());
  if (!HOST.test(host)) refuse('o host só pode ter letras, números, pontos, hífens e dois-pontos.');
  if (!Number.isInteger(server.port) || server.port < 1 || server.port > 65535) refuse('a porta vai de 1 a 65535.');
  if (server.user !== '' && (!USER.test(server.user) || server.user.endsWith('\\'))) {
    refuse('o usuário tem caracteres que o ssh não aceita.');
  }
  if (!['password', 'key', 'system'].includes(server.auth)) refuse('esta forma de autenticação não existe.');
  if (CONTROL.test(server.keyPath ?? '')) refuse('o caminho da chave tem caracteres de controle.');
  if (server.environment.some((line) => !VARIABLE.test(line) || CONTROL.test(line))) {
    refuse('as variáveis de ambiente precisam ter a forma NOME=valor, uma por linha.');
  }
  checkJumps(server, all);
  return { ...server, host, group: server.group || null };
}

function checkJumps(server: ServerSettings, all: readonly ServerSettings[]): void {
  const seen = new Set([server.id]);
  for (let next = server.jumpServerID; next !== null;) {
    if (seen.has(next)) refuse('os saltos voltam para este mesmo servidor.');
    seen.add(next);
    const jump = all.find(({ id }) => id === next) ?? refuse('o servidor do salto não existe mais.');
    next = jump.jumpServerID;
  }
}
