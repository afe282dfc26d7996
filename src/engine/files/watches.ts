// Watches on folders of this computer. Each belongs to the connected window and ends with it.
import { randomUUID } from 'node:crypto';
import { watch, type FSWatcher } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { FilesChanged, VersionNow } from '../../shared/files.ts';
import { gitFolders } from '../git/local-repository.ts';
import type { Events } from '../method.ts';
import { fromBytes, onDisk } from '../path-bytes.ts';
import type { Programs } from '../programs.ts';
import type { Disk } from './disk.ts';
import { absolutePath } from './disks.ts';
import { localVersion } from './local-write.ts';
import { codeOf, refused } from './problems.ts';

export interface WatchRequest {
  readonly folders: readonly string[];
  /** The repository's top folder. */
  readonly git?: string | null;
  readonly file?: string | null;
}

const MOST_WATCHES = 200;
const MOST_FOLDERS = 2000;
/** Changes come in bursts; while they go on, the window need not follow each of them. */
const SOON_MS = 150;
const LATER_MS = 700;

class Watch {
  private readonly id: string;
  private readonly events: Events;
  private readonly watchers: FSWatcher[] = [];
  private folders = new Set<string>();
  private isGitChanged = false;
  private file: { path: string; seen: string; isTouched: boolean } | null = null;
  private timer: NodeJS.Timeout | null = null;
  private told = -Infinity;
  private isClosed = false;

  constructor(id: string, events: Events) {
    this.id = id;
    this.events = events;
  }

  folder(asked: string, path: string): void {
    this.open(path, () => this.folders.add(asked));
  }

  git(folder: string): void {
    this.open(folder, (name) => {
      if (name.endsWith('.lock')) return false; // what it was for comes right after
      this.isGitChanged = true;
    });
  }

  async content(path: string): Promise<void> {
    const file = { path, seen: JSON.stringify(await localVersion(path)), isTouched: false };
    this.file = file;
    this.open(dirname(path), (name) => {
      if (name !== '' && name !== basename(path)) return false;
      file.isTouched = true;
    });
  }

  close(): void {
    this.isClosed = true;
    if (this.timer) clearTimeout(this.timer);
    for (const watcher of this.watchers) watcher.close();
  }

  /** `changed` answers false when it was nothing. A folder that has just gone is its parent's change. */
  private open(path: string, changed: (name: string) => unknown): void {
    if (this.isClosed) return;
    try {
      const watcher = watch(onDisk(path), { encoding: 'buffer', persistent: false }, (_, name) => {
        if (changed(name ? fromBytes(name) : '') !== false) this.tellSoon();
      });
      watcher.on('error', () => watcher.close());
      this.watchers.push(watcher);
    } catch (error) {
      if (!['ENOENT', 'ENOTDIR', 'EACCES'].includes(codeOf(error))) throw error;
    }
  }

  private tellSoon(): void {
    const pause = performance.now() - this.told < 2 * LATER_MS ? LATER_MS : SOON_MS;
    this.timer ??= setTimeout(() => void this.tell(), pause);
  }

  private async tell(): Promise<void> {
    this.timer = null; // what comes while the file is read is told next
    const version = await this.newVersion();
    if (this.isClosed) return;
    const changed: Partial<FilesChanged> = {
      ...(this.folders.size > 0 && { folders: [...this.folders] }),
      ...(this.isGitChanged && { git: true }),
      ...(version && { file: version }),
    };
    this.folders = new Set();
    this.isGitChanged = false;
    if (Object.keys(changed).length === 0) return;
    this.told = performance.now();
    this.events.send('files.changed', { watch: this.id, ...changed });
  }

  private async newVersion(): Promise<VersionNow | null> {
    const { file } = this;
    if (!file?.isTouched) return null;
    file.isTouched = false;
    const now = await localVersion(file.path);
    const text = JSON.stringify(now);
    if (text === file.seen) return null;
    file.seen = text;
    return now;
  }
}

export class Watches {
  private readonly disk: Disk;
  private readonly programs: Programs;
  private readonly events: Events;
  private readonly live = new Map<string, { watch: Watch; folders: number }>();

  constructor(disk: Disk, events: Events) {
    this.disk = disk;
    this.programs = disk.programs;
    this.events = events;
  }

  /** Answers the watch's id. An error lets the window look by itself from time to time. */
  async open({ folders, git, file }: WatchRequest): Promise<string> {
    const used = [...this.live.values()].reduce((sum, watched) => sum + watched.folders, folders.length);
    if (this.live.size >= MOST_WATCHES || used > MOST_FOLDERS) throw refused('Já há pastas demais em observação.');
    const id = randomUUID();
    const watch = new Watch(id, this.events);
    this.live.set(id, { watch, folders: folders.length });
    try {
      for (const folder of folders) {
        const path = absolutePath(this.disk, folder);
        if (path !== null) watch.folder(folder, path);
      }
      if (git != null) await this.openGit(watch, git);
      const path = file == null ? null : absolutePath(this.disk, file);
      if (path !== null) await watch.content(path);
      return id;
    } catch {
      this.close(id);
      throw refused('Este computador não deixa observar mais pastas.');
    }
  }

  close(id: string): void {
    this.live.get(id)?.watch.close();
    this.live.delete(id);
  }

  closeAll(): void {
    for (const id of this.live.keys()) this.close(id);
  }

  private async openGit(watch: Watch, top: string): Promise<void> {
    const folders = await gitFolders(this.programs, top);
    if (!folders) return;
    const branches = join(folders.common, 'refs/heads');
    for (const folder of new Set([folders.own, folders.common, branches])) watch.git(folder);
  }
}
