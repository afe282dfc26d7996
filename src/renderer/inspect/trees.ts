import type { FileTreeCard } from '../filetree/card.ts';
import { treeDrag } from '../filetree/tree-drag.ts';
import type { WindowParts } from '../window/parts.ts';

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
    openFile: openFile && { path: openFile.path, dirty: openFile.isDirty },
    stats: { ...stats, gitRuns: [...stats.gitRuns] },
    /** null for a row that is out of sight. */
    rows: rows.all.map(({ item }) => {
      const { name, path } = item.entry;
      const el = rows.view(path)?.el;
      const { change, unsaved } = card.rowState(item);
      return el ? { name, change, selected: el.ariaSelected === 'true', title: el.title, unsaved } : null;
    }),
    watch: watch.mode,
    unsavedTab: !card.unsavedEl.hidden,
  };
}

export function treeReaders({ canvas, extras }: WindowParts) {
  return {
    tree: (id: string) => {
      const card = extras.now?.trees.card(id);
      return card ? described(card) : null;
    },
    /** The text under a card's content. */
    footer: (id: string) =>
      canvas.current?.cards.get(id)?.body.querySelector(':scope > .card-foot')?.textContent ?? null,
    transfers: () => extras.now?.transfers.state ?? [],
    gitError: () => extras.now?.trees.gitErrors.notice ?? null,
    treeDrag: (payload: string) => treeDrag.started(payload),
  };
}
