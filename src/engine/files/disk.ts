// What the engine can do with the files of a machine, whichever it is. Paths are absolute here.
import type { PlatformPath } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import type { Entry, FileVersion, FileWritten, VersionNow, ViewerContent } from '../../shared/files.ts';
import type { Said } from '../../shared/said.ts';
import type { RepositoryFacts } from '../git/report.ts';
import type { Programs } from '../programs.ts';

export type FoundEntry = Omit<Entry, 'path'>;

/** What was found in a folder, in any order, or why it did not open. */
export type FoundFolder = readonly FoundEntry[] | Said;

export interface ListRequest {
  readonly folders: readonly string[];
  /** The folder whose repository is wanted too. */
  readonly git: string | null;
  /** The file whose version is wanted too. */
  readonly open: string | null;
}

export interface Found {
  /** In the order of the request. */
  readonly folders: readonly FoundFolder[];
  /** null: not asked, or no repository. */
  readonly git: RepositoryFacts | null;
  readonly open: VersionNow | null;
}

/** On what a write depends: the file's version, that there is no file, or nothing. */
export type Base = FileVersion | 'new' | 'any';

/** What a copy starts from; a link counts as what it leads to. */
export interface Source {
  readonly isFolder: boolean;
}

/** One end of a copy between machines: an archive that is being read or written. */
export interface Flow<S extends Readable | Writable> {
  readonly stream: S;
  /** Rejects when not all of it was read or written. */
  readonly done: Promise<void>;
  stop(): void;
}

export interface CopyWatch {
  readonly signal: AbortSignal;
  /** So many more bytes have been copied. */
  copied(bytes: number): void;
}

export interface Disk {
  readonly home: string;
  /** How paths are taken apart and joined there. */
  readonly paths: PlatformPath;
  readonly isWindows: boolean;
  readonly hasTrash: boolean;
  readonly programs: Programs;
  list(request: ListRequest): Promise<Found>;
  read(path: string): Promise<ViewerContent>;
  /** Whole or not at all. A file that has changed since `base` is an error with the code `stale`. */
  write(path: string, bytes: Buffer, base: Base): Promise<FileWritten>;
  makeFolder(path: string): Promise<void>;
  makeFile(path: string): Promise<void>;
  /** Never over another item. `path` and `goal` may lie on different drives. */
  move(path: string, goal: string): Promise<void>;
  /** For ever. What is gone already counts as deleted; of a link only the link is. */
  delete(paths: readonly string[]): Promise<void>;
  /** The same for files and links; a folder is an error. */
  deleteFiles(paths: readonly string[]): Promise<void>;
  exists(path: string): Promise<boolean>;
  /** In bytes; null for what is not there. */
  sizes(paths: readonly string[]): Promise<readonly (number | null)[]>;
  /** Free of links, but for the last part of a path. */
  real(paths: readonly string[]): Promise<readonly string[]>;

  source(path: string): Promise<Source>;
  /** About how many bytes a copy will have. */
  weigh(path: string): Promise<number>;
  /** Makes a hidden folder in which a copy is built before it takes its place. */
  stage(folder: string): Promise<string>;
  /** Brings a finished copy to its place, over another item only when it may replace that one. */
  place(staged: string, goal: string, replace: boolean): Promise<void>;
  /** Removes that hidden folder with all that is in it. */
  unstage(stage: string): Promise<void>;
  /** Copies within this machine. */
  copy(path: string, staged: string, watch: CopyWatch): Promise<void>;
  /** The copy is being built in `stage`. */
  pour(path: string, source: Source, stage: string): Promise<Flow<Readable>>;
  /** Takes such an archive into a folder that is there. */
  fill(folder: string): Promise<Flow<Writable>>;
  /** The folder for files that are dropped on terminals. */
  drops(): Promise<string>;
}
