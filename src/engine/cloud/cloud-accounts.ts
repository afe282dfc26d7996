// The person's accounts at cloud providers: who is signed in, for how long, and what agents may do with them. Every change is
// told whole; the window never asks again.

import type { Database } from 'better-sqlite3';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { CloudAccess, CloudAccountInput, CloudLogEntry, CloudProject, CloudSession } from '../../shared/cloud.ts';
import { needsLogin, usesAccessKey } from '../../shared/cloud-rules.ts';
import { report } from '../../shared/report.ts';
import { told, type Events } from '../method.ts';
import type { Result } from '../run-program.ts';
import { StateEvent } from '../state-event.ts';
import type { Vault } from '../vault/index.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { AmazonCloud } from './amazon.ts';
import { GoogleCloud } from './google.ts';
import type { CloudProvider, Look } from './provider.ts';
import { lengthBy } from './session-length.ts';
import { CloudStorage, edited, type StoredCloud } from './storage.ts';
import { complaint, meaningOf } from './tool-words.ts';
import { MissingTool, type CloudTools } from './tools.ts';

export interface CloudOptions {
  readonly db: Database;
  readonly vault: Vault;
  readonly workspaces: Pick<Workspaces, 'list' | 'find' | 'changed' | 'listed'>;
  readonly events: Events;
  readonly tools: CloudTools;
  /** The engine's folder of data. */
  readonly folder: string;
  readonly platform: NodeJS.Platform;
}

/**
 * `untilQuit` wins over `duration`, and neither counts unless the mode is free.
 */
export interface AccessWish extends Pick<CloudAccess, 'mode' | 'askDestructive'> {
  /** Seconds; null has no end. */
  readonly duration?: number | null;
  readonly untilQuit?: boolean;
}

const SECRET = 'secretKey';
/** The window waits for a list of projects no longer than half a minute. */
const LIST_MS = 15_000;
/** The window shows the last few. */
const MOST_LOGGED = 50;

/**
 * The vault is written, read, listed and cleared under this one key. Changing its form would leave
 * stored secrets out of reach.
 */
const ownerOf = (id: string): string => `cloud-account:${id}`;
const iso = (time: number | null): string | null => (time === null ? null : new Date(time).toISOString());

/**
 * Records live in the storage, and their changes go through `put`, which stores first and
 * announces after. A waiting login and running looks are kept in memory alone and laid over the
 * stored session by `stateOf`, so a restart leaves no account stuck in “checking”.
 */
export class CloudAccounts {
  private readonly options: CloudOptions;
  private readonly storage: CloudStorage;
  private readonly providers: Readonly<Record<StoredCloud['provider'], CloudProvider>>;
  private readonly told: StateEvent;
  /**
   * One browser login at a time, for all accounts together. It is set back to null by `logIn`, not
   * by whoever cancels.
   */
  private login: { readonly account: string; readonly stop: AbortController } | null = null;
  /** What is told of the sessions that are being looked at. Their records keep what was known until there is an answer. */
  private readonly looking = new Map<string, CloudSession['state']>();
  /**
   * A single timer, set for the soonest end among all accounts.
   */
  private freeTimer: NodeJS.Timeout | undefined;

  constructor(options: CloudOptions) {
    const { db, vault, workspaces, events, tools, folder } = options;
    this.options = options;
    this.storage = new CloudStorage(db);
    const own = join(folder, 'cloud');
    this.providers = {
      gcloud: new GoogleCloud(tools, own),
      aws: new AmazonCloud(tools, own, (id) => vault.get(ownerOf(id), SECRET)),
    };
    this.told = new StateEvent(events, 'cloud.changed');
    // how many workspaces show each account
    const count = (): void => void (this.storage.all.length > 0 && this.announce());
    // Cards of other kinds come and go often; only those with an account can change the count.
    workspaces.changed.on(({ gone, come }) => {
      if ([...gone, ...come].some(({ cloud }) => cloud)) count();
    });
    workspaces.listed.on(count);
    // Free times are stored, so one may have run out while the engine was not running. It is then
    // ended at once.
    this.watchFreeTimes();
  }

  get isSupported(): boolean {
    return this.options.platform !== 'win32';
  }

  get state(): object {
    const { tools } = this.options;
    // Two accounts in one group give it once, and accounts without a group add nothing.
    const accounts = this.storage.all;
    return {
      supported: this.isSupported,
      loggingIn: this.login?.account ?? null,
      accounts: accounts.map((account) => this.described(account)),
      groups: [...new Set(accounts.flatMap(({ group }) => group ?? []))],
      ...tools.state,
    };
  }

