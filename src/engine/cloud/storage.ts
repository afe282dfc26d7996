/*
 * Keeps cloud accounts as JSON records in SQLite, with a map in memory that answers the reads. The
 * rows are read once, when the storage is made, and are corrected for the restart on the way in;
 * later changes go to the database and then to the map. Building an edited account stores nothing:
 * it lasts only once it is given to put.
 */
import type { Database } from 'better-sqlite3';
import { randomUUID } from 'node:crypto';
import type { CloudAccount, CloudAccountInput, CloudAws } from '../../shared/cloud.ts';
import { splitRole } from '../../shared/cloud-rules.ts';
import { told } from '../method.ts';

/** What is kept of an account. Its secret lies in the vault, its login in a folder of its own. */
export interface StoredCloud extends Omit<CloudAccount, 'providerTitle' | 'workspaces' | 'aws'> {
  readonly provider: 'gcloud' | 'aws';
  readonly aws: Omit<CloudAws, 'hasSecret'> | null;
}

const SCHEMA = `
  -- in the order of their rowids
  create table if not exists cloud_accounts (
    id text primary key,
    record text not null
  );
`;

/** What was true only while the last engine ran. */
function afterStart(account: StoredCloud): StoredCloud {
  const { access, session } = account;
  // A free period with an end still ahead survives a restart; one bound to the running engine does
  // not.
  const isOver = access.freeUntilQuit || (access.freeUntil !== null && access.freeUntil <= Date.now());
  // The process that would have finished a login or check is gone, so such a state would never
  // resolve by itself.
  const waits = session.state === 'loggingIn' || session.state === 'checking';
  // The correction is made in memory only. The row keeps its old text until the next put, and is
  // corrected again at each start until then.
  return {
    ...account,
    ...(isOver && { access: { ...access, mode: 'ask', freeUntil: null, freeUntilQuit: false } }),
    ...(waits && { session: { ...session, state: 'unknown' } }),
  };
}

export class CloudStorage {
  private readonly db: Database;
  private readonly accounts: Map<string, StoredCloud>;

  constructor(db: Database) {
    this.db = db;
    db.exec(SCHEMA);
    const rows = db.prepare('select record from cloud_accounts order by rowid').pluck().all() as string[];
    const read = rows.map((record) => inItsPlace(afterStart(JSON.parse(record) as StoredCloud)));
    this.accounts = new Map(read.map((account) => [account.id, account]));
  }

  /** In the order in which they were made. */
  get all(): StoredCloud[] {
    return [...this.accounts.values()];
  }

  find(id: string): StoredCloud | undefined {
    return this.accounts.get(id);
  }

  get(id: string): StoredCloud {
    const account = this.accounts.get(id);
    if (!account) throw told('missing', 'Esta conta não existe mais.');
    return account;
  }

  put(given: StoredCloud): void {
    const account = inItsPlace(given);
    // An upsert keeps the rowid of an existing row, and with it the account's place in the order.
    // Deleting and inserting anew would move it to the end after a restart.
    this.db
      .prepare(
        `insert into cloud_accounts (id, record) values (?, ?) on conflict (id) do update set record = excluded.record`,
      )
      .run(account.id, JSON.stringify(account));
    // Set after the write, so a database error leaves the map as it was. Setting a known key keeps
    // its position too.
    this.accounts.set(account.id, account);
  }

  drop(id: string): void {
    this.db.prepare('delete from cloud_accounts where id = ?').run(id);
    this.accounts.delete(id);
  }
}

/** A company's sign-on works in the AWS account of the chosen role, which people know by its name. */
function inItsPlace(account: StoredCloud): StoredCloud {
  const { aws, project, projects } = account;
  if (aws?.auth !== 'sso') return account;
  const accountId = splitRole(project)?.account ?? null;
  const group = projects?.find(({ id }) => id === project)?.group;
  // With the account id 123 and the group “Acme · 123”, the ending is six characters long and
  // “Acme” remains as the name. Without such a group the earlier name stays, but only while the id
  // is the same, so a name never passes to another account.
  const end = ` · ${accountId}`;
  const known = accountId !== null && accountId === aws.accountId ? aws.accountName : null;
  return {
    ...account,
    aws: { ...aws, accountId, accountName: group?.endsWith(end) ? group.slice(0, -end.length) : known },
  };
}

const NEW = {
  email: null,
  loggedInAt: null,
  sessionHours: null,
  sessionLearned: false,
  session: { state: 'unknown', since: null, checkedAt: null, message: null },
  projects: null,
  log: [],
} as const;

/** The account as the person wants it; what they do not choose stays. */
export function edited(old: StoredCloud | undefined, input: CloudAccountInput): StoredCloud {
  const { sessionHours, aws, mode, project, region } = input;
  // Ending up with gcloud discards the AWS part below, so changing back later starts without it.
  const provider = input.provider ?? old?.provider ?? 'gcloud';
  // Only this setting outlives an edit of the access; a running free period ends with it. A new
  // account starts with the question on.
  const { askDestructive = true } = old?.access ?? {};
  // Zero hours in the input means that none were chosen. With 8 learned, an input of 0 keeps 8 as
  // learned, while 12 gives 12 as chosen. Going from a chosen 12 to 0 leaves null, since a chosen
  // length is not taken for a learned one.
  const learned = old?.sessionLearned ? old.sessionHours : null;
  return {
    ...(old ?? { ...NEW, id: randomUUID() as string }),
    provider,
    name: input.name,
    group: input.group,
    project: project || null,
    region: region || null,
    access: { mode, freeUntil: null, freeUntilQuit: false, askDestructive },
    sessionHours: sessionHours > 0 ? sessionHours : learned,
    sessionLearned: sessionHours === 0 && learned !== null,
    warnMinutes: input.warnMinutes,
    applicationDefault: input.applicationDefault,
    aws: provider === 'aws' ? editedAws(old?.aws ?? null, aws) : null,
  };
}

function editedAws(old: StoredCloud['aws'], aws: CloudAccountInput['aws']): NonNullable<StoredCloud['aws']> {
  const before = old ?? { auth: 'sso', accountName: null, accountId: null };
  // A field missing from the input keeps its earlier value, or becomes null if there was none; a
  // new account without a given kind of login gets sso.
  const { auth = before.auth, ssoStartUrl, ssoRegion, accessKeyId } = aws ?? {};
  return {
    ...{ accountName: before.accountName, accountId: before.accountId, auth },
    ssoStartUrl: ssoStartUrl ?? old?.ssoStartUrl ?? null,
    ssoRegion: ssoRegion ?? old?.ssoRegion ?? null,
    accessKeyId: accessKeyId ?? old?.accessKeyId ?? null,
  };
}
