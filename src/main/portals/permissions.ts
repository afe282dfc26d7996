// What the person allowed each site in each profile: `portal-permissions.json` in the folder of the person's data.
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { PERMISSIONS, type PortalPermission } from '../../shared/portal-bridge.ts';
import { fieldsOf } from '../../shared/validate.ts';
import type { Log } from '../desktop.ts';

/**
 * A missing kind means that nobody has answered, which is not the same as false.
 */
type Answers = Partial<Record<PortalPermission, boolean>>;

export interface SiteAnswer {
  origin: string;
  kind: PortalPermission;
  allowed: boolean;
}

export const isPermission = (value: unknown): value is PortalPermission =>
  (PERMISSIONS as readonly unknown[]).includes(value);

export class PortalPermissions {
  private readonly file: string;
  private readonly log: Log;
  /**
   * By storage, then by origin. This is all that goes into the file.
   */
  private readonly storages = new Map<string, Map<string, Answers>>();
  /** What was answered without being remembered holds until the browser ends. */
  private readonly passing = new Map<string, boolean>();

  constructor(file: string, log: Log) {
    this.file = file;
    this.log = log;
    this.read();
  }

  /**
   * A remembered answer wins over a passing one. `??` lets a stored false stand as an answer; null
   * comes back only when neither map has one, so callers must tell null from false.
   */
  get(storage: string, origin: string, kind: PortalPermission): boolean | null {
    return this.storages.get(storage)?.get(origin)?.[kind] ?? this.passing.get(`${storage} ${kind} ${origin}`) ?? null;
  }

  setPassing(storage: string, { origin, kind, allowed }: SiteAnswer): void {
    this.passing.set(`${storage} ${kind} ${origin}`, allowed);
  }

  /**
   * The space after the storage is part of the prefix, so ending `work` leaves the answers of
   * `work2` alone.
   */
  ended(storage: string): void {
    for (const key of this.passing.keys()) if (key.startsWith(`${storage} `)) this.passing.delete(key);
  }

  /**
   * Lists remembered answers only, with the kinds of each origin in the order of PERMISSIONS. A
   * refusal is listed too, since just undefined is skipped.
   */
  all(storage: string): SiteAnswer[] {
    return [...(this.storages.get(storage) ?? [])].flatMap(([origin, answers]) =>
      PERMISSIONS.flatMap((kind) => (answers[kind] === undefined ? [] : [{ origin, kind, allowed: answers[kind] }])),
    );
  }

  set(storage: string, { origin, kind, allowed }: SiteAnswer): void {
    const sites = this.storages.get(storage) ?? new Map<string, Answers>();
    this.storages.set(storage, sites);
    // The spread keeps what the site was answered for other kinds; only this kind is replaced.
    sites.set(origin, { ...sites.get(origin), [kind]: allowed });
    this.write();
  }

  forget(storage: string): void {
    if (this.storages.delete(storage)) this.write();
  }

  private read(): void {
    if (!existsSync(this.file)) return;
    try {
      const stored = fieldsOf(JSON.parse(readFileSync(this.file, 'utf8')));
      for (const [storage, sites] of Object.entries(stored)) {
        const known = Object.entries(fieldsOf(sites)).map(([origin, answers]) => {
          // An unknown kind or a value that is no boolean is dropped without a word, and the next
          // `write` leaves it out of the file too.
          const valid = Object.entries(fieldsOf(answers)).filter(
            ([kind, allowed]) => isPermission(kind) && typeof allowed === 'boolean',
          );
          return [origin, Object.fromEntries(valid) as Answers] as const;
        });
        this.storages.set(storage, new Map(known));
      }
    } catch (error) {
      this.log('[portais] permissões ilegíveis, cada site pergunta de novo:', error);
    }
  }

  private write(): void {
    const stored = Object.fromEntries([...this.storages].map(([name, sites]) => [name, Object.fromEntries(sites)]));
    try {
      // Written whole beside the old file and then renamed over it, so a write that breaks off
      // leaves the earlier answers readable. Only the person's own account may read it.
      writeFileSync(`${this.file}.new`, JSON.stringify(stored, null, 2), { mode: 0o600 });
      renameSync(`${this.file}.new`, this.file);
    } catch (error) {
      // The answer still holds in memory, and the next `write` tries again with everything.
      this.log('[portais] não deu para gravar as permissões:', error);
    }
  }
}
