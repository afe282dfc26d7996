// Watches on folders of this computer. Each belongs to the connected window and ends with it.
import { randomUUID } from 'node:crypto';
import { statSync, watch, type FSWatcher, type Stats } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { FilesChanged, VersionNow } from '../../shared/files.ts';
import { attempt } from '../../shared/report.ts';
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

/** A watcher belongs to the folder that it was opened on, not to the path. */
interface Place {
  readonly path: string;
  /** Answers false when it was nothing. */
  readonly changed: (name: string) => unknown;
  watcher: FSWatcher | null;
  /** null while there is no folder. */
  folder: string | null;
}

/** Drives soon give the number of a deleted folder to the next one. */
const identity = ({ ino, birthtimeMs }: Stats): string => `${ino} ${birthtimeMs}`;

class Watch {
  private readonly id: string;
  private readonly events: Events;
  private readonly places: Place[] = [];
  /** Something came, went or got another name: maybe a folder that is watched. */
  private isMoved = false;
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
    const real = await realpath(onDisk(path), 'buffer').then(fromBytes, () => path);
    for (const place of new Set([path, real])) {
      this.open(dirname(place), (name) => {
        if (name !== '' && name !== basename(place)) return false;
        file.isTouched = true;
      });
    }
  }

  close(): void {
    this.isClosed = true;
    if (this.timer) clearTimeout(this.timer);
    for (const { watcher } of this.places) watcher?.close();
  }

  private open(path: string, changed: Place['changed']): void {
    const place: Place = { path, changed, watcher: null, folder: null };
    this.places.push(place);
    this.begin(place);
  }

  /** A folder that has just gone is its parent's change. */
  private begin(place: Place): void {
    if (this.isClosed) return;
    const { changed } = place;
    const path = onDisk(place.path);
    try {
      place.folder = identity(statSync(path)); // first: one that is replaced in between is found out later
      const watcher = watch(path, { encoding: 'buffer', persistent: false }, (kind, name) => {
        this.isMoved ||= kind === 'rename';
        if (changed(name ? fromBytes(name) : '') !== false) this.tellSoon();
      });
      watcher.on('error', () => watcher.close());
      place.watcher = watcher;
    } catch (error) {
      if (!['ENOENT', 'ENOTDIR', 'EACCES'].includes(codeOf(error))) throw error;
    }
  }

  /** A folder that was deleted and made again, as builds do, is another one. */
  private async follow(): Promise<void> {
    if (!this.isMoved) return;
    this.isMoved = false;
    const folders = await Promise.all(this.places.map(({ path }) => stat(onDisk(path)).then(identity, () => null)));
    for (const [at, place] of this.places.entries()) {
      if (folders[at] === place.folder) continue;
      place.watcher?.close();
      place.watcher = place.folder = null;
      if (folders[at] === null) continue;
      attempt(() => this.begin(place));
      place.changed('');
    }
  }

  private tellSoon(): void {
    const pause = performance.now() - this.told < 2 * LATER_MS ? LATER_MS : SOON_MS;
    this.timer ??= setTimeout(() => void this.tell(), pause);
  }

  private async tell(): Promise<void> {
    this.timer = null; // what comes while the file is read is told next
    await this.follow();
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
