import { machineTarget } from '../machines/choices.ts';
import type { WindowParts } from '../window/parts.ts';

/** Coding agents that were started outside, and the sheet that starts new ones. */
export function agentReaders({ outside, terminals }: WindowParts) {
  return {
    external: () => ({
      cards: Object.fromEntries(outside.agents.cards),
      converting: Object.fromEntries(outside.agents.converting),
    }),
    newTerminal: (alias = '') => terminals.open(machineTarget(alias)),
  };
}
