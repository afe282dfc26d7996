// What Quick Look shows of cards: the file of a file card, and the chosen files of a tree.

import { report } from '../../../shared/report.ts';
import type { Board } from '../../canvas/board.ts';
import { FileTreeCard } from '../../filetree/card.ts';
import { lookFiles } from '../../filetree/look-files.ts';
import { itemsOf, lookKind, type LookItem, type LookKind } from '../../quicklook/look-item.ts';
import { openAttachment } from '../../ui/open-guard.ts';

/**
 * Narrows the type as well, so a kind that passes can be used as a LookKind without a cast.
 */
const isLookKind = (kind: string): kind is LookKind => ['image', 'video', 'pdf'].includes(kind);

/**
 * Keeps the order of `ids`, as each card is awaited before the next. One tree may add several
 * items; ids without a card, folders and cards without a file add none.
 */
export async function itemsOfCards(board: Board, ids: readonly string[]): Promise<LookItem[]> {
  const items: LookItem[] = [];
  for (const id of ids) {
    const card = board.cards.get(id);
    const file = card?.node.file;
    if (card instanceof FileTreeCard) {
      const chosen = card.selection.refs;
      items.push(...(await itemsOf(await lookFiles(card, chosen))));
    } else if (file && file.kind !== 'folder') {
      // Each id is encoded on its own, so a slash inside one cannot split the path: board `a` and
      // card `b/c` give `file/a/b%2Fc` under the page's origin.
      const url = new URL(`file/${[board.id, id].map(encodeURIComponent).join('/')}`, `${location.origin}/`).href;
      // A kind that can be looked at is kept; otherwise the file name decides, and if that gives
      // nothing the item has no `kind`.
      const kind = isLookKind(file.kind) ? file.kind : lookKind(file.name);
      const open = () => void openAttachment(board.id, id).catch(report);
      items.push({ name: file.name, url, open, ...(kind && { kind }) });
    }
  }
  return items;
}
