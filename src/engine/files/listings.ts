// The answer to a tree that asks for its folders.
import { FilePath } from '../../shared/file-paths.ts';
import { sortEntries } from '../../shared/file-order.ts';
import type { Entry, FilesList, Listing } from '../../shared/files.ts';
import { say, type Said } from '../../shared/said.ts';
import { reportOf, type PlainReport } from '../git/report.ts';
import { Pauses } from '../pauses.ts';
import type { Disk, FoundEntry, FoundFolder } from './disk.ts';
import { absolutePath } from './disks.ts';
import { Room, tooMany } from './room.ts';

export interface ListingRequest {
  readonly paths: readonly string[];
  readonly git?: string | null;
  readonly open?: string | null;
}

type Answer = Omit<FilesList, 'git'> & { readonly git?: PlainReport | null };

/** Sorted in one go. */
const PIECE = 500;

/** Built with the texts that were asked: by them the window finds everything again. */
class Folders {
  /**
   * Without a prototype, a path such as "__proto__" is a key like others.
   */
  readonly folders = Object.create(null) as Record<string, Listing | null>;
  readonly errors = Object.create(null) as Record<string, Said>;
  private readonly room = new Room();
  private readonly pauses = new Pauses();

  async add(asked: string, resolved: string, found: FoundFolder): Promise<void> {
    await this.pauses.pause();
    if ('text' in found) return this.close(asked, found);
    // The room is shared by all folders of one answer, so an earlier large folder can leave too
    // little for a later one. The check stops at the first name that does not fit, and the folder
    // is then closed as a whole.
    if (!found.every(({ name }) => this.room.take(asked, name))) return this.close(asked, tooMany(asked));
    const entries: Entry[] = [];
    for (const entry of await this.sorted(found)) {
      entries.push({ ...entry, path: FilePath.join(asked, entry.name) });
      if (entries.length % PIECE === 0) await this.pauses.pause();
    }
    this.folders[asked] = { resolved, entries };
  }

  /** Two halves that are in order already are soon one. */
  private async sorted(found: readonly FoundEntry[]): Promise<readonly FoundEntry[]> {
    if (found.length <= PIECE) return sortEntries(found);
    // 1200 entries become two halves of 600, and those become four pieces of 300, which are sorted
    // at once. On the way back each joined pair is sorted again, with a pause before it.
    const half = found.length >> 1;
    const halves = [...(await this.sorted(found.slice(0, half))), ...(await this.sorted(found.slice(half)))];
    await this.pauses.pause();
    return sortEntries(halves);
  }

  /**
   * A closed folder stands in both records: null says that it was asked for, and the reason is
   * under the same key.
   */
  close(asked: string, reason: Said): void {
    this.folders[asked] = null;
    this.errors[asked] = reason;
  }
}

export async function filesList(disk: Disk, { paths, git, open }: ListingRequest): Promise<Answer> {
  const answer = new Folders();
  const asked: [path: string, full: string][] = [];
  for (const path of paths) {
    const full = absolutePath(disk, path);
    if (full === null) answer.close(path, say('%@ não é um caminho inteiro.', path));
    else asked.push([path, full]);
  }
  const full = (path: string | null | undefined): string | null => (path == null ? null : absolutePath(disk, path));
  // Only whole paths are asked of the disk. Its folders come back in the order of `asked`, not of
  // `paths`, and are matched by index below.
  const found = await disk.list({ folders: asked.map(([, path]) => path), git: full(git), open: full(open) });
  for (const [at, [path, resolved]] of asked.entries()) await answer.add(path, resolved, found.folders[at]!);
  const { folders, errors } = answer;
  // `git` appears whenever it was asked for, even if no repository was found; `errors` and `open`
  // only when they hold something.
  return {
    folders,
    ...(Object.keys(errors).length > 0 && { errors }),
    ...(git != null && { git: await reportOf(found.git, disk.programs) }),
    ...(found.open && { open: found.open }),
  };
}
