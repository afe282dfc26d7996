// The files of a server, through scripts that run there: one for each thing that is asked, however much it is.
import { posix } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import type { FileWritten, ViewerContent } from '../../shared/files.ts';
import { repositoryFacts, REPOSITORY } from '../git/report.ts';
import { behindMark, HostShell } from '../machines/host-shell.ts';
import type { RemoteMachine } from '../machines/index.ts';
import { told } from '../method.ts';
import { zeroSeparated } from '../path-bytes.ts';
import { HostPrograms, type Programs } from '../programs.ts';
import type { Base, CopyWatch, Disk, Flow, Found, ListRequest, Source } from './disk.ts';
import { flow, packCommand, unpackCommand } from './flows.ts';
import { FieldReader, readFolders } from './host-entries.ts';
import * as scripts from './host-scripts.ts';
import { hiddenName } from './local-moves.ts';
import { stale } from './local-write.ts';
import { folderProblem, hostProblem, printedCode } from './problems.ts';
import { versionOf } from './version.ts';
import { mostBytes, viewerContent } from './viewer-content.ts';

/**
 * These are the server's paths, so "/" separates them whatever system the engine itself runs on.
 */
const { dirname, join } = posix;
const LIST = scripts.listScript(REPOSITORY);
const DAY = 24 * 60 * 60_000;
/** Large folders take their time to go. */
const LONG = { timeout: 30 * 60_000, long: true };

/**
 * Methods turn their arguments into those of one script and read back what it prints. Nothing is
 * put into the text of a script: paths travel as arguments, so spaces or quotes in a name need no
 * care here.
 */
export class HostDisk implements Disk {
  readonly home: string;
  readonly paths = posix;
  readonly isWindows = false;
  readonly hasTrash = false;
  readonly programs: Programs;
  private readonly shell: HostShell;

  constructor(machine: Pick<RemoteMachine, 'start'>, home: string) {
    this.home = home;
    this.shell = new HostShell(machine);
    this.programs = new HostPrograms(this.shell);
  }

  async list({ folders, git, open }: ListRequest): Promise<Found> {
    // An empty string means "not asked" to the script, which takes two fixed arguments off before
    // it reads the folders. So both places must be filled, even when neither is wanted.
    const printed = await this.run(LIST, [open ?? '', git ?? '', ...folders], '');
    const fields = new FieldReader(printed);
    // `cksum` prints the sum before the size, and the version turns them round: "123 45" becomes
    // "45:123", the form in which the write script compares. A folder leaves the field empty,
    // which ends as null.
    const [, sum, size] = /^(\d+) (\d+)/.exec(fields.next()) ?? [];
    // Looked at before the folders are read, since each further field replaces `last`.
    const isMissing = fields.last === 'missing';
    // The order of these properties matters: `readFolders` must use up its fields first, so that
    // `rest` begins at the repository.
    return {
      folders: readFolders(folders, fields),
      git: git === null ? null : repositoryFacts(fields.rest),
      open: isMissing ? { missing: true } : sum ? { version: `${size}:${sum}`, size: Number(size) } : null,
    };
  }

  async read(path: string): Promise<ViewerContent> {
    const fields = new FieldReader(await this.run(scripts.READ, [path, String(mostBytes(path))], path));
    const [kind, length, writable] = fields.next().split(' ');
    if (kind === 'missing' || kind === 'folder') return { kind, size: 0 };
    if (kind !== 'file') return { kind: 'binary', size: 0 };
    // `readlink` ends its line with a newline, of which one is cut. Without a link the field is
    // empty, and `link` is left out of the facts.
    const link = fields.next().replace(/\n$/, '');
    const size = Number(length);
    const facts = { size, writable: writable === '1', ...(link && { link }) };
    // The script was given the same limit and sends no content above it. Null therefore means too
    // large, while an empty file gives an empty buffer.
    return viewerContent(facts, size > mostBytes(path) ? null : fields.rest);
  }

  async write(path: string, bytes: Buffer, base: Base): Promise<FileWritten> {
    // The length goes along so that the script can tell a broken connection from a finished file
    // before it replaces anything.
    const args = [path, base, String(bytes.length), hiddenName()];
    const answer = (await this.run(scripts.WRITE, args, path, { input: bytes, timeout: 120_000 })).toString();
    const [outcome, version] = answer.split(' ');
    // A stale file is an answer with exit code 0, such as "stale 45:123", or "stale new" when no
    // file is there now.
    if (outcome === 'stale') throw stale(version === 'new' ? { missing: true } : { version: version! });
    if (outcome !== 'written') throw told('failed', 'O servidor não guardou %@.', path);
    return { version: versionOf(bytes), size: bytes.length };
  }

