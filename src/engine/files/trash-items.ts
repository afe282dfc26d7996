import { say } from '../../shared/said.ts';
import { EngineError } from '../method.ts';
import type { Disk } from './disk.ts';
import { checkedItem } from './operations.ts';
import { about } from './problems.ts';
import { toTrash } from './trash.ts';

/** Moves to the trash what can go there; the error tells which items can only be deleted for ever. */
export async function trashItems(disk: Disk, paths: readonly string[]): Promise<void> {
  const left: string[] = [];
  for (const path of paths) {
    const full = checkedItem(disk, path);
    if (!(await disk.exists(full))) continue;
    const [real] = await disk.real([full]);
    if (disk.isWindows || !(await about(path, () => toTrash(real!, disk.home)))) left.push(path);
  }
  if (left.length > 0) throw new EngineError('notrash', say('Alguns itens não cabem na lixeira.'), undefined, left);
}
