// Agents that lead others, put together.
import type { Database } from 'better-sqlite3';
import type { KestSubject } from '../agent-tool/index.ts';
import { saidLine } from '../agents/json-text.ts';
import type { Messages } from '../agents/messages.ts';
import { stoppedBy } from '../agents/service-fault.ts';
import type { Attention } from '../attention/index.ts';
import type { Consent } from '../linked-cards/index.ts';
import type { Machines } from '../machines/index.ts';
import type { EngineServer } from '../server.ts';
import type { Terminals } from '../terminals/index.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { teamSubject } from './kest-team.ts';
import { KeptTasks } from './kept-tasks.ts';
import { tellRoles } from './news-of-roles.ts';
import { Teams, type News } from './teams.ts';

export interface TeamOptions {
  readonly db: Database;
  readonly workspaces: Workspaces;
  readonly terminals: Terminals;
  readonly messages: Messages;
  readonly machines: Pick<Machines, 'book'>;
  readonly attention: Attention;
  readonly consent: Consent;
  readonly server: EngineServer;
}

/**
 * One Teams serves both sides: the hooks set here feed it with what happens, and the returned
 * subject lets Maestros ask it.
 */
export function teamOf(options: TeamOptions): KestSubject {
  const { attention, db, machines, messages, workspaces } = options;
  const callPerson = ({ card, fault, said }: News): void => {
    if (attention.items.some(({ node }) => node === card)) return; // they know more
    // A fault gives its own heading and the agent's last words; without one the text stays empty.
    attention.missed(card, fault ? stoppedBy(fault) : 'Perguntou', fault ? saidLine(said) : '');
  };
  const teams = new Teams({ workspaces, messages, kept: new KeptTasks(db), callPerson });
  // Cards without a leader may come through here too; `follow` drops them.
  messages.told.on((card) => teams.follow(card));
  // Bound, since `attention` calls it as its own member while it works on the state of `teams`.
  attention.goesOn = teams.goesOn.bind(teams);
  tellRoles(workspaces, messages);
  // A function, so that a server added later is known to the next command.
  return teamSubject({ ...options, teams, servers: () => machines.book.servers });
}
