/*
 * Edits an item's name in its row and carries the rename out. beginRename swaps the name for a
 * field and holds the listing and the rows, and finish undoes all of that before it decides
 * whether a rename is wanted. card.renaming is the shared state: it allows one edit at a time and
 * lets finish run once. rename then settles open edits, asks the engine, and moves the selection
 * and the open file to the new path.
 */
import { FilePath } from '../../../shared/file-paths.ts';
import type { FileRef } from '../../../shared/files.ts';
import { report } from '../../../shared/report.ts';
import { sameTarget } from '../../../shared/target.ts';
import { t } from '../../base/i18n.ts';
import { h, listen } from '../../ui/element.ts';
import type { FileTreeCard } from '../card.ts';
import { followMove, settled } from '../pane/open-file-moves.ts';
import { isFolder, type TreeItem } from '../tree-item.ts';
import { operate } from './operation.ts';

/** An item whose name is being edited in its row. */
export interface Renaming {
  readonly path: string;
  finish(save: boolean): void;
}

/** The item's name becomes a field. The rows stay as they are until it is left. `typed`: what was written for it already. */
export function beginRename(card: FileTreeCard, item: TreeItem, typed = ''): void {
  const { listing, rows, selection } = card;
  const { name, path } = item.entry;
  if (item.ghost || card.renaming) return;
  selection.selectOne(path);
  const row = rows.view(path);
  if (!row) return;

  const input = h('input', 'ft-rename');
  input.value = name;
  const shown = input.value; // without the line breaks that a name may have
  input.spellcheck = false;
  input.ariaLabel = t('Renomear');
  const finish = (save: boolean) => {
    // Taking a focused field out of the page can fire blur, which calls finish(true) again. As
    // card.renaming is cleared before the field is replaced, that second call ends here; otherwise
    // Escape could save.
    if (card.renaming !== renaming) return;
    card.renaming = null;
    rows.hold(null);
    // Read before the field is replaced, since the focus is lost with it.
    const hadKeyboard = document.activeElement === input;
    input.replaceWith(row.name);
    row.el.draggable = true;
    listing.release('rename');
    if (hadKeyboard) card.focusContent();
    const wanted = input.value.trim();
    if (input.value === shown) return; // a blank at an end of the name is no wish either
    // An empty name or one with a slash is dropped without a notice, and the row shows the old
    // name again.
    if (save && wanted !== '' && wanted !== name && !wanted.includes('/')) {
      void rename(card, card.ref(item), wanted).catch(report);
    }
  };
  const renaming: Renaming = { path, finish };
  card.renaming = renaming;
  listing.hold('rename');
  rows.hold(path);
  row.el.draggable = false; // a press in the field marks text
  row.name.replaceWith(input);
  input.focus({ preventScroll: true });
  const dot = shown.lastIndexOf('.');
  // Marks the name without its ending: 5 characters of 'notes.txt'. For '.env' the dot is at 0, so
  // the whole name is marked, as it is for a folder such as 'v1.2'.
  input.setSelectionRange(0, !isFolder(item) && dot > 0 ? dot : shown.length);

  listen(input, 'keydown', (event) => {
    event.stopPropagation();
    // Enter while an input method is composing confirms its text and must not end the edit.
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    finish(event.key === 'Enter');
  });
  listen(input, 'blur', () => finish(true));
  for (const type of ['pointerdown', 'click', 'dblclick', 'contextmenu'] as const) {
    listen(input, type, (event) => event.stopPropagation());
  }
  const [wanted = '', end] = typed.split('\n');
  if (wanted) input.setRangeText(wanted, input.selectionStart!, input.selectionEnd!, 'end');
  if (end !== undefined) finish(true);
}

export async function rename(card: FileTreeCard, ref: FileRef, name: string): Promise<void> {
  if (!(await settled(card, [ref]))) return;
  const folder = FilePath.parent(ref.path);
  const path = FilePath.join(folder, name);
  // Registered before the request, as the refresh that operate starts may bring the row. The
  // selection follows only if it is empty or still just the old path, so a choice made meanwhile
  // stays. A failed rename forgets the expectation.
  card.arrivals.expect(path, ({ entry }) => {
    const { chosen } = card.selection;
    if (chosen.size === 0 || (chosen.size === 1 && chosen.has(ref.path))) card.selection.selectOne(entry.path);
  });
  if (!(await operate(card, { op: 'rename', path: ref.path, name }, [folder], ref.target))) card.arrivals.forget(path);
  else if (sameTarget(ref.target, card.spec.target)) followMove(card, ref.path, path);
}
