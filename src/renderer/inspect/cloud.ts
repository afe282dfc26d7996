/*
 * Reads the state of the cloud accounts, with false and null standing in until the extras exist.
 */
import type { WindowParts } from '../window/parts.ts';

/** Accounts at cloud providers. */
export function cloudReaders({ extras }: WindowParts) {
  return {
    cloud: () => {
      const cloud = extras.now?.cloud;
      return { enabled: cloud?.enabled ?? false, panel: cloud?.panelOpen ?? false, state: cloud?.state ?? null };
    },
  };
}
