// The engine's side of web pages in cards, put together.
import type { Database } from 'better-sqlite3';
import type { RemoteMachine } from '../machines/index.ts';
import type { KestSubject } from '../agent-tool/index.ts';
import type { EngineArea, Events } from '../method.ts';
import { WindowCalls } from '../window-calls.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { portalArea } from './area.ts';
import { portalSubject } from './kest-portal.ts';
import { Pictures } from './pictures.ts';
import { PortalProfiles } from './profiles.ts';
import { Tunnels } from './tunnels.ts';

export interface PortalsOptions {
  readonly db: Database;
  readonly workspaces: Workspaces;
  readonly events: Events;
  /** The engine's folder of data. */
  readonly folder: string;
  host(alias: string): RemoteMachine;
}

/** Pages may load for long. */
const PATIENCE_MS = 60_000;

export class Portals {
  readonly area: EngineArea;
  /** What `kest portal` does. */
  readonly subject: KestSubject;

  constructor({ db, workspaces, events, folder, host }: PortalsOptions) {
    const calls = new WindowCalls({ events, event: 'portal.call', subject: 'portals', patience: PATIENCE_MS });
    const profiles = new PortalProfiles({ db, workspaces, events });
    this.area = portalArea({ calls, profiles, tunnels: new Tunnels(host) });
    this.subject = portalSubject({ workspaces, calls, pictures: new Pictures(folder) });
  }
}
