/*
 * Reads who needs attention from the attention state and what was done about it from the effects.
 */
import { badgeImage } from '../attention/effects.ts';
import type { WindowParts } from '../window/parts.ts';

/** Who waits, who works, and what the window did about it. */
export function attentionReaders({ attention }: WindowParts) {
  const { state, effects } = attention;
  return {
    attention: () => state.items,
    signal: (card: string) => {
      const signal = state.signal(card);
      // A working signal is cut down to its kind; the others pass whole.
      return signal?.kind === 'working' ? { kind: signal.kind } : signal;
    },
    workingCards: () => state.workingCards,
    bellOpen: () => attention.bell.isOpen,
    // A deep copy, so later counting does not change an answer already given.
    effects: () => structuredClone(effects.stats),
    badgeImage: (count: number) => badgeImage(count),
  };
}
