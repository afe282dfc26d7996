// The named profiles that portals can share. The engine knows their names and which cards use them; cookies and site data
// lie with the window.
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { changeNodes } from '../../shared/draft.ts';
import type { Node } from '../../shared/workspace.ts';
import { told, type Events } from '../method.ts';
import type { Workspaces } from '../workspaces/index.ts';

export interface PortalProfile {
  readonly id: string;
  readonly name: string;
}

const SCHEMA = `
  -- in the order of their rowids
  create table if not exists portal_profiles (
    id text primary key,
    name text not null
  );
`;

export interface PortalProfilesOptions {
  readonly db: Database;
  readonly workspaces: Pick<Workspaces, 'list' | 'archived' | 'find' | 'change' | 'changed'>;
  readonly events: Events;
}

export class PortalProfiles {
  private readonly options: PortalProfilesOptions;

  constructor(options: PortalProfilesOptions) {
    this.options = options;
    options.db.exec(SCHEMA);
    // cards come back from the history, from copies and with a step taken back, and may name a profile that has gone since
    options.workspaces.changed.on(({ id, after }) => {
      if (after.nodes.some(namesProfile)) setImmediate(() => this.takeOff(id));
    });
  }

  /** In the order in which they were made. */
  get all(): PortalProfile[] {
    return this.options.db.prepare('select id, name from portal_profiles order by rowid').all() as PortalProfile[];
  }

  create(name: string): string {
    this.mustBeFree(name);
    const id = randomUUID();
    this.options.db.prepare('insert into portal_profiles (id, name) values (?, ?)').run(id, name);
    this.announce();
    return id;
  }

  rename(id: string, name: string): void {
    this.mustBeFree(name, id);
    const { changes } = this.options.db.prepare('update portal_profiles set name = ? where id = ?').run(name, id);
    if (changes === 0) throw told('missing', 'Este perfil não existe mais.');
    this.announce();
  }

  /** Its portals go back to cookies of their own. */
  delete(id: string): void {
    const { db, workspaces } = this.options;
    db.prepare('delete from portal_profiles where id = ?').run(id);
    for (const workspace of [...workspaces.list(), ...workspaces.archived()]) this.takeOff(workspace.id);
    this.announce();
  }

  private mustBeFree(name: string, own?: string): void {
    const same = (other: string): boolean => other.localeCompare(name, undefined, { sensitivity: 'accent' }) === 0;
    if (this.all.some((profile) => profile.id !== own && same(profile.name))) {
      throw told('refused', 'Já existe um perfil com este nome.');
    }
  }

  private takeOff(workspace: string): void {
    const { workspaces } = this.options;
    const known = new Set(this.all.map(({ id }) => id));
    const isStray = (node: Node): boolean => namesProfile(node) && !known.has(node.browser!.profile!);
    if (!workspaces.find(workspace)?.nodes.some(isStray)) return;
    workspaces.change(workspace, (draft) =>
      changeNodes(draft, isStray, (node) => ({ ...node, browser: { ...node.browser!, profile: null } })),
    );
  }

  private announce(): void {
    this.options.events.send('portal.profiles.changed', { profiles: this.all });
  }
}

const namesProfile = ({ browser }: Node): boolean => typeof browser?.profile === 'string';
