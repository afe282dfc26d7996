// The engine's side of web pages in cards, put together.
import type { Database } from 'better-sqlite3';
import type { RemoteMachine } from '../machines/index.ts';
import type { KestSubject } from '../agent-tool/index.ts';
import type { Approvals } from '../approvals.ts';
import { Messenger } from '../messenger/index.ts';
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
  readonly approvals: Approvals;
  /** The engine's folder of data. */
  readonly folder: string;
  host(alias: string): RemoteMachine;
}

/** Whether a card or a profile of that id is anywhere: on a canvas, archived, closed or saved. */
function knownIn(db: Database): (id: string) => boolean {
  const found = db.prepare(`
    select 1 from nodes where id = @id
    union all select 1 from closed_cards where node = @id
    union all select 1 from portal_profiles where id = @id
    union all select 1 from saved_groups where instr(cards, '"' || @id || '"')
  `);
  return (id) => found.get({ id }) !== undefined;
}

/** Pages may load for long. */
const PATIENCE_MS = 60_000;

export class Portals {
  readonly areas: readonly EngineArea[];
  /** What `kest portal` does, and `kest whatsapp` for who looks for that. */
  readonly subjects: readonly KestSubject[];

  constructor({ db, workspaces, events, approvals, folder, host }: PortalsOptions) {
    const calls = new WindowCalls({ events, event: 'portal.call', subject: 'portals', patience: PATIENCE_MS });
    const profiles = new PortalProfiles({ db, workspaces, events });
    const messenger = new Messenger({ db, workspaces, events, approvals, calls });
    this.areas = [portalArea({ calls, profiles, tunnels: new Tunnels(host), isKnown: knownIn(db) }), messenger.area];
    const subject = portalSubject({ workspaces, messenger, pictures: new Pictures(folder) });
    const summary = 'read and send messages in the WhatsApp that is joined to this terminal';
    this.subjects = [subject, { ...subject, name: 'whatsapp', summary }];
  }
}
