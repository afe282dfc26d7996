// What agents do with the cards around their own, put together.
import type { Node } from '../../shared/workspace.ts';
import type { KestSubject } from '../agent-tool/index.ts';
import type { Messages } from '../agents/messages.ts';
import type { Approvals } from '../approvals.ts';
import type { Disks } from '../files/index.ts';
import type { Machines } from '../machines/index.ts';
import type { EngineServer } from '../server.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { Consent } from './consent.ts';
import { Copying } from './copying.ts';
import { cardSubject } from './kest-card.ts';
import { Shells, type ShellsOptions } from './shells.ts';

export interface LinkedCardsOptions extends ShellsOptions {
  readonly workspaces: Workspaces;
  readonly machines: Pick<Machines, 'book'>;
  readonly messages: Messages;
  readonly approvals: Approvals;
  readonly disks: Disks;
  readonly server: EngineServer;
  /** Where the file of a file card lies on this computer. */
  file(node: Node): string;
}

export { actSubject, textOf, type Act } from './acts.ts';
export { Consent } from './consent.ts';
export { found, titleOf } from './reached.ts';

/**
 * Made apart from the subject, so that the caller holds the instance and can hand the same one to
 * others.
 */
export function consentOf({ approvals, machines, server }: LinkedCardsOptions): Consent {
  return new Consent({
    approvals,
    // Read anew at each call, so a server that was added, changed or removed counts from the next
    // question on.
    servers: () => machines.book.servers,
    // The book has the change before it is announced, so that a list fetched upon the event can
    // contain it.
    trust(one) {
      machines.book.put({ ...one, trusted: true });
      server.send('servers.changed', {});
    },
    hasWindow: () => server.hasClient,
  });
}

/**
 * Joins shells, copying and messages into one subject. The consent has to be the one in use
 * elsewhere: it remembers what was allowed for the session, and a second one would ask again.
 */
export function linkedCards(options: LinkedCardsOptions, consent: Consent): KestSubject {
  const { disks, file, messages, server, workspaces } = options;
  const copying = new Copying(disks, server);
  return cardSubject({ workspaces, messages, consent, copying, file, shells: new Shells(options) });
}
