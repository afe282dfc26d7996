// Agents that lead others, put together.
import type { KestSubject } from '../agent-tool/index.ts';
import type { Messages } from '../agents/messages.ts';
import type { Attention } from '../attention/index.ts';
import type { Consent } from '../linked-cards/index.ts';
import type { Machines } from '../machines/index.ts';
import type { EngineServer } from '../server.ts';
import type { Terminals } from '../terminals/index.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { teamSubject } from './kest-team.ts';
import { tellRoles } from './news-of-roles.ts';
import { Teams } from './teams.ts';

export interface TeamOptions {
  readonly workspaces: Workspaces;
  readonly terminals: Terminals;
  readonly messages: Messages;
  readonly machines: Pick<Machines, 'book'>;
  readonly attention: Attention;
  readonly consent: Consent;
  readonly server: EngineServer;
}

export function teamOf(options: TeamOptions): KestSubject {
  const { attention, machines, messages, workspaces } = options;
  const teams = new Teams(options);
  attention.goesOn = teams.goesOn.bind(teams);
  tellRoles(workspaces, messages);
  return teamSubject({ ...options, teams, servers: () => machines.book.servers });
}
