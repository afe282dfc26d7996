// The first setup of this computer and the installing of coding agents, put together.
import type { Database } from 'better-sqlite3';
import type { Environment } from '../../shared/engine-place.ts';
import type { EngineArea, Events } from '../method.ts';
import type { Terminals } from '../terminals/index.ts';
import { thisComputer } from '../terminals/windows.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { AgentInstalls } from './agent-installs.ts';
import { areaOf } from './area.ts';
import { SetupMarks } from './marks.ts';
import { Setup } from './setup.ts';
import { computerHere } from './windows.ts';

export interface SetupSurroundings {
  readonly db: Database;
  readonly env: Environment;
  readonly events: Events;
  readonly workspaces: Workspaces;
  readonly terminals: Terminals;
}

export function setupArea({ db, env, events, workspaces, terminals }: SetupSurroundings): EngineArea {
  const marks = new SetupMarks(db);
  const computer = computerHere(env);
  const installs = new AgentInstalls({ places: terminals.places, marks, events });
  workspaces.changed.on((change) => installs.changed(change));
  terminals.instead = installs.start.bind(installs);
  const setup = new Setup({
    ...{ computer, marks, events, machine: thisComputer(computer.env) },
    isKnown: () => workspaces.list().length > 0 || workspaces.archived().length > 0,
    show: terminals.show.bind(terminals),
    tmuxInstalled: terminals.tmuxInstalled,
  });
  return areaOf(setup, installs);
}