  async makeFolder(path: string): Promise<void> {
    // Goes past `run` because a failure is told about the parent folder and from the code in the
    // printed text.
    const { code, stderr } = await this.shell.run(scripts.MAKE_FOLDER, [path]);
    if (code !== 0) throw folderProblem(printedCode(stderr), dirname(path));
  }

  async makeFile(path: string): Promise<void> {
    await this.run(scripts.MAKE_FILE, [path], dirname(path));
  }

  async move(path: string, goal: string): Promise<void> {
    await this.run(scripts.MOVE, [path, goal, hiddenName()], path, LONG);
  }

  async delete(paths: readonly string[]): Promise<void> {
    await this.run(scripts.DELETE, paths, paths[0] ?? '', LONG);
  }

  async deleteFiles(paths: readonly string[]): Promise<void> {
    await this.run(scripts.DELETE_FILES, paths, paths[0] ?? '', LONG);
  }

  async exists(path: string): Promise<boolean> {
    return (await this.run(scripts.EXISTS, [path], path)).length > 0;
  }

  async sizes(paths: readonly string[]): Promise<(number | null)[]> {
    const printed = zeroSeparated(await this.run(scripts.SIZES, paths, paths[0] ?? ''));
    // Items look like "12 /a b": the number ends at the first space, and the rest is the path.
    // They are matched by path, not by place, because the script leaves out what it cannot
    // measure; that becomes null.
    const sizes = new Map(printed.map((item) => [item.slice(item.indexOf(' ') + 1), parseInt(item, 10)]));
    return paths.map((path) => sizes.get(path) ?? null);
  }

  async real(paths: readonly string[]): Promise<string[]> {
    const printed = zeroSeparated(await this.run(scripts.REAL, paths, paths[0] ?? ''));
    return printed.slice(0, paths.length).map((path) => path.replace(/\n$/, ''));
  }

  async source(path: string): Promise<Source> {
    return { isFolder: (await this.run(scripts.SOURCE, [path], path)).toString() === 'folder' };
  }

  async weigh(path: string): Promise<number> {
    // `du -k` counts in units of 1024 bytes, so "12" becomes 12288. An empty answer becomes 0.
    return Number(await this.run(scripts.WEIGH, [path], path, { timeout: 20_000 })) * 1024;
  }

  async stage(folder: string): Promise<string> {
    const stage = join(folder, hiddenName());
    await this.run(scripts.MAKE_STAGE, [stage], folder);
    return stage;
  }

  async place(staged: string, goal: string, replace: boolean): Promise<void> {
    await this.run(scripts.PLACE_COPY, [staged, goal, replace ? 'replace' : 'new', hiddenName()], goal, LONG);
  }

  async unstage(stage: string): Promise<void> {
    await this.run(scripts.UNSTAGE, [stage], stage, LONG);
  }

  async copy(path: string, staged: string, { signal }: CopyWatch): Promise<void> {
    // The word after the script text becomes `$0`, so `path` and `staged` arrive as `$1` and `$2`.
    const { code, stderr } = await this.programs.run(['sh', '-c', scripts.COPY, 'sh', path, staged], {
      signal,
      timeout: DAY,
    });
    // Comes before the look at the exit code, so that a stopped copy is told as stopped and not as
    // a problem of the server.
    signal.throwIfAborted();
    if (code !== 0) throw hostProblem(stderr, path);
  }

  async pour(path: string, { isFolder }: Source, stage: string): Promise<Flow<Readable>> {
    const child = await this.shell.start('exec "$@"', packCommand({ path, paths: this.paths, isFolder, stage }));
    child.stdin!.end();
    return flow(child, behindMark(child.stdout!), () => child.kill());
  }

  async fill(folder: string): Promise<Flow<Writable>> {
    // When unpacking fails, the script removes the folder named by its last argument.
    // `unpackCommand` must therefore keep the folder at its end.
    const child = await this.shell.start(scripts.FILL, unpackCommand(folder));
    // Nobody reads this output, but it has to be drained: `flow` waits for the child's "close",
    // which comes only after its streams have ended.
    child.stdout!.resume();
    return flow(child, child.stdin!, () => child.kill());
  }

  async drops(): Promise<string> {
    const folder = join(this.home, '.cache/kestrun/files');
    await this.run(scripts.DROPS, [folder], folder);
    return folder;
  }

  /** `path` is what the errors are about. */
  private async run(
    script: string,
    args: readonly string[],
    path: string,
    options: { input?: Uint8Array; timeout?: number; long?: boolean } = {},
  ): Promise<Buffer> {
    // Any exit code but 0 becomes an error made from stderr, and what was printed until then is
    // dropped. Scripts with an expected refusal to report must exit with 0.
    const { code, stdout, stderr } = await this.shell.run(script, args, options);
    if (code === 0) return stdout;
    throw hostProblem(stderr, path);
  }
}
