// What the mouse does on the rows: it chooses, opens folders and files, and takes items to other places.

import type { Disposer } from '../../shared/disposers.ts';
import { claim, listen } from '../ui/element.ts';
import type { FileTreeCard } from './card.ts';
import { dragItems, treeDrag } from './tree-drag.ts';
import { isFolder, type TreeItem } from './tree-item.ts';

export function wireMouse(card: FileTreeCard): Disposer[] {
  const { rows, selection } = card;
  const { el } = rows;

  // Heard on the window, because the pointer may be let go far from the list.
  const released = () => {
    if (treeDrag.payload === null) rows.hold(card.renaming?.path ?? null); // a drag takes the pointer away, and ends on the row it began on
    card.listing.release('press');
  };
  // Lets go of the row that `released` keeps held while a drag is under way.
  const dropped = () => {
    treeDrag.ended();
    rows.hold(null);
  };

  const pressed = (event: PointerEvent): void => {
    if (event.button !== 0 && event.button !== 2) return;
    const item = rows.itemAt(event.target);
    // Its counterpart is in `released`, which runs for either button, so the hold comes before the
    // buttons part ways.
    card.listing.hold('press');
    rows.hold(item?.entry.path ?? null);
    if (document.activeElement !== el) el.focus({ preventScroll: true });
    const { shiftKey, ctrlKey, metaKey } = event;
    const several = ctrlKey || metaKey;
    // The right button leaves the choice as it is; `menu` asks about the item under the pointer
    // instead.
    if (event.button === 2) return;
    if (!item) {
      if (!shiftKey && !several) selection.select([]);
      return;
    }
    const { path } = item.entry;
    if (shiftKey) selection.extendTo(path);
    else if (several) selection.toggle(path);
    else if (!selection.chosen.has(path)) selection.select([path]);
    if (!shiftKey && !several && !isFolder(item) && !item.ghost) card.actions.expectFile(item);
  };

  const clicked = ({ target, detail, shiftKey, ctrlKey, metaKey }: MouseEvent): void => {
    const item = rows.itemAt(target);
    // The second click of a double click has a detail of 2; without this check it would fold a
    // folder back again.
    if (!item || detail > 1 || shiftKey || ctrlKey || metaKey) return;
    if (selection.chosen.size > 1) selection.select([item.entry.path]); // pressing kept them all, for a drag
    if (isFolder(item)) card.folds.toggle(item);
    else if (card.openFile) open(item);
  };

  const open = (item: TreeItem): void => {
    if (item.ghost && !card.model.git) return;
    card.actions.openFile(item, card.model.opensOnDiff(item));
  };

  // Opens a file even when the card has no `openFile`, where a single click only chooses it.
  // Folders are left to `clicked`.
  const doubleClicked = (event: MouseEvent): void => {
    const item = rows.itemAt(event.target);
    if (!item || isFolder(item)) return;
    claim(event);
    open(item);
  };

  const dragged = (event: DragEvent): void => {
    const item = rows.itemAt(event.target);
    if (!item || item.ghost || !event.dataTransfer) return event.preventDefault();
    event.stopPropagation();
    // Must come before `selection.refs` is read: a row from outside the choice then travels alone.
    // Ghosts within a chosen group are left out by `refs`.
    if (!selection.chosen.has(item.entry.path)) selection.select([item.entry.path]);
    dragItems(event.dataTransfer, selection.refs);
  };

  /** The menu key asks about what is chosen, and the menu stands at its row. */
  const menu = (event: MouseEvent): void => {
    const { contextMenu } = card.actions;
    claim(event);
    // Without the right button the lowest chosen item is meant. If its row is out of sight and has
    // no element, the menu falls back to the event's own target and position.
    const chosen = event.button === 2 ? undefined : selection.items.at(-1);
    const row = chosen && rows.view(chosen.entry.path)?.name.getBoundingClientRect();
    if (row) contextMenu(chosen, { x: row.left, y: row.bottom });
    else contextMenu(rows.itemAt(event.target), { x: event.clientX, y: event.clientY });
  };

  return [
    listen(el, 'pointerdown', pressed),
    listen(el, 'click', clicked),
    listen(el, 'dblclick', doubleClicked),
    listen(el, 'contextmenu', menu),
    listen(el, 'dragstart', dragged),
    listen(el, 'dragend', dropped),
    listen(window, 'pointerup', released, true),
    listen(window, 'pointercancel', released, true),
  ];
}
