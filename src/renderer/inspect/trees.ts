import type { FileTreeCard } from '../filetree/card.ts';
import { treeDrag } from '../filetree/tree-drag.ts';
import type { WindowParts } from '../window/parts.ts';

/** The file beside the tree: its page, and the edit in it. */
function describedPane({ filePane }: FileTreeCard) {
  if (!filePane?.page) return { pane: null, editing: null };
  const { editing, view } = filePane.page;
  const { draft, editsText, findOpen, focused, lost, stats, version } = editing;
  return {
    pane: { ready: view.isReady, ...structuredClone(view.stats) },
    editing: {
      ...{ dirty: filePane.isDirty, editsText, version, focused, findOpen, hasDraft: draft !== null, lost },
      stats: { ...stats },
    },
  };
}

/** One file tree in detail. */
function described(card: FileTreeCard) {
  const { bar, model, openFile, rows, selection, spec, stats, watch } = card;
  const names = rows.all.map(({ item }) => item.entry.name);
  return {
    names,
    selected: selection.items.map(({ entry }) => entry.name),
    spec,
    git: model.git,
    message: card.message.text,
    gitChip: bar.gitChip.el.hidden ? null : bar.gitChip.text,
    gitBusy: card.gitBusy,
    ...describedPane(card),
    renaming: card.el.querySelector<HTMLInputElement>('.ft-rename')?.value ?? null,
    openFile: openFile && { path: openFile.path, dirty: openFile.isDirty },
    stats: { ...stats, gitRuns: [...stats.gitRuns] },
    /** null for a row that is out of sight. */
    rows: rows.all.map(({ item }) => {
      const { name, path } = item.entry;
      const el = rows.view(path)?.el;
      const { change, unsaved } = card.rowState(item);
      return el
        ? { name, change, selected: el.ariaSelected === 'true', title: el.dataset.tip ?? el.title, unsaved }
        : null;
    }),
    watch: watch.mode,
    unsavedTab: !card.unsavedEl.hidden,
  };
}

export function treeReaders({ canvas, extras }: WindowParts) {
  return {
    tree: (id: string) => {
      const card = canvas.current?.cards.has(id) && extras.now?.trees.card(id);
      return card ? described(card) : null;
    },
    /** The place under a terminal or a tree. */
    footer: (id: string) =>
      canvas.current?.cards.get(id)?.body.querySelector(':scope > .term-foot')?.textContent ?? null,
    transfers: () => extras.now?.transfers.state ?? [],
    gitError: () => extras.now?.trees.gitErrors.notice ?? null,
    treeDrag: (payload: string) => treeDrag.started(payload),
  };
}