  /** The names of accounts are the titles of their cards. */
  nameOf(id: string): string {
    return this.storage.get(id).name;
  }

  find(id: string): StoredCloud | undefined {
    return this.storage.find(id);
  }

  providerOf({ provider }: StoredCloud): CloudProvider {
    return this.providers[provider];
  }

  save(input: CloudAccountInput): { account: object } {
    const old = input.id === undefined ? undefined : this.storage.get(input.id);
    // With an `id` the stored record is the base for the edit; without one there is none, and a
    // new account is made.
    const account = edited(old, input);
    this.put(account);
    return { account: this.described(account) };
  }

  delete(id: string): void {
    const { vault, folder } = this.options;
    this.storage.get(id);
    // The login is stopped before its record and folder go, since the tool works in that folder.
    if (this.login?.account === id) this.cancelLogin();
    this.storage.drop(id);
    vault.forget(ownerOf(id));
    // `force` lets an account that never had a folder be deleted too.
    rmSync(join(folder, 'cloud', id), { recursive: true, force: true });
    this.announce();
  }

  async setSecret(id: string, secret: string): Promise<void> {
    this.storage.get(id);
    await this.options.vault.set(ownerOf(id), SECRET, secret);
    // The secret itself is not in the state, but `hasSecret` is, and it may just have changed.
    this.announce();
  }

  /** The browser asks the person; an access key is only tried. */
  async logIn(id: string): Promise<{ email?: string }> {
    const account = this.storage.get(id);
    // A key needs no browser, so it can be tried even while another account's login waits there.
    if (usesAccessKey(account)) return this.tryKey(account);
    if (this.login) throw told('refused', 'Outro login já espera no navegador.');
    const stop = new AbortController();
    this.login = { account: id, stop };
    this.announce();
    try {
      const result = await this.providerOf(account).login(account, stop.signal);
      const said = complaint(result);
      if (result.code !== 0 && said) throw told('failed', 'Não deu para entrar em “%@”: %@', account.name, said);
      if (result.code !== 0) throw told('failed', 'O login não terminou.');
      // The list is read before the look, because an AWS account with no role chosen is looked at
      // through the first role offered. The record is read again, as it may have been edited while
      // the browser was open. Null means the list could not be read, which is not the same as an
      // empty one.
      const projects = await this.providerOf(account)
        .projects(this.storage.get(id))
        .catch(() => null);
      // The new list is only lent to this look. It is stored by `signedIn`, once the login has
      // proved valid.
      const look = await this.providerOf(account).look({ ...this.storage.get(id), ...(projects && { projects }) });
      if (look.state !== 'valid') {
        // Only a list that was read and came back empty shows that there is no access; null gets
        // the general message.
        const hasNone = this.providerOf(account).isOpen(account) && projects?.length === 0;
        throw told(
          'failed',
          hasNone ? 'A empresa ainda não deu acesso a nenhuma conta da AWS.' : 'O login não terminou.',
        );
      }
      // Cleared before `signedIn` announces, or the account would still be told as logging in.
      this.login = null;
      this.signedIn(id, look, projects);
      return look.email ? { email: look.email } : {};
    } catch (error) {
      this.login = null;
      this.announce();
      // A cancelled tool ends like a failed one, so the signal decides which it was.
      if (stop.signal.aborted) return {}; // the person asked for it
      throw readable(error);
    }
  }

  cancelLogin(): void {
    // Only asks the tool to stop. The state shows the login until `logIn` has seen it end.
    this.login?.stop.abort();
  }

  /** `minimumInterval`: seconds. */
  async check(minimumInterval: number): Promise<void> {
    // If looking for the tools fails, the accounts are still checked.
    await this.options.tools.look().catch(report);
    this.announce();
    const since = Date.now() - minimumInterval * 1000;
    // Accounts with no known person are left alone, and one never checked counts as due. With an
    // interval of 300, an account checked 200 seconds ago is skipped and one checked 400 seconds
    // ago is looked at.
    const due = this.storage.all.filter(({ email, session }) => email !== null && (session.checkedAt ?? 0) < since);
    // Each failure is caught by itself, so one account cannot end the wait for the others.
    await Promise.all(due.map((account) => this.checkOne(account).catch(report)));
  }

