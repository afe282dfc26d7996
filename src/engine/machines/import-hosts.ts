import { randomUUID } from 'node:crypto';
import { report } from '../../shared/report.ts';
import type { ServerBook, ServerSettings } from './server-book.ts';
import { checkedServer } from './server-check.ts';
import type { SSHHost } from './ssh-import.ts';

/** Adds the hosts that the book does not know yet, and answers how many. */
export function importHosts(book: ServerBook, hosts: readonly SSHHost[], group: string): number {
  const put = (server: ServerSettings): boolean => {
    try {
      book.put(checkedServer(server, book.servers));
      return true;
    } catch (error) {
      report(error); // the file may hold what only ssh itself can use
      return false;
    }
  };
  const added = hosts
    .filter((host) => !book.servers.some((server) => isSame(server, host)))
    .filter((host) => put(asServer(host, group)));
  for (const { alias, jump } of added) {
    const gate = hosts.find((host) => host.alias === jump?.split(',').at(-1));
    const through = gate && book.servers.find((server) => isSame(server, gate));
    if (through) put({ ...book.byAlias(alias)!, jumpServerID: through.id });
  }
  if (added.length > 0) book.addGroup(group);
  return added.length;
}

/** The person may have added the host by hand, under another name. */
const isSame = (server: ServerSettings, { alias, host, port, user }: SSHHost): boolean =>
  server.alias === alias || (server.host === host && server.port === port && server.user === user);

function asServer(found: SSHHost, group: string): ServerSettings {
  const { alias, host, port, user, keyPath, forwardAgent, proxyCommand } = found;
  return {
    id: randomUUID().toUpperCase(),
    alias,
    name: alias,
    group,
    host,
    port,
    user,
    auth: keyPath ? 'key' : 'system',
    keyPath,
    keyInVault: false,
    jumpServerID: null,
    environment: [],
    forwardAgent,
    production: false,
    trusted: false,
    ...(proxyCommand && { proxyCommand }),
  };
}
