// Only so many terminals of one server are attached at the same time. One more takes the slot of the terminal that was
// focused longest ago, and one that ends leaves its own to the first that waits.

import type { TerminalChannel } from './channel.ts';

const LIVE_PER_HOST = 6;

/** Every channel that is not disposed of. */
export const channels = new Set<TerminalChannel>();

/**
 * Whether this terminal may attach to the server: there is room, or another one made room. Without `force` only one does
 * whose workspace is not on the screen.
 */
export function takeSlot(channel: TerminalChannel, alias: string, force: boolean): boolean {
  const others = [...channels].filter((other) => other !== channel && other.usesSlot(alias));
  if (others.length < LIVE_PER_HOST) return true;
  const oldest = (list: TerminalChannel[]) => list.sort((a, b) => a.lastFocusAt - b.lastFocusAt)[0];
  const hidden = oldest(others.filter((other) => !other.onScreen));
  const yields = hidden ?? (force ? oldest(others) : undefined);
  yields?.release(yields !== hidden);
  return yields !== undefined;
}

/** A terminal of the server needs its slot no more. */
export function slotFree(alias: string): void {
  for (const channel of channels) {
    if (channel.waitsFor(alias)) return channel.attach();
  }
}
