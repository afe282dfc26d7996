// The browsers of the portals. Portals that share cookies and site data share a browser. It starts with the first of them
// and ends with the last.
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { GuestBrowser } from '../../shell/index.ts';
import type { PortalPermissions } from './permissions.ts';

export interface StoragesOptions {
  folder: string;
  script(): string;
  language(): string;
  permissions: PortalPermissions;
}

interface Open {
  browser: GuestBrowser;
  users: number;
}

/** The name of the folder of a card's own data, or of a profile's. It comes from a page. */
export function storageName(id: unknown, profile: boolean): string {
  if (typeof id !== 'string' || !/^[\w-]{1,80}$/.test(id)) throw new Error('portal desconhecido');
  return `${profile ? 'profile' : 'portal'}-${id}`;
}

export class Storages {
  private readonly options: StoragesOptions;
  private readonly open = new Map<string, Open>();
  /** What has to end before the same folder is used again. */
  private readonly busy = new Map<string, Promise<void>>();

  constructor(options: StoragesOptions) {
    this.options = options;
  }

  get names(): string[] {
    return [...this.open.keys()];
  }

  /** For as long as the caller does not release it. */
  async use(name: string): Promise<GuestBrowser> {
    while (this.busy.has(name)) await this.busy.get(name);
    const open = this.open.get(name) ?? { browser: this.start(name), users: 0 };
    this.open.set(name, open);
    open.users++;
    return open.browser;
  }

  release(name: string, browser: GuestBrowser): void {
    const open = this.open.get(name);
    if (open?.browser !== browser || --open.users > 0) return;
    this.open.delete(name);
    this.options.permissions.ended(name);
    this.keepBusy(name, browser.end()).catch(() => {});
  }

  downloads(name: string): string {
    return join(this.options.folder, name, 'downloads');
  }

  /** Erases cookies and site data. Portals that still show them are closed first. */
  async forget(name: string): Promise<void> {
    const open = this.open.get(name);
    this.open.delete(name);
    if (open) this.keepBusy(name, open.browser.end()).catch(() => {});
    while (this.busy.has(name)) await this.busy.get(name);
    const remove = async () => rmSync(join(this.options.folder, name), { recursive: true, force: true, maxRetries: 5 });
    this.options.permissions.forget(name);
    await this.keepBusy(name, remove());
  }

  async copyCookies(from: string, to: string): Promise<void> {
    const [source, target] = await Promise.all([this.use(from), this.use(to)]);
    try {
      await target.addCookies(await source.cookies());
    } finally {
      this.release(from, source);
      this.release(to, target);
    }
  }

  async end(): Promise<void> {
    const ending = [...this.open.values()].map(({ browser }) => browser.end());
    this.open.clear();
    await Promise.all([...ending, ...this.busy.values()]);
  }

  private start(name: string): GuestBrowser {
    const { folder, script, language, permissions } = this.options;
    const downloads = this.downloads(name);
    rmSync(downloads, { recursive: true, force: true }); // what never became whole
    mkdirSync(downloads, { recursive: true, mode: 0o700 });
    const browser = new GuestBrowser({
      folder: join(folder, name),
      downloads,
      script: script(),
      language: language(),
      ended: () => {
        if (this.open.get(name)?.browser === browser) this.open.delete(name);
      },
    });
    for (const { origin, kind, allowed } of permissions.all(name)) {
      browser.permit(origin, kind, allowed).catch(() => {}); // it has ended meanwhile
    }
    return browser;
  }

  private keepBusy(name: string, work: Promise<void>): Promise<void> {
    const done = work.finally(() => this.busy.get(name) === settled && this.busy.delete(name));
    const settled = done.catch(() => {});
    this.busy.set(name, settled);
    return done;
  }
}
