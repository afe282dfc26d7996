import type { App } from '../app.ts';

/** Who waits, who works, and what the window did about it. */
export function attentionReaders({ attention }: App) {
  const { state, effects } = attention;
  return {
    alerts: () => state.items,
    workingCards: () => state.workingCards,
    overviewOpen: () => attention.bell.isOpen,
    effects: () => structuredClone(effects.stats),
  };
}
