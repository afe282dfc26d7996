import type { Disk } from '../files/disk.ts';
import { fromBytes } from '../path-bytes.ts';
import type { Git } from './git.ts';

/** Names an index that goes right afterwards: the repository's own stays as it is. */
export async function withOwnIndex<T>(git: Git, disk: Disk, run: (index: string) => Promise<T>): Promise<T> {
  const own = fromBytes(await git.read(['rev-parse', '--absolute-git-dir'])).replace(/\n$/, '');
  const index = disk.paths.join(own, `kestrun-index-${process.pid}-${Date.now().toString(36)}`);
  try {
    return await run(index);
  } finally {
    await disk.deleteFiles([index, `${index}.lock`]).catch(() => {});
  }
}
