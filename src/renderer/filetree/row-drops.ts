// Files dropped on the rows: into the folder under the pointer, else into the tree's own.

import type { Disposer } from '../../shared/disposers.ts';
import { claim, listen } from '../ui/element.ts';
import type { FileTreeCard } from './card.ts';
import { DRAG_TYPE } from './tree-drag.ts';
import { isFolder } from './tree-item.ts';

export function wireDrops(card: FileTreeCard): Disposer[] {
  const { actions, rows } = card;
  let lit: HTMLElement | null = null;

  const light = (el: HTMLElement | null) => {
    // dragover keeps firing while the pointer rests, so an unchanged row costs nothing.
    if (el === lit) return;
    lit?.classList.remove('drop');
    el?.classList.add('drop');
    lit = el;
  };
  // Before the drop a browser tells only the types of what is dragged, not its data, so this
  // judges by type alone.
  const takes = ({ dataTransfer }: DragEvent): boolean =>
    (dataTransfer?.types ?? []).some((type) => type === DRAG_TYPE || type === 'Files');
  const folderAt = ({ target }: DragEvent): string | null => {
    const item = rows.itemAt(target);
    return item && isFolder(item) ? item.entry.path : null;
  };

  return [
    listen(rows.el, 'dragover', (event) => {
      if (!takes(event)) return;
      claim(event);
      event.dataTransfer!.dropEffect = 'copy';
      // Over a file or blank space there is no folder to light, though a drop there is still
      // taken, into the tree's root.
      light(rows.view(folderAt(event) ?? '')?.el ?? null);
    }),
    listen(rows.el, 'dragleave', ({ relatedTarget }) => {
      // The event also fires when the pointer passes from one row to the next; the light goes out
      // only when it leaves the list.
      if (!(relatedTarget instanceof Element) || !rows.el.contains(relatedTarget)) light(null);
    }),
    listen(rows.el, 'drop', (event) => {
      if (!takes(event)) return;
      claim(event);
      light(null);
      actions.drop(event.dataTransfer!, folderAt(event) ?? card.spec.root);
    }),
  ];
}
