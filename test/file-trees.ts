import { parseFileTree, type FileTree } from '../src/shared/card-specs.ts';
import { sortEntries } from '../src/shared/file-order.ts';
import { FilePath } from '../src/shared/file-paths.ts';
import type { Entry, Listing } from '../src/shared/files.ts';
import { parseGitReport, type GitReport } from '../src/shared/git.ts';

/** A listing as the engine gives it. Names that end in "/" are folders; "name:12" is a file of 12 bytes. */
export function listing(folder: string, ...names: readonly string[]): Listing {
  const entries = names.map((text): Entry => {
    const [, name = '', slash, size] = /^([^/:]+)(\/?)(?::(\d+))?$/.exec(text) ?? [];
    const kind = slash ? 'folder' : 'file';
    return { name, path: FilePath.join(folder, name), kind, size: Number(size ?? 0), modified: 1 };
  });
  return { resolved: folder, entries: sortEntries(entries) };
}

export const tree = (fields: Partial<FileTree> = {}): FileTree => parseFileTree({ root: '/p', ...fields });

/** A repository at the root of a tree; `changes` by path. */
export const repository = (
  changes: GitReport['status']['changes'],
  more: object = {},
  status: object = {},
): GitReport =>
  parseGitReport({ top: '/p', ...more, status: { branch: 'main', oid: '1234567890', changes, ...status } });