  /** While a long list is read again, the last one serves; the new one is told when it is there. */
  async projects(id: string): Promise<{ projects: readonly CloudProject[] }> {
    const account = this.storage.get(id);
    const read = async (): Promise<readonly CloudProject[]> => {
      const projects = await this.providerOf(account).projects(account);
      // This runs even when the caller has already been given the old list, and announces the new
      // one.
      this.change(id, { projects });
      return projects;
    };
    const reading = read().catch((error: unknown) => {
      throw readable(error);
    });
    // After 15 seconds the stored list wins the race. With none stored this falls back to
    // `reading`, so a first list is waited for as long as it takes. The timer does not keep the
    // process alive.
    const known = pause(LIST_MS, null, { ref: false }).then(() => account.projects ?? reading);
    return { projects: await Promise.race([reading, known]) };
  }

  setProject(id: string, project: string): void {
    this.change(id, { project });
  }

  setAccess(id: string, { mode, askDestructive, duration = null, untilQuit = false }: AccessWish): void {
    const free = mode === 'free';
    // Milliseconds: a duration of 900 ends 900,000 after now. Null stands for no timed end, be it
    // unlimited, until the app quits, or not free at all.
    const freeUntil = free && !untilQuit && duration !== null ? Date.now() + duration * 1000 : null;
    this.change(id, { access: { mode, askDestructive, freeUntil, freeUntilQuit: free && untilQuit } });
    // The new end may come before the one the timer waits for, or the old one may be gone.
    this.watchFreeTimes();
  }

  /** The app has gone: what it freed until then is no longer free. */
  appQuit(): void {
    for (const { id, access } of this.storage.all) {
      // Asking for `ask` also clears `freeUntilQuit`, so a second call finds nothing to do.
      if (access.freeUntilQuit) this.setAccess(id, { mode: 'ask', askDestructive: access.askDestructive });
    }
  }

  /** A command that an agent asked for has ended, one way or another. */
  record(id: string, entry: CloudLogEntry): void {
    // The account may have been deleted while its command ran; the entry is then dropped.
    const account = this.storage.find(id);
    if (account) this.put({ ...account, log: [...account.log, entry].slice(-MOST_LOGGED) });
  }

  /** A command of an agent has ended, which also tells of the login. Nobody else may look for hours. */
  heard(id: string, result: Pick<Result, 'code' | 'stderr'>): void {
    const account = this.storage.find(id);
    if (!account) return;
    const { provider, session } = account;
    if (result.code !== 0) {
      // A failure may mean that the login has ended, which only a look can settle. When the
      // provider could not be reached, a look would learn nothing more.
      if (meaningOf(provider, result) !== 'unreachable') this.checkOne(account).catch(report);
    } else if (session.state === 'valid') {
      // Success shows that the login still holds, so the next `check` can pass over it. `since`
      // stays, and a session in another state waits for a real look.
      this.change(id, { session: { ...session, checkedAt: Date.now() } });
    }
  }

  greet(): void {
    this.told.forget();
  }

  private async tryKey(account: StoredCloud): Promise<{ email?: string }> {
    const { id } = account;
    try {
      const look = await this.look(account, 'checking');
      // A refused key is recorded as well as thrown, so the card goes on showing it after the
      // message is gone.
      if (look.state === 'valid') this.signedIn(id, look, null);
      else this.found(id, look);
      if (look.state === 'valid') return look.email ? { email: look.email } : {};
      if (look.message) throw told('failed', 'A AWS recusou a chave: %@', look.message);
      throw told('failed', 'A AWS não respondeu. Confira a rede e teste de novo.');
    } catch (error) {
      // When the look itself threw, nothing was stored and so nothing announced; this takes
      // “checking” away.
      this.announce();
      throw readable(error);
    }
  }

  private signedIn(id: string, look: Look, projects: readonly CloudProject[] | null): void {
    const now = Date.now();
    const session: CloudSession = { state: 'valid', since: now, checkedAt: now, message: null };
    // All in one change, so nobody is told of a half-made login. The new `loggedInAt` makes
    // `checkOne` discard a look begun before it. Without `projects` the earlier list stays.
    this.change(id, {
      ...this.placeBy(id, look),
      ...{ email: look.email ?? null, loggedInAt: now, session },
      ...(projects && { projects }),
    });
  }

  private async checkOne(account: StoredCloud): Promise<void> {
    const { id, loggedInAt, session } = account;
    // A waiting login will bring its own answer, and a look already running makes a second one
    // needless.
    if (this.login?.account === id || this.looking.has(id)) return;
    // one that has ended stays among those that need the person
    const look = await this.look(account, needsLogin(session) ? session.state : 'checking').catch(
      (error: unknown): Look => {
        // A tool that is not installed is no error to report; the account just counts as
        // unreachable.
        if (!(error instanceof MissingTool)) report(error);
        return { state: 'unreachable' };
      },
    );
    // Also false when the account was deleted meanwhile: `undefined` equals neither a time nor
    // null.
    const isSame = this.storage.find(id)?.loggedInAt === loggedInAt; // else somebody has signed in meanwhile
    if (isSame) this.found(id, look);
    else this.announce();
  }

