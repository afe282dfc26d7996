// The menu of a tree's rows, and of the empty part below them.

import type { FileRef } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import type { Point } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { showMenu, type MenuEntry } from '../ui/menu.ts';
import { revealLabel } from '../ui/reveal.ts';
import type { FileTreeCard } from './card.ts';
import type { GitRunner } from './git-runner.ts';
import { holdWhileOpen } from './menu-hold.ts';
import { discardable, discardChanges } from './operations/discard-changes.ts';
import { moveTo } from './operations/move-items.ts';
import { makeItem } from './operations/new-item.ts';
import { copyRelativePaths, reveal } from './operations/path-actions.ts';
import { pasteRefs } from './refs.ts';
import { isFolder, type TreeItem } from './tree-item.ts';

/** A program that hangs may hold the clipboard. */
const CLIPBOARD_MS = 500;

/** When nobody tells in time, the paste finds out. */
const canPasteNow = (): Promise<boolean> =>
  Promise.race([
    pasteRefs().then(
      (refs) => refs.length > 0,
      () => false,
    ),
    new Promise<boolean>((settle) => setTimeout(settle, CLIPBOARD_MS, true)),
  ]);

/**
 * A thin space parts the two, so the hint stays narrow and still reads as two keys.
 */
const ctrl = (key: string): string => `Ctrl\u2009${key}`;

/**
 * What one menu is about, worked out once so that its groups agree on it.
 */
interface Picked {
  readonly items: readonly TreeItem[];
  /** Those that are there: git alone knows the others. */
  readonly refs: readonly FileRef[];
  /** The only one of `refs`. */
  readonly only: TreeItem | null;
  /** Where new items go. */
  readonly folder: string;
}

/**
 * A row among the chosen ones stands for all of them, any other row for itself, and the empty part
 * for nothing. With `a` and `b` chosen, a click on `b` gives both, a click on `c` gives `c` alone;
 * the selection itself stays as it is.
 */
function pick(card: FileTreeCard, clicked: TreeItem | null): Picked {
  const { model, selection, spec } = card;
  const among = clicked !== null && selection.chosen.has(clicked.entry.path);
  const items = among ? selection.items : clicked ? [clicked] : [];
  const live = items.filter(({ ghost }) => !ghost);
  const path = clicked?.entry.path;
  // `only` counts live items: a deleted file chosen together with one that is there leaves the
  // latter as `only`, though `items` holds two. New items go into a clicked folder, beside a
  // clicked file, or into the root when no row was clicked.
  return {
    items,
    refs: live.map((item) => card.ref(item)),
    only: live.length === 1 ? live[0]! : null,
    folder: path === undefined ? spec.root : isFolder(clicked!) ? path : model.folderOf(path),
  };
}

/**
 * The clipboard is asked first and the rows are picked after it, so the menu is about the
 * selection as it is when it opens. The card may have gone during that wait, hence the check of
 * `disposed`.
 */
export async function contextMenu(
  card: FileTreeCard,
  git: GitRunner,
  clicked: TreeItem | null,
  at: Point,
): Promise<void> {
  const canPaste = await canPasteNow();
  if (card.disposed) return;
  const picked = pick(card, clicked);
  const groups = [
    openEntries(card, picked),
    itemEntries(card, picked, canPaste),
    newEntries(card, picked),
    pathEntries(card, picked),
    sideEntries(card, picked),
    changeEntries(card, git, picked),
    placeEntries(card, picked),
  ];
  // Empty groups go before the separators are set, so none stands first or twice in a row: groups
  // of 2, 0 and 3 entries make 6 with the one separator.
  const entries = groups
    .filter((group) => group.length > 0)
    .flatMap((group, index): MenuEntry[] => (index > 0 ? ['separator', ...group] : group));
  const row = clicked && card.rows.view(clicked.entry.path)?.el;
  const menu = showMenu(entries, { at, name: 'tree' });
  row?.classList.add('menu-open');
  // The callback holds the element that got the mark, so the mark comes off that one whatever row
  // is at the path by then.
  holdWhileOpen(card.listing, menu, () => row?.classList.remove('menu-open'));
}

/**
 * A deleted file gets none of these, as neither `only` nor `refs` holds it. One file among the
 * refs is enough for Quick Look, which is then given the folders too.
 */
function openEntries({ actions, travel }: FileTreeCard, { only, refs }: Picked): MenuEntry[] {
  const entries: MenuEntry[] = [];
  if (only && !isFolder(only)) {
    entries.push({ label: t('Abrir no painel'), run: () => actions.openFile(only, false) });
  }
  if (only && isFolder(only)) entries.push({ label: t('Entrar na pasta'), run: () => travel.go(only.entry.path) });
  if (refs.some((ref) => !ref.isFolder)) {
    entries.push({ label: 'Quick Look', hint: t('Espaço'), run: () => actions.quickLook(refs) });
  }
  return entries;
}

