import type { App } from '../app.ts';

/** Accounts at cloud providers. */
export function cloudReaders({ extras }: App) {
  return {
    cloud: () => {
      const cloud = extras.now?.cloud;
      return { enabled: cloud?.enabled ?? false, panel: cloud?.panelOpen ?? false, state: cloud?.state ?? null };
    },
  };
}