  /** `meanwhile`: how the session is told until there is an answer. */
  private async look(account: StoredCloud, meanwhile: CloudSession['state']): Promise<Look> {
    const { id } = account;
    this.looking.set(id, meanwhile);
    this.announce();
    try {
      return await this.providerOf(account).look(account);
    } finally {
      // Nothing is announced here. The caller has to do so, by storing the answer or by calling
      // `announce`, or the window would go on showing `meanwhile`.
      this.looking.delete(id);
    }
  }

  private found(id: string, look: Look): void {
    const account = this.storage.get(id);
    const before = account.session;
    const now = Date.now();
    // `since` moves only when the state does: valid at 10:00 and valid again at 11:00 keeps 10:00,
    // while `checkedAt` becomes 11:00.
    const session = {
      state: look.state,
      since: before.state === look.state ? before.since : now,
      checkedAt: now,
      message: look.message ?? null,
    };
    this.change(id, { session, ...this.placeBy(id, look), ...lengthBy(account, look.state, before, now) });
  }

  private placeBy(id: string, { accountId }: Look): Pick<StoredCloud, 'aws'> | null {
    const { aws } = this.storage.get(id);
    // Spreading null adds no fields, so callers need not ask whether there was an account number.
    return aws && accountId !== undefined ? { aws: { ...aws, accountId } } : null;
  }

  private change(id: string, fields: Partial<StoredCloud>): void {
    // Reads the record afresh, so edits made during a wait are kept. The merge is shallow:
    // `session`, `access` and `aws` must be given whole.
    this.put({ ...this.storage.get(id), ...fields });
  }

  private put(account: StoredCloud): void {
    this.storage.put(account);
    this.announce();
  }

  private announce(): void {
    this.told.tell(this.state);
  }

  /** The next free time that ends is told when it does. */
  private watchFreeTimes(): void {
    // Cleared even if no free time is left, so there is never more than one timer.
    clearTimeout(this.freeTimer);
    const now = Date.now();
    const ends = this.storage.all.flatMap(({ access }) => access.freeUntil ?? []);
    if (ends.length === 0) return;
    // With ends in 60 and 900 seconds it waits 60; one already past gives 0. `unref` lets the
    // process exit while it waits.
    this.freeTimer = setTimeout(() => this.endFreeTimes(), Math.max(0, Math.min(...ends) - now)).unref();
  }

  private endFreeTimes(): void {
    for (const { id, access } of this.storage.all) {
      const isOver = access.freeUntil !== null && access.freeUntil <= Date.now();
      // `freeUntil` has to become null, or the same past end would set the timer to 0 again and
      // again.
      if (isOver) this.change(id, { access: { ...access, mode: 'ask', freeUntil: null } });
    }
    // Sets the timer for the next end, and again for this one should it have fired a little early.
    this.watchFreeTimes();
  }

  private stateOf({ id, session }: StoredCloud): CloudSession['state'] {
    // A login outranks a look, and a look outranks what is stored.
    return this.login?.account === id ? 'loggingIn' : (this.looking.get(id) ?? session.state);
  }

  private described(account: StoredCloud): object {
    const { workspaces, vault } = this.options;
    const { access, aws, session, log, loggedInAt } = account;
    // A workspace counts once, however many of its cards show the account.
    const shows = (id: string): boolean =>
      workspaces.find(id)?.nodes.some((node) => node.cloud?.account === account.id) === true;
    // The later fields replace those of the record: times become ISO texts and the state is the
    // one of this moment.
    return {
      ...account,
      aws: aws && { ...aws, hasSecret: vault.kinds(ownerOf(account.id)).includes(SECRET) },
      providerTitle: account.provider === 'aws' ? 'AWS' : 'Google Cloud',
      loggedInAt: iso(loggedInAt),
      access: { ...access, freeUntil: iso(access.freeUntil) },
      session: {
        ...session,
        state: this.stateOf(account),
        since: iso(session.since),
        checkedAt: iso(session.checkedAt),
      },
      log: log.map((entry) => ({ ...entry, date: iso(entry.date) })),
      workspaces: workspaces.list().filter(({ id }) => shows(id)).length,
    };
  }
}

const readable = (error: unknown): Error => {
  return error instanceof Error ? error : new Error(String(error));
};
