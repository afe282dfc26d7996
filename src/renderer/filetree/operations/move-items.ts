/*
 * Moves items to a folder picked in a sheet, by one of two ways. On the same machine the engine
 * gets a move for each item; between machines each item is copied and its original then deleted.
 * Both ways go on after an item fails and return their problems as texts, which moveTo shows in
 * one notice before it refreshes the folders on both sides. The first item's machine decides the
 * way and names where the source folders are refreshed.
 */
import { FilePath } from '../../../shared/file-paths.ts';
import type { FileRef } from '../../../shared/files.ts';
import { sameTarget } from '../../../shared/target.ts';
import { t } from '../../base/i18n.ts';
import type { FileTreeCard } from '../card.ts';
import { followMove, openAmong, settled } from '../pane/open-file-moves.ts';
import { askDestination, type Destination } from './ask-destination.ts';
import { ask, failureOf, listNow } from './operation.ts';

/** Moves items to a folder that the person chooses, on any machine. */
export async function moveTo(card: FileTreeCard, refs: readonly FileRef[]): Promise<void> {
  const { host, spec } = card;
  const [first] = refs;
  if (!first) return;
  const destination = await askDestination({
    title:
      refs.length === 1 ? t('Mover “%@” para…', FilePath.name(first.path)) : t('Mover %lld itens para…', refs.length),
    confirm: t('Mover'),
    target: spec.target,
    machines: host.machines(),
    name: 'move-files',
    folders: host,
  });
  // Asked after the destination is known, so a cancelled sheet settles nothing; a false answer
  // ends the move before any item is touched.
  if (!destination || !(await settled(card, refs))) return;
  const move = sameTarget(first.target, destination.target) ? moveWithin : moveAcross;
  const problems = await move(card, refs, destination);
  if (problems.length > 0) host.toast(problems.join('\n'), 'error'); // a notice each would hide the one before it
  host.refreshTrees([...new Set(refs.map(({ path }) => FilePath.parent(path)))], first.target);
  host.refreshTrees([destination.path], destination.target);
}

async function moveWithin(card: FileTreeCard, refs: readonly FileRef[], into: Destination): Promise<string[]> {
  const problems: string[] = [];
  for (const { path, target } of refs) {
    const name = FilePath.name(path);
    const failure = failureOf(await ask(card, { op: 'move', path, into: into.path, name }, target));
    // A file open beside the tree follows the move only if the item lies on the tree's own
    // machine, since the same path elsewhere is another file.
    if (failure) problems.push(t('Não consegui mover %@: %@', name, failure.msg));
    else if (sameTarget(target, card.spec.target)) followMove(card, path, FilePath.join(into.path, name));
  }
  return problems;
}

/**
 * A host counts as ignoring case whatever it runs. With 'README.md' there, 'Readme.md' is refused
 * instead of risking that one lands on the other.
 */
const ignoresCase = ({ target }: Destination): boolean =>
  target.kind === 'host' || ['win32', 'darwin'].includes(document.body.dataset.platform ?? '');

/** An item goes from its machine only after its copy has arrived whole. */
async function moveAcross(card: FileTreeCard, refs: readonly FileRef[], into: Destination): Promise<string[]> {
  const { host } = card;
  // An empty answer, because listNow has told the person already why the folder does not open.
  const listing = await listNow(card, into.path, into.target);
  if (!listing) return [];
  const problems: string[] = [];
  const compared = (name: string) => (ignoresCase(into) ? name.toLowerCase() : name);
  const taken = new Set(listing.entries.map(({ name }) => compared(name)));
  for (const ref of refs) {
    const name = FilePath.name(ref.path);
    if (taken.has(compared(name))) {
      problems.push(t('Já existe “%@” em %@:%@.', name, host.machineName(into.target), into.path));
      continue;
    }
    if (!(await host.copy(ref, into.target, into.path, name, false))) {
      problems.push(t('A cópia de %@ não chegou inteira; o original ficou onde estava.', name));
      continue;
    }
    // Two items from different folders may share a name: after /a/x.txt has arrived, /b/x.txt is
    // refused. A failed copy does not get this far and leaves the name free.
    taken.add(compared(name));
    // When this fails the item exists on both machines, and a file open from it stays open.
    const failure = failureOf(await ask(card, { op: 'delete', paths: [ref.path] }, ref.target));
    if (failure) problems.push(t('Copiei %@, mas não consegui apagar o original: %@', name, failure.msg));
    else openAmong(card, [ref])?.close();
  }
  return problems;
}
