import { say } from '../../shared/said.ts';
import { EngineError } from '../method.ts';
import type { Disk } from './disk.ts';
import { checkedItem } from './operations.ts';
import { aboutEach } from './problems.ts';
import { toRecycleBin } from './recycle-bin.ts';
import { toTrash } from './trash.ts';

/** Answers false when the item can only be deleted for ever. */
type Move = (path: string) => Promise<boolean>;

const trashOf = (disk: Disk): Move => (disk.isWindows ? toRecycleBin : (path) => toTrash(path, disk.home));

/** Moves to the trash what can go there; the error tells which items can only be deleted for ever. */
export async function trashItems(disk: Disk, paths: readonly string[], move = trashOf(disk)): Promise<void> {
  const left: string[] = [];
  await aboutEach(paths, async (path) => {
    const full = checkedItem(disk, path);
    if (!(await disk.exists(full))) return;
    const [real] = await disk.real([full]);
    if (!(await move(real!))) left.push(path);
  });
  if (left.length > 0) throw new EngineError('notrash', say('Alguns itens não cabem na lixeira.'), undefined, left);
}