/**
 * Paste is greyed out rather than left out, so this group is there for the empty part as well.
 */
function itemEntries({ actions }: FileTreeCard, { folder, only, refs }: Picked, canPaste: boolean): MenuEntry[] {
  const some = refs.length > 0;
  return [
    ...(some ? [{ label: t('Copiar'), hint: ctrl('C'), run: () => actions.copy(refs) }] : []),
    { label: t('Colar'), hint: ctrl('V'), disabled: !canPaste, run: () => actions.paste(folder) },
    ...(some ? [{ label: t('Duplicar'), hint: ctrl('D'), run: () => actions.duplicate(refs) }] : []),
    ...(only ? [{ label: t('Renomear'), hint: '↩', run: () => actions.rename(only) }] : []),
  ];
}

/**
 * The root is revealed from the empty part only; a row that is there has its own such entry in
 * `placeEntries`.
 */
function newEntries(card: FileTreeCard, { folder, items }: Picked): MenuEntry[] {
  const { root, target } = card.spec;
  const make = (op: 'mkdir' | 'touch') => void makeItem(card, folder, op).catch(report);
  return [
    { label: t('Nova pasta…'), run: () => make('mkdir') },
    { label: t('Novo arquivo…'), run: () => make('touch') },
    ...(items.length === 0 && target.kind === 'local'
      ? [{ label: revealLabel(), run: () => void reveal(card, root).catch(report) }]
      : []),
  ];
}

function pathEntries(card: FileTreeCard, { refs }: Picked): MenuEntry[] {
  if (refs.length === 0) return [];
  const { host, id } = card;
  // Read once as the menu is built: the submenu lists these agents even if others come while it is
  // open.
  const agents = host.agents(id);
  const send = (): MenuEntry[] =>
    agents.map(({ id: agent, title, kind }) => ({ label: title || kind, run: () => host.typeInto(agent, refs) }));
  return [
    { label: t('Copiar caminho'), hint: 'Ctrl⇧C', run: () => card.actions.copyPaths(refs) },
    { label: t('Copiar caminho relativo'), run: () => copyRelativePaths(card, refs) },
    ...(agents.length > 0 ? [{ label: t('Enviar caminho ao agente'), submenu: send, name: 'tree-agents' }] : []),
  ];
}

/** A submodule in conflict has no file beside the tree in which a side could be chosen. */
function sideEntries({ actions, model }: FileTreeCard, { only }: Picked): MenuEntry[] {
  // `marked` holds paths as the repository tells them, so the path on disk is translated before
  // the two are compared.
  const path = only && isFolder(only) && model.change(only) === 'conflicted' ? model.repoPath(only.entry.path) : null;
  if (path === null || !model.git?.marked.includes(path)) return [];
  const keep = (side: 'ours' | 'theirs', name: string): MenuEntry => ({
    label: t('Ficar com %@', name),
    run: () => actions.runGit({ kind: 'keep', side, path }),
  });
  return [keep('ours', 'HEAD'), keep('theirs', model.git.merging ?? t('outra branch'))];
}

function changeEntries(card: FileTreeCard, git: GitRunner, { items }: Picked): MenuEntry[] {
  const { actions, model } = card;
  // Taken from `items` and not from `refs`, so a deleted file counts: it has a diff and may be
  // brought back.
  const changed = items.filter((item) => ![null, 'ignored'].includes(model.change(item)));
  // A second one is looked for only to know that there are several, for which no single diff can
  // be opened.
  const [first, more] = changed;
  if (!model.git || !first) return [];
  const diff = !more && !isFolder(first);
  const found = discardable(card, changed);
  return [
    ...(diff ? [{ label: t('Ver diff'), run: () => actions.openFile(first, true) }] : []),
    ...(found
      ? [{ label: t('Descartar mudanças…'), run: () => void discardChanges(card, git, found).catch(report) }]
      : []),
  ];
}

/**
 * With several rows chosen the first alone is revealed, while moving and removing take them all.
 */
function placeEntries(card: FileTreeCard, { refs }: Picked): MenuEntry[] {
  const [first] = refs;
  if (!first) return [];
  const isLocal = card.spec.target.kind === 'local';
  return [
    ...(isLocal ? [{ label: revealLabel(), run: () => void reveal(card, first.path).catch(report) }] : []),
    { label: t('Mover para…'), run: () => void moveTo(card, refs).catch(report) },
    {
      label: isLocal ? t('Mover para a Lixeira') : t('Excluir…'),
      hint: 'Delete',
      danger: true,
      // The same call under both labels: the refs carry their machine.
      run: () => card.actions.remove(refs),
    },
  ];
}
