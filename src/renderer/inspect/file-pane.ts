/*
 * Reads the quick look panel and the file pane beside a tree, down to the state of its editor.
 */
import type { WindowParts } from '../window/parts.ts';

export function filePaneReaders({ extras }: WindowParts) {
  return {
    quickLook: () => {
      const shown = extras.now?.quickLook.current;
      // The kind is taken from the panel in the DOM and is undefined while no panel is there.
      return shown ? { name: shown.name, kind: document.querySelector<HTMLElement>('.ql-panel')?.dataset.kind } : null;
    },
    /** The file beside a tree. */
    filePane: (id: string) => {
      const pane = extras.now?.trees.card(id)?.filePane;
      // Null covers an id with no tree card as well as a pane that has no page yet, so the fields
      // below can rely on the page.
      if (!pane?.page) return null;
      const { columns, fileName, isDirty, path } = pane;
      const { editing, view } = pane.page;
      return {
        path,
        fileName,
        dirty: isDirty,
        ready: view.isReady,
        treeWidth: columns.treeWidth,
        editing: { version: editing.version, focused: editing.focused, find: editing.findOpen, ...editing.stats },
        ...structuredClone(view.stats),
      };
    },
  };
}
