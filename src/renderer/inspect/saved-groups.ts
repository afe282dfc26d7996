/*
 * Reads the saved groups and drives their panel; until the extras exist the reader gives false,
 * null and 0, and the actions do nothing.
 */
import type { WindowParts } from '../window/parts.ts';

/** Groups that were saved to be opened again. */
export function savedGroupReaders({ canvas, extras, switching }: WindowParts) {
  return {
    saved: () => {
      const saved = extras.now?.savedGroups;
      return {
        enabled: saved?.enabled ?? false,
        panel: saved?.panelOpen ?? false,
        list: saved?.list ?? null,
        count: saved?.count(switching.currentId) ?? 0,
      };
    },
    openSavedRow: (id: string) => extras.now?.savedGroups.toggleRow(id),
    // Saving is started but not awaited, so the call returns before the outcome is known.
    saveGroup: (group: string) => canvas.current && void extras.now?.savedGroups.save(canvas.current, group),
  };
}
