/*
 * Puts together what the engine offers for files and git. The local programs and the record of
 * stages go into one disk for this computer, and `Disks` joins that disk with the way to reach a
 * server by its alias. The file area, the git area and the caller all get the same `Disks`.
 */
import { homedir } from 'node:os';
import type { Database } from 'better-sqlite3';
import type { Environment } from '../../shared/engine-place.ts';
import type { Node } from '../../shared/workspace.ts';
import { droppedFolder } from '../data-folder.ts';
import { gitArea, type GitAreaOptions } from '../git/area.ts';
import type { RemoteMachine } from '../machines/index.ts';
import type { EngineArea, Events } from '../method.ts';
import { LocalPrograms } from '../programs.ts';
import { terminalEnvironment } from '../terminals/environment.ts';
import { FileArea } from './area.ts';
import { Disks } from './disks.ts';
import { FileDrafts } from './drafts.ts';
import { LocalDisk } from './local-disk.ts';
import { Stages } from './stages.ts';

export interface FileOptions {
  readonly db: Database;
  /** A file of this computer was written by the window. */
  written(path: string, size: number): void;
  readonly env: Environment;
  /** The engine's folder of data. */
  readonly folder: string;
  readonly events: Events;
  host(alias: string): RemoteMachine;
  node(workspace: string, node: string): Node | undefined;
  readonly tasks: GitAreaOptions['tasks'];
}

export { Copies } from './copies.ts';
export { pathFrom, type Disks } from './disks.ts';

/** `disks`: for whoever else copies files. */
export function filesOf({ db, env, folder, events, host, node, tasks, written }: FileOptions): {
  areas: EngineArea[];
  disks: Disks;
} {
  const programs = new LocalPrograms(terminalEnvironment(env));
  const stages = new Stages(db);
  // Not awaited, so the areas are returned without waiting for it. The same `Stages` goes into the
  // local disk below, which enters its new stages there.
  void stages.removeLeft();
  const disks = new Disks(new LocalDisk(programs, droppedFolder(folder), homedir(), stages), host);
  const areas = [
    new FileArea({ disks, drafts: new FileDrafts(db), events, env, node, written }).area,
    gitArea({ disks, tasks }),
  ];
  return { areas, disks };
}
