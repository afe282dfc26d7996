// The answer to a tree that asks for its folders.
import { FilePath } from '../../shared/file-paths.ts';
import { sortEntries } from '../../shared/file-order.ts';
import type { FilesList, Listing } from '../../shared/files.ts';
import { say, type Said } from '../../shared/said.ts';
import { reportOf, type PlainReport } from '../git/report.ts';
import type { Disk, FoundFolder } from './disk.ts';
import { absolutePath } from './disks.ts';
import { Room, tooMany } from './room.ts';

export interface ListingRequest {
  readonly paths: readonly string[];
  readonly git?: string | null;
  readonly open?: string | null;
}

type Answer = Omit<FilesList, 'git'> & { readonly git?: PlainReport | null };

/** Built with the texts that were asked: by them the window finds everything again. */
class Folders {
  readonly folders = Object.create(null) as Record<string, Listing | null>;
  readonly errors = Object.create(null) as Record<string, Said>;
  private readonly room = new Room();

  add(asked: string, resolved: string, found: FoundFolder): void {
    if ('text' in found) return this.close(asked, found);
    if (!found.every(({ name }) => this.room.take(asked, name))) return this.close(asked, tooMany(asked));
    const entries = sortEntries(found).map((entry) => ({ ...entry, path: FilePath.join(asked, entry.name) }));
    this.folders[asked] = { resolved, entries };
  }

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
  const found = await disk.list({ folders: asked.map(([, path]) => path), git: full(git), open: full(open) });
  for (const [at, [path, resolved]] of asked.entries()) answer.add(path, resolved, found.folders[at]!);
  const { folders, errors } = answer;
  return {
    folders,
    ...(Object.keys(errors).length > 0 && { errors }),
    ...(git != null && { git: await reportOf(found.git, disk.programs) }),
    ...(found.open && { open: found.open }),
  };
}
