/*
 * Turns a key pressed on the list of rows into a change of the selection, a fold or a file action.
 * The key is first matched to a function, and only when there is one is the event claimed and the
 * function run; a key without one passes on untouched. Plain keys are matched by what they type or
 * are called, chords with Ctrl or Cmd by their place on the keyboard.
 */
import { t } from '../base/i18n.ts';
import { claim } from '../ui/element.ts';
import { isFindKey } from '../ui/find-bar.ts';
import type { FileTreeCard } from './card.ts';
import { isFolder } from './tree-item.ts';

/** The keys of the list of rows. Those that it answers go no further, so the canvas never takes them for its own. */
export function rowKey(card: FileTreeCard, event: KeyboardEvent): void {
  // While an input method composes a character, the keys belong to it.
  if (event.isComposing) return;
  const run = isFindKey(event) ? () => card.filter.focus() : answer(card, event);
  if (!run) return;
  claim(event);
  run();
}

type Run = () => void;

function answer(card: FileTreeCard, event: KeyboardEvent): Run | undefined {
  const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event;
  const control = ctrlKey || metaKey;
  const { selection } = card;
  if (!control && !altKey) {
    if (shiftKey && key === 'ArrowDown') return () => selection.extend(1);
    if (shiftKey && key === 'ArrowUp') return () => selection.extend(-1);
    const plain = shiftKey ? undefined : plainKey(card, key);
    if (plain) return plain;
    // Counts code points: é is one and goes to the search by name, while Tab is three and so the
    // name of a key.
    if ([...key].length === 1 && key !== ' ') return () => selection.type(key);
  }
  if (control && !altKey && !shiftKey) {
    const chord = chordKey(card, code);
    if (chord) return chord;
  }
  // A key for files must never delete the card.
  return key === 'Backspace' || key === 'Delete' ? () => {} : undefined;
}

function plainKey(card: FileTreeCard, key: string): Run | undefined {
  const { actions, selection } = card;
  switch (key) {
    case 'ArrowDown':
      return () => selection.move(1);
    case 'ArrowUp':
      return () => selection.move(-1);
    case 'ArrowRight':
      return () => openFirst(card);
    case 'ArrowLeft':
      return () => closeOrGoUp(card);
    case 'Enter':
      return () => {
        // With two or more rows chosen `more` is filled, and Enter renames nothing.
        const [only, more] = selection.items;
        if (only && !more) actions.rename(only);
      };
    case ' ':
      return () => actions.quickLook(selection.refs);
    // When no chosen item is really there this gives no function, and `answer` then swallows the
    // key with an empty one.
    case 'Delete': {
      const { refs } = selection;
      return refs.length > 0 ? () => actions.remove(refs) : undefined;
    }
    default:
      return undefined;
  }
}

/** By the key's place, whatever the keyboard's layout. */
function chordKey(card: FileTreeCard, code: string): Run | undefined {
  const { actions, selection } = card;
  if (code === 'KeyA') return () => selection.selectAll();
  if (code === 'KeyV') return () => actions.paste(selection.folder);
  // it would take back the last change of the canvas, unseen; whoever means that one presses again
  if (code === 'KeyZ' && card.filesChanged && !card.undoByTab) return () => tellNoUndo(card);
  if (code !== 'KeyC' && code !== 'KeyD') return undefined;
  const { refs } = selection;
  if (refs.length === 0) return undefined;
  return () => (code === 'KeyC' ? actions.copy(refs) : actions.duplicate(refs));
}

function tellNoUndo(card: FileTreeCard): void {
  const { host, spec } = card;
  // The notice comes once for a change: the next Ctrl+Z finds this false, gets no answer here and
  // goes on to the canvas.
  card.filesChanged = false;
  const trash = spec.target.kind === 'local' ? ` ${t('O que foi excluído está na Lixeira.')}` : '';
  host.toast(t('Mudanças em arquivos não se desfazem com Ctrl+Z.') + trash);
}

/**
 * Acts on the topmost chosen row, and does nothing for a file or a folder that is already open.
 */
function openFirst(card: FileTreeCard): void {
  const [first] = card.selection.items;
  if (first && isFolder(first) && !card.model.isExpanded(first.entry.path)) card.folds.toggle(first);
}

/**
 * On an open folder the first press closes it and the next chooses the folder around it. A
 * filtered list has no folds to close, so there it goes straight to the folder around, if that has
 * a row.
 */
function closeOrGoUp(card: FileTreeCard): void {
  const { model, rows, selection } = card;
  const [first] = selection.items;
  if (!first) return;
  const { path } = first.entry;
  if (isFolder(first) && !model.isFiltering && model.isExpanded(path)) return card.folds.toggle(first);
  const parent = model.folderOf(path);
  if (rows.indexOf(parent) >= 0) selection.selectOne(parent);
}
