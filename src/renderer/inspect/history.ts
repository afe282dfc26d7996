import type { WindowParts } from '../window/parts.ts';

/** Closed cards and archived workspaces. */
export function historyReaders({ canvas, history, switching }: WindowParts) {
  return {
    history: () => ({
      enabled: history.enabled,
      panel: history.panelOpen,
      sessions: history.sessionsOpen,
      count: history.count(switching.currentId),
      list: history.list(switching.currentId),
      archived: [...history.archived],
    }),
    /** Whether closing the card now would warn that it still works. */
    working: (id: string) => canvas.current !== null && history.closing.isWorking(canvas.current, id),
    openArchived: (id: string) => history.openArchived(id),
  };
}
