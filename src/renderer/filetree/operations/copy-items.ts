// Copying items of a tree, and bringing copies into one. Nothing is ever moved by it.

import { FilePath } from '../../../shared/file-paths.ts';
import type { FileRef } from '../../../shared/files.ts';
import { sameTarget } from '../../../shared/target.ts';
import { t } from '../../base/i18n.ts';
import { native } from '../../base/native.ts';
import { whenFree } from '../../ui/sheet.ts';
import type { FileTreeCard } from '../card.ts';
import { pasteRefs, wholePaths } from '../refs.ts';
import { within } from '../tree-paths.ts';
import { fileClipboard, type Written } from './file-clipboard.ts';
import { askConflict, type ConflictAnswer } from './file-questions.ts';
import { listNow } from './operation.ts';

/**
 * The items go to the app's own clipboard record together with what is written to the system's:
 * files for a local tree, paths as text for a server's.
 */
export async function copyItems({ host, spec }: FileTreeCard, refs: readonly FileRef[]): Promise<void> {
  if (refs.length === 0) return;
  const paths = refs.map(({ path }) => path);
  const isLocal = spec.target.kind === 'local';
  const write = async () => (isLocal ? writeFiles(await wholePaths(host, spec.target, paths)) : writeText(paths));
  await fileClipboard.copy(refs, write());
  const copied =
    refs.length === 1 ? t('“%@” copiado', FilePath.name(paths[0]!)) : t('%lld itens copiados', refs.length);
  // The shortcut is replaced after translation, so the text that is looked up stays the same.
  host.toast(t('%@ · ⌘V cola em outra pasta, árvore ou máquina', copied).replace('⌘V', 'Ctrl\u2009V'));
}

function writeText(paths: readonly string[]): Written {
  const text = paths.join('\n');
  native().writeClipboard(text);
  return { text };
}

/** Some desktops take no files from the window: their paths still bring them to other trees. */
async function writeFiles(paths: readonly string[]): Promise<Written> {
  try {
    // The await has to stay inside the try, or a rejected write would escape the fallback to text.
    return { files: await native().writeFilesClipboard([...paths]) };
  } catch {
    return writeText(paths);
  }
}

export async function paste(card: FileTreeCard, folder: string): Promise<void> {
  const refs = await pasteRefs();
  if (refs.length === 0) return;
  // The root has no row of its own to open, so only other folders are expanded.
  if (folder !== card.spec.root) card.folds.expand(folder);
  await copyInto(card, refs, folder);
}

/** Each copy lands beside its item. */
export async function duplicate(card: FileTreeCard, refs: readonly FileRef[]): Promise<void> {
  const folderOf = ({ path }: FileRef) => card.model.folderOf(path);
  // Items may come from several folders, so they are grouped by the folder that shows them, and
  // each group is copied in its turn.
  for (const folder of new Set(refs.map(folderOf))) {
    const beside = refs.filter((ref) => folderOf(ref) === folder);
    await copyInto(card, beside, folder);
  }
}

/**
 * Copies one item after another into the folder, settling name clashes on the way, and refreshes
 * the trees that show it at the end.
 */
export async function copyInto(card: FileTreeCard, refs: readonly FileRef[], folder: string): Promise<void> {
  const { host } = card;
  const { target } = card.spec;
  let wishedAt = performance.now();
  const isHere = (ref: FileRef) => sameTarget(ref.target, target);
  // A folder cannot go into itself: "/p/a" is dropped when the goal is "/p/a" or "/p/a/b" on the
  // same machine.
  const wanted = refs.filter((ref) => !(isHere(ref) && within(folder, ref.path)));
  if (wanted.length === 0) return;
  // A fresh listing, since the names in it decide what counts as a clash; without one nothing is
  // copied.
  const listing = await listNow(card, folder, target);
  if (!listing) return;
  const taken = new Set(listing.entries.map(({ name }) => name));
  for (const ref of wanted) {
    let name = FilePath.name(ref.path);
    let replace = false;
    if (taken.has(name)) {
      // The folder may be written in another way than the item's parent, so the resolved path
      // counts too. An item copied beside itself keeps both without a question.
      const isBeside = isHere(ref) && [folder, listing.resolved].includes(FilePath.parent(ref.path));
      let answer: ConflictAnswer = 'keepBoth';
      if (!isBeside) {
        answer = await askConflict(name, folder, host.machineName(target), await whenFree(wishedAt));
        // The next question is timed from this answer, not from the start of the whole copy.
        wishedAt = performance.now();
      }
      // Cancelling skips this item only; the others go on.
      if (answer === 'cancel') continue;
      if (answer === 'keepBoth') name = FilePath.freeName(name, ref.isFolder, taken);
      else replace = true;
    }
    // Two items named "a.txt" from different folders clash with each other as well: the second
    // finds the name taken by the first.
    taken.add(name);
    await host.copy(ref, target, folder, name, replace);
  }
  host.refreshTrees([folder], target);
}
