// The files of this computer.
import { constants } from 'node:fs';
import { access, lstat, mkdir, open, readFile, readlink, realpath, rm, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import platformPath, { basename, dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import type { FileWritten, ViewerContent } from '../../shared/files.ts';
import { localRepository } from '../git/local-repository.ts';
import { Gate } from '../gate.ts';
import { fromBytes, onDisk } from '../path-bytes.ts';
import { endGroup, type LocalPrograms } from '../programs.ts';
import type { Base, CopyWatch, Disk, Flow, Found, ListRequest, Source } from './disk.ts';
import { flow, packCommand, unpackCommand } from './flows.ts';
import { copyLocal, weighLocal } from './local-copy.ts';
import { localFolder } from './local-entries.ts';
import { hiddenName, itemAt, placeCopy, removeCopy, renameNew } from './local-moves.ts';
import { localVersion, writeLocal } from './local-write.ts';
import { about, aboutEach, codeOf, folderProblem, isMissing, localProblem, refused } from './problems.ts';
import type { Stages } from './stages.ts';
import { mostBytes, viewerContent } from './viewer-content.ts';

/** What comes of more at a time would hold up the terminals, and it would not come sooner. */
const FOLDERS_AT_ONCE = 8;

/** A file that may not go is taken for a folder by `rm`, which then tells that it is none. */
function whyItStays(error: NodeJS.ErrnoException): never {
  if (error.code === 'ENOTDIR' && error.syscall === 'scandir') error.code = 'EPERM';
  throw error;
}

/**
 * Paths pass through `onDisk` before they reach the file system, and names that come back as bytes
 * pass through `fromBytes`. Most work is wrapped in `about`, which is given the path that an error
 * concerns.
 */
export class LocalDisk implements Disk {
  readonly home: string;
  readonly paths = platformPath;
  readonly isWindows = process.platform === 'win32';
  /**
   * Reads the field above, so the two must keep their order.
   */
  readonly hasTrash = !this.isWindows;
  readonly programs: LocalPrograms;
  private readonly dropsFolder: string;
  /**
   * With null, stages are made and removed without being recorded.
   */
  private readonly stages: Stages | null;

  constructor(programs: LocalPrograms, dropsFolder: string, home = homedir(), stages: Stages | null = null) {
    this.home = home;
    this.stages = stages;
    this.programs = programs;
    this.dropsFolder = dropsFolder;
  }

  async list({ folders, git, open: file }: ListRequest): Promise<Found> {
    // The gate belongs to this one call and limits only the folders; the repository and the
    // version are read beside them.
    const reading = new Gate(FOLDERS_AT_ONCE);
    const [found, repository, version] = await Promise.all([
      Promise.all(folders.map((folder) => reading.pass(() => localFolder(folder)))),
      git === null ? null : localRepository(this.programs, git),
      file === null ? null : localVersion(file),
    ]);
    return { folders: found, git: repository, open: version };
  }

  async read(path: string): Promise<ViewerContent> {
    const to = onDisk(path);
    try {
      // `stat` follows links, so kind and size are those of the goal, and a link to a folder
      // counts as a folder. The link itself is read separately below, where a failure just means
      // that there is none.
      const item = await stat(to);
      if (item.isDirectory()) return { kind: 'folder', size: 0 };
      if (!item.isFile()) return { kind: 'binary', size: 0 }; // a pipe would never end
      const goal = await readlink(to, 'buffer').catch(() => null);
      const writable = await access(to, constants.W_OK).then(
        () => true,
        () => false,
      );
      const facts = { size: item.size, writable, ...(goal && { link: fromBytes(goal) }) };
      return viewerContent(facts, item.size > mostBytes(path) ? null : await readFile(to));
    } catch (error) {
      // Also covers a file that goes away between the steps above.
      if (isMissing(error)) return { kind: 'missing', size: 0 };
      throw localProblem(error, path);
    }
  }

  write(path: string, bytes: Buffer, base: Base): Promise<FileWritten> {
    return writeLocal(path, bytes, base, this.programs);
  }

  async makeFolder(path: string): Promise<void> {
    await mkdir(onDisk(path)).catch((error: NodeJS.ErrnoException) => {
      throw folderProblem(codeOf(error), dirname(path), error.errno);
    });
  }

  makeFile(path: string): Promise<void> {
    // "wx" makes the file and fails if the name is taken, in one step, so an existing file is
    // never emptied.
    return about(dirname(path), async () => (await open(onDisk(path), 'wx')).close());
  }

  move(path: string, goal: string): Promise<void> {
    return about(path, async () => {
      try {
        await renameNew(path, goal);
      } catch (error) {
        // A rename cannot cross drives and fails with EXDEV. Only then is the item copied; other
        // errors go on to the caller.
        if (codeOf(error) !== 'EXDEV') throw error;
        await this.moveAcross(path, goal);
      }
    });
  }

  /** To another drive: the original goes when the copy is in its place. */
  private async moveAcross(path: string, goal: string): Promise<void> {
    // The stage lies beside the goal, so that the slow copy across drives is finished before
    // anything appears under the goal's name.
    const stage = await this.stage(dirname(goal));
    try {
      const staged = join(stage, basename(goal));
      // This signal never fires and progress goes nowhere: a move across drives cannot be stopped
      // from outside.
      await copyLocal(path, staged, { signal: new AbortController().signal, copied: () => {} });
      await placeCopy(staged, goal, false);
    } finally {
      await this.unstage(stage);
    }
    // Reached only when copying, placing and clearing the stage have all succeeded. After a
    // failure in any of them the original is still there.
    await this.delete([path]);
  }

  delete(paths: readonly string[]): Promise<void> {
    // `force` lets a path that is already gone count as deleted.
    return aboutEach(paths, (path) => rm(onDisk(path), { recursive: true, force: true }).catch(whyItStays));
  }

  deleteFiles(paths: readonly string[]): Promise<void> {
    // Without `recursive` a folder is refused, so this cannot take a whole tree by mistake.
    return aboutEach(paths, (path) => rm(onDisk(path), { force: true }).catch(whyItStays));
  }

  async exists(path: string): Promise<boolean> {
    return (await itemAt(path)) !== null;
  }

  sizes(paths: readonly string[]): Promise<(number | null)[]> {
    return Promise.all(paths.map(async (path) => (await itemAt(path))?.size ?? null));
  }

  real(paths: readonly string[]): Promise<string[]> {
    return Promise.all(
      paths.map((path) =>
        about(path, async () => {
          // `lstat` does not follow a link, so only a real folder is resolved as a whole. For the
          // rest the parent is resolved and the last name kept: with /a linking to /b, the file
          // /a/c becomes /b/c, while the link /a keeps its own name.
          if ((await lstat(onDisk(path))).isDirectory()) return fromBytes(await realpath(onDisk(path), 'buffer'));
          return join(fromBytes(await realpath(onDisk(dirname(path)), 'buffer')), basename(path));
        }),
      ),
    );
  }

  source(path: string): Promise<Source> {
    return about(path, async () => {
      const item = await stat(onDisk(path));
      // Pipes, sockets and devices are turned away before a copy begins.
      if (!item.isDirectory() && !item.isFile()) throw refused('%@ não é um arquivo comum.', path);
      return { isFolder: item.isDirectory() };
    });
  }

  weigh(path: string): Promise<number> {
    return weighLocal(path);
  }

  stage(folder: string): Promise<string> {
    const stage = join(folder, hiddenName());
    return about(folder, async () => {
      await mkdir(onDisk(stage), { mode: 0o700 });
      // Entered once the folder exists, so a failed `mkdir` leaves no entry for a folder that was
      // not made by this call.
      this.stages?.begin(stage);
      return stage;
    });
  }

  place(staged: string, goal: string, replace: boolean): Promise<void> {
    return about(goal, () => placeCopy(staged, goal, replace));
  }

  unstage(stage: string): Promise<void> {
    return about(stage, async () => {
      await removeCopy(stage);
      // Comes after the removal: if that fails, the stage stays in the record.
      this.stages?.end(stage);
    });
  }

  copy(path: string, staged: string, watch: CopyWatch): Promise<void> {
    return about(path, () => copyLocal(path, staged, watch));
  }

  pour(path: string, { isFolder }: Source, stage: string): Promise<Flow<Readable>> {
    const child = this.programs.start(packCommand({ path, paths: this.paths, isFolder, stage }));
    child.stdin.end();
    // Stopping ends the child through `endGroup`, not with a plain `kill` as for a server.
    return Promise.resolve(flow(child, child.stdout, () => endGroup(child)));
  }

  fill(folder: string): Promise<Flow<Writable>> {
    // Here `tar` runs without a script around it, so a failure does not remove what was unpacked;
    // it shows in the flow's `done`.
    const child = this.programs.start(unpackCommand(folder));
    // Drained for the sake of "close", on which `done` depends.
    child.stdout.resume();
    return Promise.resolve(flow(child, child.stdin, () => endGroup(child)));
  }

  async drops(): Promise<string> {
    // With `recursive` an existing folder is no error; the mode applies only to folders made now.
    await mkdir(this.dropsFolder, { recursive: true, mode: 0o700 });
    return this.dropsFolder;
  }
}
